/*
 * Builds the gift counter for the extras page: a form to set it up and a card that shows how far
 * it has come. The form edits the draft of `giftCounter`, so it shows changes before they are
 * saved. The card reads the counter of the snapshot, so a new title or target appears there once a
 * snapshot holds it. Picking gifts saves at once, while the other fields leave the time of saving
 * to the drafts shared with the other tools.
 */
import { TOOL_LIMITS } from '../../../../common/live/extras-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input, Segmented } from '../../kit/control-views.tsx';
import { num } from '../../kit/format.ts';
import { Badge, GiftIcon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import type { Drafts } from '../drafts/drafts.ts';
import { GiftChips, openGiftPicker } from '../parts/gift-picker.tsx';
import { Bar, numberField, TitleField, type Tool, toolDraft } from './tool.tsx';

export function createCounter(ctx: LivePageContext, drafts: Drafts): Tool {
  const draft = toolDraft(drafts, 'giftCounter');

  // Opens the picker with the gifts of the draft, unsaved ones included, and puts its answer in
  // place of the whole list.
  async function pickGifts(): Promise<void> {
    const giftIds = await openGiftPicker(ctx, {
      title: tr('Quà được đếm'),
      selected: draft.value.giftIds,
      multiple: true,
      hint: tr('Bỏ trống để đếm mọi quà.'),
    });
    // No answer leaves the list alone. An empty list is an answer too, and passes here: it means
    // that every gift counts.
    if (!giftIds) return;
    draft.set({ giftIds });
    // The snapshot knows a gift's name only once the room uses it: until then its chip calls it unknown.
    await drafts.flush();
  }

  return {
    draft,
    size: '480 × 260',
    // Reads the draft anew at each drawing. Removing a chip sets a filtered copy of the list,
    // because a draft replaces whole fields and must not have its stored ones altered in place.
    settings: () => (
      <>
        <TitleField draft={draft} />
        <div class="tool-fields">
          <Field group label={tr('Đếm theo')}>
            <Segmented
              {...draft.choice('unit')}
              options={[
                ['count', tr('Số lượng quà')],
                ['diamonds', tr('Kim cương')],
              ]}
            />
          </Field>
          <Field label={tr('Mục tiêu')}>
            <Input {...numberField(draft, 'target')} {...TOOL_LIMITS.counterTarget} />
          </Field>
        </div>
        <Field group label={tr('Quà được đếm (bỏ trống = mọi quà)')}>
          <GiftChips
            ctx={ctx}
            ids={draft.value.giftIds}
            empty={tr('Mọi quà')}
            onPick={pickGifts}
            onRemove={(id) => draft.set({ giftIds: draft.value.giftIds.filter((other) => other !== id) })}
          />
        </Field>
      </>
    ),
    // Once the target is reached, a badge replaces the percentage and the bar turns gold. A gift
    // without a name shows its id, such as `#5655`, and an empty list words its hint by whether a
    // session is there.
    run: ({ session, extras: { giftCounter: counter } }) => (
      <>
        <h3>{counter.title}</h3>
        <div class="line tool-figure">
          <b>{num(counter.value)}</b>
          <span class="grows">
            / {num(counter.target)}
            {counter.unit === 'diamonds' && ' 💎'}
          </span>
          {counter.reached ? <Badge tone="on">{tr('Đạt mục tiêu')}</Badge> : <Badge>{num(counter.percent)}%</Badge>}
        </div>
        <Bar percent={counter.percent} gold={counter.reached} />
        <div class="gift-chips counted">
          {counter.gifts.map(({ giftId, name, count, diamonds }) => (
            <span key={giftId} class="gift-chip">
              <GiftIcon src={ctx.iconUrl(giftId)} name={name} />
              {`${name || `#${giftId}`} ×${num(count)} · ${num(diamonds)}💎`}
            </span>
          ))}
          {counter.gifts.length === 0 && (
            <p class="hint">{session ? tr('Chưa có quà khớp.') : tr('Bắt đầu thu thập hoặc gửi quà thử để đếm.')}</p>
          )}
        </div>
      </>
    ),
  };
}
