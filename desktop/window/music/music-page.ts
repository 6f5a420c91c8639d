/*
 * Shows the open room's playlist as rows and as a select, and turns clicks and drags into calls on
 * `playlist` and the importer. `draw` rebuilds rows and options when the list has changed, then
 * hands over to `follow`, which marks the current track and sets the select and the title line.
 * Both do nothing while the panel is hidden, apart from a draw without a room, so `onPanel` draws
 * again once the page is brought up. The id in `dragged` links a drag's start to its drop.
 */
import { byId } from '../../../common/page/by-id.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { AudioStatus } from '../../audio/audio-engine.ts';
import type { Area, Desk } from '../desk.ts';
import type { TrackEditorTarget } from '../editor/target.ts';
import { busyWhile } from '../kit/controls.ts';
import { carriesFiles, droppedFiles, listenToDrops } from '../kit/drops.ts';
import { setText } from '../kit/elements.ts';
import { createLongList } from '../kit/long-list.ts';
import { createWatch } from '../kit/watch.ts';
import { musicState } from '../playback/music-state.ts';
import type { Playlist } from '../playback/playlist.ts';
import { createTileMarker } from '../tiles/tile.ts';
import { importMusic } from './import-music.ts';
import { type TrackRow, trackOf, trackRow } from './track-row.ts';

/** The page of the room's background music: its tracks in order, and the ways to add more. */
export function createMusicPage(
  desk: Desk,
  { playlist, openEditor }: { playlist: Playlist; openEditor: (target: TrackEditorTarget) => void },
): Area {
  const { engine, state, act } = desk;
  const panel = byId('music-panel');
  const list = byId('music-list');
  const select = byId('playlist', HTMLSelectElement);
  const current = byId('current-track');
  const isOtherList = createWatch();
  const mark = createTileMarker(list);
  const show = createLongList(list, ({ track, ...row }: TrackRow) => ({
    key: track.id,
    from: [track.local, ...Object.values(row)],
    make: () => trackRow(track, row),
  }));
  /** The track under the MC's hand. */
  let dragged: string | undefined;

  const importing = (id: string, folder: boolean) => {
    const button = byId(id);
    button.addEventListener('click', () => busyWhile(button, () => act(() => importMusic(desk, { folder }))));
  };
  importing('add-music', false);
  importing('add-music-folder', true);
  select.addEventListener('change', () => playlist.choose(select.value));
  // The option that stands in for an empty list has an empty value, which asks for no removal.
  byId('remove-track').addEventListener('click', () => {
    if (select.value) void act(() => playlist.remove(select.value));
  });

  const doings: Record<string, (id: string, row: HTMLElement) => unknown> = {
    play: (id) => playlist.play(id),
    edit: (id) => openEditor({ kind: 'music', assetId: id, roomId: state.requireRoom().id }),
    // A row with no track before it names itself as the target.
    up: (id, row) => playlist.move(id, trackOf(row.previousElementSibling) ?? id),
    remove: (id) => playlist.remove(id),
  };
  // One listener on the list serves the rows, however often they are remade. A click outside a
  // `data-action` button, or an action that `doings` lacks, comes to nothing.
  list.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLElement>('[data-action]') : null;
    const row = button?.closest<HTMLElement>('.track');
    const id = trackOf(row);
    if (row && id) void act(() => doings[button?.dataset.action ?? '']?.(id, row));
  });

  list.addEventListener('dragstart', (event) => {
    dragged = event.target instanceof HTMLElement ? trackOf(event.target) : undefined;
    if (!dragged || !event.dataTransfer) return;
    event.dataTransfer.setData('text/plain', dragged);
    event.dataTransfer.effectAllowed = 'move';
  });
  list.addEventListener('dragend', () => {
    dragged = undefined;
  });
  listenToDrops(panel, {
    // Files get the one `music-drop` place wherever they are held; a dragged track needs a row
    // beneath it, and other drags get no place.
    placeOf: (event, target) => {
      if (carriesFiles(event)) return byId('music-drop');
      return dragged ? target.closest<HTMLElement>('.track') : null;
    },
    // `moved` keeps the id even if `dragend` clears `dragged` before the action runs.
    onDrop: (place, event) => {
      const before = trackOf(place);
      const moved = dragged;
      if (carriesFiles(event)) void act(() => importMusic(desk, { files: droppedFiles(event) }));
      else if (moved && before) void act(() => playlist.move(moved, before));
    },
  });

  function draw(room = state.openRoom()): void {
    // Hundreds of rows that nobody sees are made when the page is brought up.
    if (panel.hidden && room) return;
    const { tracks } = playlist;
    // Asked after the hidden check, so a change that comes while the page is hidden still counts
    // as new when it is shown.
    if (isOtherList(tracks, room?.playlist, room?.trackSettings)) {
      panel.classList.toggle('blank', tracks.length === 0);
      const rows = tracks.map((track, index) => {
        const { label, color } = room?.trackSettings[track.id] ?? {};
        // The place is that in the room's playlist, not among the rows: if the playlist is a, b, c
        // and `tracks` holds a and c, then c gets 3, not 2.
        const place = (room?.playlist.indexOf(track.id) ?? index) + 1;
        return { track, place, label: label || track.name, color, isFirst: index === 0 };
      });
      show(rows);
      select.replaceChildren(...rows.map(({ track, label }) => new Option(label, track.id)));
      if (rows.length === 0) select.add(new Option(tr('Chưa có nhạc trong phòng'), ''));
    }
    // New options drop the select's choice, so this has to come after them to set it again.
    follow();
  }

  function follow(status: AudioStatus = engine.status): void {
    if (panel.hidden) return;
    const music = musicState(status);
    const chosen = playlist.chosenId ?? '';
    if (select.value !== chosen) select.value = chosen;
    mark(status.musicAssetId ?? undefined, music);
    // Until the music is stopped, its own track is named even when another one is chosen.
    const shown = music === 'stopped' ? chosen : status.musicAssetId;
    setText(current, state.trackLabel(shown) || tr('Thêm bài bằng nút bên trên hoặc kéo tệp từ Windows.'));
  }

  // The arrow passes nothing on, so that `room` falls back to the open one.
  return { draw, follow, onPanel: () => draw() };
}
