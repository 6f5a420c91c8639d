/*
 * Draws the visible profile cards found in the widget state's extras, matched to their elements by
 * id; `fit` then places the cards that the latest `draw` left in `shown`.
 */
import { isRecord } from '../../../common/record-checks.ts';
import { elementsOf, Parts } from '../parts.ts';
import { createSourceFit } from '../source-fit.ts';
import type { ViewKind } from '../view.ts';
import { ProfileCard } from './profile-card.ts';

/** The room's profile cards, one under the other. */
export const profile: ViewKind = {
  hidesAs: 'profile',
  create(options) {
    const cards = new Parts(() => new ProfileCard(options.scale));
    const fitSource = createSourceFit(options);
    let shown: ReadonlyMap<string, ProfileCard> = new Map();
    return {
      draw({ extras }) {
        // Only an explicit `false` hides a card. Without `options.card` each card is compared with
        // its own id, so no card is dropped by that test.
        const wanted = (extras?.profileBorder?.cards ?? []).filter(
          (card) => isRecord(card) && card.visible !== false && (options.card ?? card.id) === card.id,
        );
        shown = cards.show(wanted.map((card) => [card.id, card]));
        return elementsOf(shown);
      },
      fit() {
        for (const card of shown.values()) card.place();
        fitSource();
      },
    };
  },
};
