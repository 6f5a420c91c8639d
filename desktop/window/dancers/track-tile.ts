import { isChord } from '../../../common/room/dancers.ts';
import type { Dancer, DancerTrack } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { holds } from '../kit/searchable.ts';
import { soundTile } from '../tiles/tile.ts';

/** The tile of a track in a Dancer's list or, solid and with a slot, on a shared board. */
export function trackTile(track: DancerTrack, { color }: Pick<Dancer, 'color'>, slot?: number): HTMLElement {
  const { id, assetId, shortcut } = track;
  const label = assetId ? track.label || tr('Âm thanh') : tr('Ô trống');
  const isEmptySlot = slot !== undefined && !assetId;
  const tile = soundTile({
    id,
    label: isEmptySlot ? '+' : label,
    shortcut,
    shortcutHint: isChord(shortcut) ? chordHint(shortcut) : '',
    color: track.color ?? color,
    playName: isEmptySlot ? tr('Thêm nhạc vào ô {0}', [slot + 1]) : tr('Phát {0}', [track.label || tr('Âm thanh')]),
    editName: tr('Chỉnh {0}', [track.label || tr('âm thanh')]),
    className: [slot === undefined ? '' : 'pad', assetId ? '' : 'empty'].join(' ').trim(),
  });
  tile.ariaLabel = label;
  tile.draggable = slot === undefined || Boolean(assetId);
  if (slot !== undefined) tile.dataset.slot = String(slot);
  const more = tile.querySelector<HTMLElement>('.more');
  if (more) more.dataset.action = 'edit-track';
  return tile;
}

function chordHint(chord: string): string {
  const [letter, number] = chord.split('+');
  return tr('Giữ {0} → bấm {1} → thả {2}. Không bấm dấu +. Bật Phím tắt ở thanh dưới.', [letter, number, letter]);
}

/** Whether a search finds a track; her name finds all of a Dancer's. `search` is as `searchable` writes it. */
export function isFound(search: string, { name }: Pick<Dancer, 'name'>, { label, shortcut }: DancerTrack): boolean {
  return search === '' || holds(`${name} ${label} ${shortcut}`, search);
}
