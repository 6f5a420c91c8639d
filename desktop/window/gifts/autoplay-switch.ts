import { byId } from '../../../common/page/by-id.ts';
import { quietly } from '../../../common/quietly.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area } from '../desk.ts';
import type { Toast } from '../kit/notices.ts';
import { AUTOPLAY_KEY, type LivePanel } from '../panel/live-panel.ts';

/** The switch that lets gifts play music by themselves. The live pages show the same setting. */
export function createAutoplaySwitch({
  live,
  storage,
  toast,
}: {
  live: Pick<LivePanel, 'autoplay' | 'refreshIfVisible'>;
  storage: Storage;
  toast: Toast;
}): Area {
  const box = byId('gift-autoplay', HTMLInputElement);
  box.addEventListener('change', () => {
    quietly(() => storage.setItem(AUTOPLAY_KEY, box.checked ? '1' : '0'));
    toast(
      tr(
        box.checked ? 'Đã bật tự phát nhạc theo quà.' : 'Đã tắt tự phát nhạc theo quà. Quà vẫn tính điểm bình thường.',
      ),
    );
    void live.refreshIfVisible();
  });
  const draw = () => {
    box.checked = live.autoplay();
  };
  return { draw, onPanel: draw, showLive: draw };
}
