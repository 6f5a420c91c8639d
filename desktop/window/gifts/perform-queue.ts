import type { Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { Area } from '../desk.ts';
import { el, icon, setText } from '../kit/elements.ts';
import type { Toast } from '../kit/notices.ts';
import { isSameList } from '../kit/watch.ts';
import { addRequest, firstSongs, followCredits, type PerformRequest } from '../model/perform-requests.ts';
import type { PerformQueue } from '../playback/gift-cue-driver.ts';
import type { Wishes } from '../playback/wishes.ts';
import { openPerformDialog, type PerformDialog } from './perform-dialog.ts';

/**
 * The big gifts of the open room that wait for the MC to pick their song. The list only reminds: the gifts have scored,
 * whatever becomes of it.
 */
export function createPerformQueue({
  button,
  getRoom,
  wishes,
  play,
  onDropped,
  toast,
}: {
  /** Tells how many wait, and opens the list. */
  button: HTMLElement;
  /** The open room; undefined while it is locked. */
  getRoom: () => Room | undefined;
  wishes: Wishes;
  /** Starts a song as the MC would by hand. */
  play: (trackId: string) => Promise<unknown>;
  /** The MC has taken the last gift off the list. */
  onDropped: () => void;
  toast: Toast;
}): PerformQueue & Area {
  let requests: readonly PerformRequest[] = [];
  let roomId: string | undefined;
  let shown: PerformDialog | undefined;
  const label = el('span');
  button.replaceChildren(icon('hand'), label);
  button.title = tr('Quà lớn đang chờ MC chọn bài biểu diễn');
  button.addEventListener('click', open);

  /** The open room, whose gifts alone may be on the list. */
  function keepToRoom(): Room | undefined {
    const room = getRoom();
    if (room?.id !== roomId) change([]);
    roomId = room?.id;
    return room;
  }

  function change(next: readonly PerformRequest[]): void {
    requests = next;
    button.hidden = requests.length === 0;
    button.dataset.count = String(requests.length);
    setText(label, tr('Chờ biểu diễn: {0}', [requests.length]));
    prepare(requests[0]);
    shown?.draw(requests);
  }

  function drop(next: readonly PerformRequest[]): void {
    change(next);
    if (next.length === 0) onDropped();
  }

  /** Has the songs decoded that come first when the MC picks for this gift. */
  function prepare(request: PerformRequest | undefined): void {
    const room = getRoom();
    wishes.want({ performance: room && request ? firstSongs(room, request.dancerId) : [] });
  }

  function open(): void {
    const room = keepToRoom();
    if (!room || shown) return;
    shown = openPerformDialog({
      room,
      requests,
      play,
      toast,
      onServe: prepare,
      remove: (id) => drop(requests.filter((request) => request.id !== id)),
      clear: () => drop([]),
      onClose: () => {
        shown = undefined;
      },
    });
  }

  return {
    add: (cue) => {
      if (keepToRoom()) change(addRequest(requests, cue));
    },
    reset: () => {
      shown?.close();
      roomId = undefined;
      change([]);
    },
    count: () => requests.length,
    showLive: (snapshot) => {
      const next = followCredits(requests, snapshot?.session ? snapshot.recent : []);
      if (!isSameList(requests, next)) change(next);
    },
  };
}
