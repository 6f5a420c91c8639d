/*
 * Shows one dialog with two faces: the list of big gifts that wait, and the songs for the one
 * being served. `servedId` decides between them; `serve` sets it and draws, and the caller's
 * `draw` brings in a new list of requests. The dialog never changes that list itself: it reports
 * through `remove` and `clear` and counts on being drawn again. A song that starts playing closes
 * the dialog and takes its gift off the list.
 */
import { errorMessage } from '../../../common/error-message.ts';
import type { Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { dialog } from '../kit/dialog.ts';
import { drawList } from '../kit/draw-list.ts';
import { btn, el, empty, icon, paint, setText } from '../kit/elements.ts';
import { clock } from '../kit/format.ts';
import type { Toast } from '../kit/notices.ts';
import { createWatch } from '../kit/watch.ts';
import { diamonds, fullSongs, type PerformRequest, type SongGroup, songless } from '../model/perform-requests.ts';

export interface PerformDialog {
  /** Shows these gifts; what is being aimed at stays where it is. */
  draw(requests: readonly PerformRequest[]): void;
  close(): void;
}

/** Shows the big gifts that wait, and for the one being served the songs to choose from. */
export function openPerformDialog({
  room,
  requests,
  play,
  toast,
  onServe,
  remove,
  clear,
  onClose,
}: {
  /**
   * Stays the same for as long as the dialog is open; `draw` replaces only the requests.
   */
  room: Room;
  requests: readonly PerformRequest[];
  play: (trackId: string) => Promise<unknown>;
  toast: Toast;
  /** The MC chooses the song of this gift. */
  onServe: (request: PerformRequest) => void;
  /** Takes a gift off the list. */
  remove: (requestId: string) => void;
  clear: () => void;
  onClose: () => void;
}): PerformDialog {
  const frame = dialog('', 'wide perform');
  let servedId: string | undefined;

  const waiting = el('section', 'perform-waiting');
  const rows = el('ul');
  const nothing = empty(tr('Không còn quà lớn nào chờ biểu diễn.'), icon('check'));
  waiting.append(
    el(
      'p',
      'hint',
      tr(
        'Mỗi quà lớn chờ ở đây tới khi MC chọn bài (bài phát ngay, như bấm trên bảng Dancer) hoặc bấm Bỏ. Bấm bài trực tiếp trên bảng Dancer cũng là biểu diễn, nhưng không tự gạch dòng nào ở đây.',
      ),
    ),
    rows,
    nothing,
  );

  const choice = el('section', 'perform-choice');
  const served = el('p', 'served');
  const back = btn(tr('‹ Danh sách chờ'), '', () => serve(undefined));
  const head = el('header');
  const songs = el('div', 'songs');
  // Tells whether the songs on show were made for another gift, so that they are rebuilt only
  // then.
  const isOtherChoice = createWatch();
  head.append(back, served);
  choice.append(head, songs);

  const clearButton = btn(tr('Xóa hết'), 'danger first', clear);
  frame.body.append(waiting, choice);
  frame.footer.append(
    clearButton,
    btn(tr('Đóng'), '', () => frame.close()),
  );
  frame.node.addEventListener('close', onClose);

  function draw(): void {
    // Looked up again at each draw: when the served gift has left the list, nothing is found and
    // the dialog falls back to the waiting list.
    const request = requests.find(({ id }) => id === servedId);
    frame.setTitle(tr(request ? 'Chọn bài biểu diễn' : 'Quà lớn chờ biểu diễn'));
    waiting.hidden = request !== undefined;
    choice.hidden = request === undefined;
    clearButton.hidden = request !== undefined;
    if (request) drawChoice(request);
    else drawWaiting();
  }

  function drawWaiting(): void {
    nothing.hidden = requests.length > 0;
    clearButton.disabled = requests.length === 0;
    // A row is tied to its request object, which its buttons hold on to and `indexOf` below
    // searches for.
    drawList(
      rows,
      requests.map((request) => ({ key: request.id, from: [request], make: () => row(request) })),
    );
  }

  function row(request: PerformRequest): HTMLElement {
    const { id, diamondsEach, from, lastAt } = request;
    const line = el('li');
    const words = el('div');
    const price = tr('{0} kim cương một món', [diamonds(diamondsEach)]);
    words.append(
      el('strong', '', giftText(request)),
      el('span', 'for', forText(request, room)),
      el('span', 'hint', [price, from || tr('người xem'), clock(lastAt)].join(' · ')),
    );
    const choose = btn(tr('Chọn bài…'), 'choose', () => {
      onServe(request);
      serve(id);
    });
    choose.autofocus = true;
    const drop = btn(tr('Bỏ'), 'quiet', () => {
      // The place is taken before the gift goes, since afterwards it can't be found any more.
      const place = requests.indexOf(request);
      remove(id);
      // Keeps the keyboard in the list, counting on `remove` to have drawn the shorter one by now.
      // Of three rows, dropping the second focuses the one that moved up into its place; dropping
      // the third gives min(2, 1) = 1, the new last row. With none left the index is -1 and
      // nothing is focused.
      rows.children[Math.min(place, requests.length - 1)]?.querySelector<HTMLElement>('.quiet')?.focus();
    });
    drop.title = tr('Bỏ khỏi danh sách chờ (điểm của quà không đổi)');
    line.append(words, choose, drop);
    const dancer = room.dancers.find((candidate) => candidate.id === request.dancerId);
    if (dancer) paint(line, dancer.color);
    return line;
  }

  function drawChoice(request: PerformRequest): void {
    setText(served, `${giftText(request)} · ${forText(request, room)}`);
    // The line above may change while the gift is served, for instance its count. The song buttons
    // are left alone for the same gift, so a redraw takes away neither the focus nor the busy
    // mark.
    if (!isOtherChoice(request.id)) return;
    const groups = fullSongs(room, request.dancerId);
    const without = songless(room);
    songs.replaceChildren(...groups.map((group) => songGroup(group, request)));
    if (groups.length === 0) {
      songs.append(
        empty(
          tr(
            'Chưa có bài nào để biểu diễn. Thả nhạc vào danh sách 30s, 60s hoặc Đặc biệt của Dancer, hoặc vào một bảng nhạc chung, ở trang Âm thanh.',
          ),
          icon('sound'),
        ),
      );
    } else if (without.length > 0) {
      // Named only when there are other songs to choose from; with no song at all the longer text
      // above says what to do.
      const text = tr('Chưa có bài 30s, 60s hay Đặc biệt (bài 15s không dùng để biểu diễn): {0}.', [
        without.join(', '),
      ]);
      songs.append(el('p', 'hint', text));
    }
  }

  function songGroup({ ownerId, owner, list, board, tracks }: SongGroup, request: PerformRequest): HTMLElement {
    // The class sets the songs of the gift's own Dancer apart from those of others and of the
    // shared boards.
    const group = el('section', ownerId === request.dancerId ? 'own' : '');
    const buttons = el('div');
    buttons.append(
      ...tracks.map(({ id, label }) => {
        const button = btn('', '', () => pick(button, request.id, id));
        button.append(el('span', '', label || tr('Âm thanh')));
        button.title = tr('Phát bài này làm bài biểu diễn');
        return button;
      }),
    );
    // A board is named by itself; a Dancer's group also says which of the lists it is.
    group.append(el('h3', '', board ? owner : `${owner} · ${list}`), buttons);
    paint(group, room.dancers.find(({ id }) => id === ownerId)?.color);
    return group;
  }

  // The gift leaves the list only after its song has started. If `play` fails, the button is
  // freed, the error is shown and both dialog and gift stay, so another song can be tried.
  async function pick(button: HTMLElement, requestId: string, trackId: string): Promise<void> {
    button.ariaBusy = 'true';
    try {
      await play(trackId);
    } catch (error) {
      button.ariaBusy = null;
      toast(errorMessage(error), true);
      return;
    }
    frame.close();
    remove(requestId);
  }

  function serve(requestId: string | undefined): void {
    // Finds the row of the gift served until now, before `servedId` changes. On the way back its
    // button gets the focus, so the MC returns to where she left; if that gift has gone, the index
    // is -1 and nothing is focused.
    const before = requests.findIndex(({ id }) => id === servedId);
    servedId = requestId;
    draw();
    // Focus comes after `draw`, because an element in a hidden section can't take it.
    if (requestId) back.focus();
    else rows.children[before]?.querySelector<HTMLElement>('.choose')?.focus();
  }

  // Filled before it opens, so that the button marked `autofocus` is already there.
  draw();
  frame.open();
  return {
    draw: (next) => {
      requests = next;
      draw();
    },
    close: frame.close,
  };
}

function giftText({ giftName, units }: PerformRequest): string {
  // A count of 1 is left out: three roses read "rose ×3", a single one just "rose".
  return units > 1 ? `${giftName} ×${units}` : giftName;
}

/** Whom the gift is for: the name of a special gift and the Dancer's, as far as there are any. */
function forText({ special, dancerId }: PerformRequest, room: Room): string {
  // Without an id there is no name to show; an id that no Dancer in the room has any more gets a
  // text saying so. With neither a special name nor a Dancer, the line says that the gift is
  // assigned to nobody.
  const dancer = dancerId && (room.dancers.find(({ id }) => id === dancerId)?.name ?? tr('Dancer đã gỡ'));
  return tr('Cho: {0}', [[special, dancer].filter(Boolean).join(' · ') || tr('chưa gán Dancer')]);
}
