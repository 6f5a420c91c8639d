import type { SoloSkinView } from '../../../../common/live/packs/views.ts';
import { Parts } from '../../parts.ts';
import { contain } from '../../source-fit.ts';
import type { ViewKind } from '../../view.ts';
import { SkinCanvas } from './skin-canvas.ts';
import { SoloCard } from './solo-card.ts';
import type { Scene } from './solo-facts.ts';

/** Solo Stage, in the room's picture pack; as a card of our own without one, or while its pictures are missing. */
export const solo: ViewKind = {
  create(_options, redraw) {
    const cards = new Parts(() => new SoloCard());
    const drawSkin = createSkin(redraw);
    let canvas: HTMLElement | null = null;
    return {
      draw({ solo, simulated, skins }) {
        const scene = solo ? { solo, simulated: Boolean(simulated) } : null;
        try {
          canvas = drawSkin(skins?.solo ?? null, scene);
        } catch (error) {
          console.error(error);
          canvas = null;
        }
        document.body.classList.toggle('skinned', canvas !== null);
        const [card] = cards.show(scene && !canvas ? [[scene.solo.performer.id, scene]] : []).values();
        return canvas ? [canvas] : (card?.elements ?? []);
      },
      fit() {
        if (canvas) contain(canvas);
      },
    };
  },
};

/** Answers how to draw a Solo with a pack: the canvas that shows it, or null when none can. */
function createSkin(redraw: () => void): (pack: SoloSkinView | null, scene: Scene | null) => HTMLElement | null {
  let chosen: SkinCanvas | null = null;
  let chosenPack = 'null';
  let onScreen: SkinCanvas | null = null;
  return (pack, scene) => {
    const before = [chosen, onScreen];
    const text = JSON.stringify(pack);
    if (text !== chosenPack) chosen = pack && isUsable(pack) ? new SkinCanvas(pack, redraw) : null;
    chosenPack = text;

    const outcome = chosen?.show(scene);
    // The pack before stays on screen until the pictures of the new one are there.
    if (outcome === 'shown') onScreen = chosen;
    else if (outcome !== 'loading' || onScreen === chosen || onScreen?.show(scene) !== 'shown') onScreen = null;
    for (const canvas of before) if (canvas !== chosen && canvas !== onScreen) canvas?.close();
    return onScreen?.element ?? null;
  };
}

function isUsable({ canvas, layers, states }: SoloSkinView): boolean {
  return Boolean(layers && states) && canvas?.length === 2 && canvas.every((side) => side > 0);
}
