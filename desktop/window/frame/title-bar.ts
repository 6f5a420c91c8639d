import { byId } from '../../../common/page/by-id.ts';
import { errorText, tr } from '../../../common/texts/i18n.ts';
import { ROOM_COMING, SERVER_EMPTIED, WRONG_SERVER_KEY } from '../../../common/texts/long-texts.ts';
import type { Area, Desk } from '../desk.ts';
import { setText } from '../kit/elements.ts';
import type { WindowState } from '../state/window-state.ts';

/** For so long the window stays open to save what the MC did last. */
const SAVE_MS = 3000;

/** The open room's name, how the library is doing, and the window's own buttons. */
export function createTitleBar(
  { studio, state, act, toast }: Desk,
  {
    mayClose,
    beforeClose,
    openConnection,
  }: { mayClose: () => Promise<boolean>; beforeClose: () => Promise<unknown>; openConnection: () => void },
): Area {
  const name = byId('room-name');
  const connection = byId('connection-state');
  const lamp = byId('connection-lamp');
  const banner = byId('offline-banner');
  const syncBanner = byId('sync-banner');
  const syncProblem = byId('sync-problem');
  const cacheButton = byId('cache-room');
  const cacheLabel = byId('cache-label');
  let wasComing = false;

  byId('server-button').addEventListener('click', openConnection);
  byId('window-min').addEventListener('click', () => act(() => studio.windowControl('min')));
  byId('window-max').addEventListener('click', () => act(() => studio.windowControl('max')));
  byId('window-close').addEventListener('click', async () => {
    if ((await act(mayClose)) === false) return;
    // Whatever can't be saved any more: × closes.
    await Promise.race([act(beforeClose), new Promise((resolve) => setTimeout(resolve, SAVE_MS))]);
    await act(() => studio.windowControl('close'));
  });

  return {
    commands: { __window_toggle: () => studio.windowControl('toggle') },
    draw: () => {
      const { offline, localLibrary } = state.data;
      setText(name, state.room()?.name ?? tr('Phòng live'));
      setText(connection, tr(connectionText(state)));
      lamp.classList.toggle('waits', offline || !state.reached);
      const { complete, directory, ready, total, error } = localLibrary;
      const isCutOff = offline && error !== SERVER_EMPTIED && error !== WRONG_SERVER_KEY;
      banner.hidden = !isCutOff || state.roomLocked();
      // It comes and goes with what others share: a banner would move the pads under the MC's hand each time.
      const isComing = error === ROOM_COMING && !state.roomLocked();
      if (isComing && !wasComing) toast(ROOM_COMING, true);
      wasComing = isComing;
      syncBanner.hidden = isCutOff || isComing || !error || state.roomLocked();
      setText(syncProblem, error ? errorText(error) : '');
      const stored = tr(complete ? 'Đã lưu PC' : 'Lưu vào PC');
      setText(cacheLabel, stored);
      // Where there is no place for the label, the tooltip's path would be the button's name.
      cacheButton.ariaLabel = stored;
      cacheButton.title = isComing ? errorText(error) : tr('{0} · {1}/{2} âm', [directory, ready, total]);
    },
  };
}

function connectionText({ reached, data, config }: WindowState): string {
  if (!reached) return 'Chưa kết nối';
  if (data.offline) return 'Ngoại tuyến';
  return config?.mode === 'local' ? 'Trên PC' : 'Đã kết nối';
}
