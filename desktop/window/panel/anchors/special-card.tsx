/*
 * Draws the card on which a room's special gifts are picked and removed, with a badge summing up
 * how each one counts and where it shows. Everything is read from `ctx.snap()` at render, and
 * changes go out through `edits`, so the card holds no state of its own. Below the picker come the
 * links of the gifts' widget and a line on the state of the TikTok gift list.
 */
import type { GiftListState } from '../../../../common/live/live.ts';
import type { GameplayGift } from '../../../../common/live/sticker-board.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { Button, Field } from '../../kit/control-views.tsx';
import { dateTime, dotted, num } from '../../kit/format.ts';
import { Badge, Card } from '../../kit/views.tsx';
import { GiftChips } from '../parts/gift-picker.tsx';
import { specialGiftName, specialGiftsLink } from '../parts/gifts.ts';
import { WidgetLinkRows } from '../parts/widget-links.tsx';
import type { AnchorEdits } from './anchor-edits.ts';

/**
 * Keyed by the whole `credit` union, so a new kind without a text here fails to compile. The texts
 * go through `tr` when a badge is drawn, not when the module loads.
 */
const CREDITS: Readonly<Record<GameplayGift['credit'], string>> = {
  stage: 'chia đều',
  assign: 'MC chọn người diễn',
  none: 'không cộng điểm',
};

const PLACES: Readonly<Record<GameplayGift['show'], string>> = {
  grid: 'lưới Sticker',
  widget: 'widget riêng',
  both: 'lưới + widget',
};

/** Which gifts are special. How each of them counts and looks is set on the Sticker page. */
export function SpecialCard({ edits }: { edits: AnchorEdits }) {
  const { ctx } = edits;
  const { config, giftList } = ctx.snap();
  // A gift with credit `stage`, show `grid` and `durationSec` 30 reads as its name, then "chia
  // đều", "lưới Sticker" and "30s". With `durationSec` 0 the last part is false and `dotted`
  // leaves it out.
  const summary = (gift: GameplayGift) =>
    dotted(
      specialGiftName(ctx, gift),
      tr(CREDITS[gift.credit]),
      tr(PLACES[gift.show]),
      gift.durationSec > 0 && `${gift.durationSec}s`,
    );
  return (
    <Card
      class="special"
      title={tr('Quà đặc biệt')}
      actions={
        <Button action="special-settings" onClick={() => ctx.show('mode:sticker')}>
          {tr('Tên, hiệu ứng, giao diện →')}
        </Button>
      }
    >
      <Field
        group
        label={tr('Quà đặc biệt (đặt tiết mục: Solo, Duo, Group…)')}
        hint={tr(
          'Quà đặc biệt không tính riêng cho Dancer nào. Mặc định chia đều cho mọi Dancer đang trên sân (như Quà Group cũ). Quà dưới 10.000 💎 vào lưới Sticker (hiệu ứng nhẹ), quà lớn hơn vào widget Quà đặc biệt (hiệu ứng mạnh); chữ, cách tính điểm, chỗ hiện, đếm ngược, hiệu ứng và giao diện widget đổi ở trang Chế độ Sticker.',
        )}
      >
        <GiftChips
          ctx={ctx}
          ids={config.gameplayGifts.map(({ giftId }) => giftId)}
          empty={tr('Chưa có quà đặc biệt')}
          onRemove={edits.removeSpecial}
          onPick={edits.pickGroup}
        />
      </Field>
      {config.gameplayGifts.length > 0 && (
        <div class="line" data-role="special-summaries">
          {config.gameplayGifts.map((gift) => (
            <Badge key={gift.giftId} tone="info">
              {summary(gift)}
            </Badge>
          ))}
        </div>
      )}
      <h3>{tr('Widget Quà đặc biệt')}</h3>
      <WidgetLinkRows ctx={ctx} {...specialGiftsLink(config)} />
      <p class="hint">
        {tr(
          'Widget riêng: hình, tên và số quà đặc biệt đã nhận trong phiên, đếm ngược khi tiết mục đang chạy; trong suốt khi chưa có quà đặc biệt. Chỉ hiện các quà chọn Hiện ở = Widget Quà đặc biệt hoặc Cả hai.',
        )}
      </p>
      <p class="hint">{giftListText(giftList)}</p>
    </Card>
  );
}

function giftListText({ count, fetchedAt, error }: GiftListState): string {
  // The count is tested first: once there are gifts, a later error is not mentioned here, and the
  // time tells how old the list is. Without a time a dash stands in.
  if (count > 0) {
    return tr('Danh sách quà TikTok: {0} quà, cập nhật {1}.', [num(count), fetchedAt ? dateTime(fetchedAt) : '—']);
  }
  // With an empty list, an error means that loading failed; no error means that it is still under
  // way.
  return error
    ? tr('Chưa tải được danh sách quà TikTok: {0}', [errorText(error)])
    : tr('Đang tải danh sách quà TikTok…');
}
