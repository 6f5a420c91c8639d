import type { Dancer, Room } from '../../../common/room/room.ts';

/** What the Dancer manager edits of a record. */
export type DancerLayout = Pick<Dancer, 'id' | 'name' | 'color' | 'icon' | 'hidden' | 'pinned'>;

export interface DancerLayoutDraft {
  /** The room's version that the draft was made from. */
  version: number;
  /** In their new order; whoever is missing is deleted. */
  dancers: readonly DancerLayout[];
  showIcons: boolean;
}

/** A room's records as the Dancer manager left them. Raises when the room has changed since. */
export function applyDancerLayout(
  room: Room,
  { version, dancers, showIcons }: DancerLayoutDraft,
): Pick<Room, 'dancers' | 'dancerOptions'> {
  if (room.version !== version) {
    throw new Error('Cấu hình phòng vừa thay đổi. Hãy đóng và mở lại Quản lý Dancer trước khi lưu.');
  }
  const stored = new Map(room.dancers.map((dancer) => [dancer.id, dancer]));
  return {
    dancers: dancers.map((draft) => {
      const dancer = stored.get(draft.id);
      if (!dancer) throw new Error('Danh sách Dancer đã thay đổi. Hãy mở lại.');
      return { ...dancer, ...draft, name: draft.name.trim() };
    }),
    dancerOptions: { showIcons },
  };
}

/** The records with one of them in the place of its neighbour; at either end it stays. */
export function withMoved<Item extends { id: string }>(items: readonly Item[], id: string, step: 1 | -1): Item[] {
  const from = items.findIndex((item) => item.id === id);
  const [item, neighbour] = [items[from], items[from + step]];
  return item && neighbour ? items.with(from, neighbour).with(from + step, item) : [...items];
}
