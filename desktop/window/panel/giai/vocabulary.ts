/*
 * Pairs the values stored in a tournament's settings and states with the words the MC reads. The
 * lists feed the selects of the stage editor and the choice of scene, and their types tie each
 * value to the setting it belongs to. The words go through tr once, when the module is loaded, so
 * they are in the language that holds at that moment.
 */
import type { GiaiStage } from '../../../../common/live/game-settings.ts';
import type { GiaiPerson, GiaiPhase, GiaiScene } from '../../../../common/live/giai.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import type { Options } from '../../kit/controls.ts';
import { dotted } from '../../kit/format.ts';

// What the tournament's settings and states are called, in the order in which they are offered.

export const KINDS: Options<GiaiStage['kind']> = [
  ['tung', tr('Từng người lên sân')],
  ['nghi', tr('Không tính điểm (tiết mục)')],
];

export const ENTRANTS: Options<GiaiStage['entrants']> = [
  ['advanced', tr('Người đi tiếp từ chặng trước')],
  ['all', tr('Tất cả thí sinh')],
];

export const ORDERS: Options<GiaiStage['order']> = [
  ['list', tr('Theo danh sách')],
  ['low-first', tr('Điểm chặng trước thấp trước')],
  ['high-first', tr('Điểm chặng trước cao trước')],
  ['random', tr('Bốc thăm')],
  ['manual', tr('MC xếp tay')],
];

/**
 * Only 'part' opens the percentage field of the stage editor; with the other two that number is
 * kept but can't be edited.
 */
export const STARTS: Options<GiaiStage['start']> = [
  ['reset', tr('Tính lại từ 0')],
  ['carry', tr('Cộng dồn điểm chặng trước')],
  ['part', tr('Mang theo một phần (%)')],
];

/**
 * The editor opens the number of people for 'top' and 'top-team', and the score for 'min'. 'all'
 * needs neither.
 */
export const ADVANCE: Options<GiaiStage['advance']> = [
  ['top', tr('Top N')],
  ['top-team', tr('Top N mỗi đội')],
  ['min', tr('Đạt mức điểm')],
  ['all', tr('Tất cả')],
];

export const TIES: Options<GiaiStage['tie']> = [
  ['first', tr('Ai đạt điểm đó trước xếp trên')],
  ['list', tr('Theo thứ tự danh sách')],
];

export const RETAKES: Options<GiaiStage['retake']> = [
  ['last', tr('Lấy lượt thi lại')],
  ['best', tr('Lấy lượt cao hơn')],
];

/**
 * This matters only while the stage has a target: the editor disables the list when the stored
 * targetOn is off.
 */
export const REACH: Options<GiaiStage['onReach']> = [
  ['continue', tr('Đồng hồ vẫn chạy hết giờ')],
  ['stop', tr('Kết thúc lượt ngay')],
];

export const SCENES: Options<GiaiScene> = [
  ['card', tr('Thẻ thí sinh')],
  ['chase', tr('Đuổi hạng')],
  ['rank', tr('Bảng xếp hạng')],
  ['announce', tr('Công bố')],
  ['off', tr('Ẩn')],
];

/**
 * As a record over the whole GiaiPhase type, this stops compiling when a phase is added without a
 * name.
 */
export const PHASE: Readonly<Record<GiaiPhase, string>> = {
  ready: tr('Sẵn sàng'),
  turn: tr('Đang thi'),
  between: tr('Giữa hai lượt'),
  review: tr('Xem người đi tiếp'),
  published: tr('Đã công bố'),
  done: tr('Giải đã kết thúc'),
};

/** What comes of a tournament that is closed, or whose session ends. */
export const STOPS_HERE = tr('Giải dừng ở đây; điểm các lượt vẫn có trong báo cáo. Bắt đầu lại là một giải mới.');

export function contestantLabel({ name, code, team }: GiaiPerson): string {
  return dotted(name, code, team);
}
