import type { Dancer, Room } from '../../../common/room/room.ts';
import { tr } from '../../../common/texts/i18n.ts';
import type { ListItem } from '../kit/draw-list.ts';
import { carriesFiles, listenToDrops } from '../kit/drops.ts';
import { btn, el, empty, icon } from '../kit/elements.ts';

/** What the board shows in place of the Dancers' lists while there is none. `shown`: the records that have a tab. */
export function emptyBoard(
  { dancers }: Room,
  shown: readonly Dancer[],
  { onAdd, onManage }: { onAdd(): void; onManage(): void },
): ListItem {
  if (shown.length > 0) {
    const text = 'Chọn bảng nhạc chung ở hàng tab phía trên, hoặc thêm Dancer cho bảng 15s.';
    return { key: 'only-boards', from: [], make: () => empty(tr(text), icon('sound')) };
  }
  return dancers.length > 0
    ? {
        key: 'all-hidden',
        from: [],
        make: () =>
          invitation(
            'Các dancer đang được ẩn',
            'Mở Quản lý và đánh dấu Hiện để đưa dancer trở lại bảng.',
            'Quản lý dancer',
            onManage,
          ),
      }
    : {
        key: 'no-dancer',
        from: [],
        make: () =>
          invitation(
            'Bắt đầu với dancer đầu tiên',
            'Thêm tên, màu và chữ phím tắt, rồi kéo các tệp âm thanh từ PC vào nhóm.',
            '+ Thêm dancer',
            onAdd,
          ),
      };
}

/** Files dropped here have no list yet: they lead to what comes first, as the button does. */
function invitation(title: string, text: string, label: string, onPress: () => void): HTMLElement {
  const box = empty(tr(text), icon('sound'));
  box.querySelector('p')?.before(el('h3', '', tr(title)));
  box.append(btn(tr(label), 'primary', onPress));
  listenToDrops(box, { placeOf: (event) => (carriesFiles(event) ? box : null), onDrop: onPress });
  return box;
}
