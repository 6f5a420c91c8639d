/*
 * Draws the card for the special gifts, meaning the gifts that order a performance, and for the
 * look of their widget. Two ways of changing meet here. Adding or removing a gift goes straight
 * through the edits object, while the details of a gift and the widget's look are drafts. The
 * stored list decides which rows there are and in what order, and the draft fills them with
 * values. That split keeps a removed gift from returning with a later edit of another row.
 */
import {
  GAMEPLAY_MAX,
  type GameplayGift,
  type SpecialSettings,
  STICKER_RANGES,
  STICKER_TEXTS,
} from '../../../../common/live/sticker-board.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Segmented, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds, type Options } from '../../kit/controls.ts';
import { isGiftName } from '../../kit/elements.ts';
import { num } from '../../kit/format.ts';
import { Card, Empty, GiftIcon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Draft } from '../drafts/drafts.ts';
import { giftName, pickSpecialGifts, removeSpecialGift, sendTestGift, specialGiftName } from '../parts/gifts.ts';
import type { PlaysForm, StickerForm } from './forms.ts';
import type { ModeEdits } from './mode-edits.ts';

/**
 * The fields of a gift that are picked from a fixed list. The option table and the rows' select
 * helper both build on this union, so they can't drift apart.
 */
type Listed = 'credit' | 'show' | 'look' | 'effect' | 'glow';

/**
 * Tying the options to their key makes the compiler reject a value that the field doesn't have.
 * The labels are plain text here and are translated when a row is drawn.
 */
const CHOICES: { readonly [Key in Listed]: Options<GameplayGift[Key]> } = {
  credit: [
    ['stage', 'Chia đều cho Dancer trên sân'],
    ['assign', 'MC chọn người diễn'],
    ['none', 'Không cộng điểm'],
  ],
  show: [
    ['grid', 'Lưới Sticker (kéo xếp ô)'],
    ['widget', 'Widget Quà đặc biệt'],
    ['both', 'Cả hai'],
  ],
  look: [
    ['bong', 'Bong bóng'],
    ['vong', 'Vòng sáng'],
    ['khoi', 'Vòng khói (video)'],
    ['phale', 'Cầu pha lê (video)'],
  ],
  effect: [
    ['vang', 'Vàng'],
    ['tim', 'Tím neon'],
    ['lua', 'Lửa'],
    ['bang', 'Băng'],
    ['cauvong', 'Cầu vồng'],
  ],
  glow: [
    ['manh', 'Mạnh'],
    ['nhe', 'Nhẹ'],
  ],
};

/** The gifts that order a performance, and the look of their widget. */
export function SpecialGifts({
  edits,
  plays,
  look,
}: {
  edits: ModeEdits<StickerForm>;
  plays: Draft<PlaysForm>;
  look: Draft<SpecialSettings>;
}) {
  const { ctx } = edits;
  // Stored gifts, not the draft: the count in the title and the rows change when the store does. A
  // gift that has been taken off loses its row even if the draft still has an entry for it.
  const saved = ctx.snap().config.gameplayGifts;
  // May lack a gift that was picked a moment ago. The row then falls back to the stored gift.
  const rows = plays.value;
  const pick = async () => {
    const change = await pickSpecialGifts(
      ctx,
      tr(
        'Quà đặc biệt đặt một tiết mục (Solo, Duo, Group, Focus cam…). Quà dưới 10.000 💎 vào lưới Sticker với hiệu ứng nhẹ, quà từ 10.000 💎 vào widget Quà đặc biệt với hiệu ứng mạnh; đổi được từng quà. Quà đang là quà riêng của Dancer sẽ được bỏ khỏi Dancer đó.',
      ),
    );
    // A picker that ends without a result gives nothing to change, so nothing is saved.
    if (change) await edits.change(change);
  };
  // A new key makes the framework build that part afresh, so inputs start over with the draft's
  // values and keep no old text. The prefix on the second key keeps the two siblings distinct if
  // both drafts have the same key.
  return (
    <Card
      class="special-gifts"
      title={`${tr('Quà đặc biệt')} ${saved.length}/${GAMEPLAY_MAX}`}
      actions={
        <Button class="primary" action="play-pick" onClick={pick}>
          {tr('+ Thêm quà')}
        </Button>
      }
    >
      {saved.length === 0 ? (
        <Empty icon="✨">
          {tr('Chưa có quà đặc biệt. Bấm + Thêm quà để chọn quà đặt tiết mục (Solo, Duo, Focus cam…).')}
        </Empty>
      ) : (
        <ol key={plays.key} class="plays">
          {saved.map((gift, at) => (
            <PlayRow key={gift.giftId} edits={edits} plays={plays} gift={rows[gift.giftId] ?? gift} place={at + 1} />
          ))}
        </ol>
      )}
      <h3>{tr('Giao diện widget Quà đặc biệt')}</h3>
      <WidgetLook key={`look ${look.key}`} look={look} />
      <p class="hint">
        {tr(
          'Hiện ở: Lưới Sticker = một ô trong lưới, kéo xếp cùng các Dancer; Widget Quà đặc biệt = widget riêng (liên kết ở Liên kết widget bên phải); Cả hai. Kiểu Bong bóng = quả cầu pha lê có vệt sáng chạy bên trong, nổi nhẹ, pháo giấy khi nhận quà; Vòng sáng = khung tròn như bản trước; Vòng khói / Cầu pha lê = đoạn video lặp có nền trong suốt quanh hình quà, đổi màu theo Hiệu ứng. Độ sáng Mạnh = chuyển động đầy đủ (quà lớn); Nhẹ = sáng dịu (tiết mục giá thấp như Solo, Group). Chia đều = như Quà Group cũ; MC chọn người diễn = quà chờ gán ở trang Vận hành để chọn người diễn; Không cộng điểm = chỉ đếm.',
        )}
      </p>
    </Card>
  );
}

/**
 * One row for one gift. `gift` is the version to show, with the draft's values where there are
 * any, and `place` is the number counted from 1.
 */
function PlayRow({
  edits,
  plays,
  gift,
  place,
}: {
  edits: ModeEdits<StickerForm>;
  plays: Draft<PlaysForm>;
  gift: GameplayGift;
  place: number;
}) {
  const { ctx } = edits;
  const { giftId } = gift;
  // There may be no information about a gift, so the hint falls back to the number after a "#",
  // and a missing or zero price is left out.
  const info = ctx.giftInfo(giftId);
  // Makes a change that names this gift alone but carries it whole. It starts from the draft as it
  // is at the time of the call, so two quick edits to one row add up. Setting `show` to "both" for
  // 6369 gives an entry under 6369 with its other fields kept.
  const changed = (changes: Partial<GameplayGift>) => ({ [giftId]: { ...(plays.value[giftId] ?? gift), ...changes } });
  // Builds one labelled select. The type parameter ties the key, its options and its value
  // together, so a glow can't be written into the effect.
  const list = <Key extends Listed>(key: Key, label: string) => (
    <Field label={label} class={key}>
      <Select<GameplayGift[Key]>
        field={`play-${key}`}
        options={CHOICES[key].map(([value, text]) => [value, tr(text)])}
        value={gift[key]}
        onChange={(value) => plays.set(changed({ [key]: value }))}
      />
    </Field>
  );
  // Uses the gift as the row shows it, so a name still in the draft is the one passed on to the
  // test.
  const test = () => sendTestGift(ctx, giftId, specialGiftName(ctx, gift));
  // Removal goes through the edits object and not the draft, like picking. The placeholder is the
  // gift's ordinary name, which tells the MC what an empty text field refers to.
  return (
    <li class="play-row" data-gift={giftId} data-effect={gift.effect}>
      <header>
        <span class="hint">{place}</span>
        <GlowingGift ctx={ctx} gift={gift} />
        <Field
          label={tr('Chữ hiện trên widget')}
          hint={`${isGiftName(info?.name) ? info.name : `#${giftId}`}${info?.diamonds ? ` · ${num(info.diamonds)} 💎` : ''}`}
        >
          <Input
            field="play-name"
            maxLength={STICKER_TEXTS.giftName}
            placeholder={giftName(ctx, giftId)}
            {...plays.typed(gift.name, (name) => changed({ name }))}
          />
        </Field>
        <Button
          class="danger quiet only-icon"
          action="play-remove"
          title={tr('Bỏ quà đặc biệt này')}
          onClick={() => edits.change(removeSpecialGift(giftId))}
        >
          ✕
        </Button>
      </header>
      {list('credit', tr('Điểm tính cho'))}
      {list('show', tr('Hiện ở'))}
      {list('look', tr('Kiểu'))}
      {list('effect', tr('Visual effect'))}
      {list('glow', tr('Độ sáng'))}
      <Field label={tr('Đếm ngược (giây, 0 = tắt)')}>
        <Input
          field="play-durationSec"
          {...bounds(STICKER_RANGES.durationSec)}
          {...plays.typedNumber(gift.durationSec, (durationSec) => changed({ durationSec }))}
        />
      </Field>
      <Button action="play-test" onClick={test}>
        {tr('Quà thử')}
      </Button>
    </li>
  );
}

/** A special gift's picture with a hint of its colour, glow and look. */
export function GlowingGift({ ctx, gift }: { ctx: LivePageContext; gift: GameplayGift }) {
  // Only hands the three choices over as data attributes, and leaves it to the styles what to make
  // of them. Being exported with no more than a context and a gift as input, it can be used
  // outside the rows.
  return (
    <span class="glowing-gift" data-effect={gift.effect} data-glow={gift.glow} data-look={gift.look}>
      <GiftIcon src={ctx.iconUrl(gift.giftId)} name={ctx.giftInfo(gift.giftId)?.name} />
    </span>
  );
}

function WidgetLook({ look }: { look: Draft<SpecialSettings> }) {
  // These fields belong to the widget as a whole, not to a gift, and are bound to their own draft.
  // Each control names its setting once, and the draft's helper supplies the rest.
  return (
    <div class="stack">
      <div class="field-row">
        <Field group label={tr('Kiểu')}>
          <Segmented
            {...look.choice('style')}
            options={[
              ['list', tr('Dọc')],
              ['row', tr('Ngang')],
              ['orbs', tr('Quả cầu')],
            ]}
          />
        </Field>
        <Field label={tr('Tiêu đề')}>
          <Input {...look.text('title')} maxLength={STICKER_TEXTS.title} placeholder={tr('Không tiêu đề')} />
        </Field>
        <Field label={tr('Màu chữ')}>
          <Input type="color" {...look.text('color')} />
        </Field>
      </div>
      <div class="switches">
        <Toggle {...look.choice('panel')}>{tr('Nền tối phía sau')}</Toggle>
        <Toggle {...look.choice('price')}>{tr('Hiện giá kim cương')}</Toggle>
        <Toggle {...look.choice('count')}>{tr('Hiện số lần đã tặng')}</Toggle>
      </div>
    </div>
  );
}
