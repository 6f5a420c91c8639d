import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area } from '../desk.ts';
import type { Toast } from '../kit/notices.ts';
import { autoplay } from '../panel/stored-choices.ts';

/** The switch that lets gifts play music by themselves. The live pages show the same setting. */
export function createAutoplaySwitch(toast: Toast): Area {
  const box = byId('gift-autoplay', HTMLInputElement);
  box.addEventListener('change', () => {
    autoplay.set(box.checked);
    toast(
      tr(
        box.checked ? 'Đã bật tự phát nhạc theo quà.' : 'Đã tắt tự phát nhạc theo quà. Quà vẫn tính điểm bình thường.',
      ),
    );
  });
  const draw = () => {
    box.checked = autoplay.get();
  };
  return { draw, onPanel: draw, showLive: draw };
}
