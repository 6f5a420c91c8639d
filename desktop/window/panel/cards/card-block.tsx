/*
 * Draws one profile card of the editor as a list item: a header with layout, visibility and
 * removal, then links, a live preview and the form fields. Nothing is stored here: a change goes
 * to `edits` with the card's id, and the new value returns as a new `card` prop. The header and
 * the fields are memoized because a page can hold many cards and is redrawn often.
 */
import { useMemo } from 'preact/hooks';
import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { CARD_LIMITS } from '../../../../common/live/profile-card.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Segmented, Select, TextArea, Toggle } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import type { LivePageContext } from '../context.ts';
import { NoWidgetNote, WidgetPreview } from '../parts/widget-links.tsx';
import type { CardEdits } from './card-edits.ts';
import { CardLinks, cardSuffix } from './card-links.tsx';
import { avatarChoice, avatarChoices, twoLines } from './card-rules.ts';

interface CardProps {
  ctx: LivePageContext;
  edits: CardEdits;
  card: ProfileCardConfig;
}

/** One card: its links, its preview and its fields. `place` counts from 1. */
export function CardBlock({ ctx, edits, card, place }: CardProps & { place: number }) {
  const { id, visible, layout } = card;
  // Without an overlay URL there is nothing to put in the preview, so a note takes its place.
  const url = ctx.overlayUrl(cardSuffix(id));
  // There may be 24 of these, redrawn at every gift and every key.
  const head = useMemo(() => <CardHead edits={edits} card={card} place={place} />, [card, place]);
  // A memoized element lets Preact skip the whole subtree. This works by identity: a card changed
  // in place, instead of being replaced by a new object, would leave the old values on screen. The
  // Dancers are a dependency because the avatar choices list them; `edits` is not, since the
  // editor keeps one for its lifetime.
  const fields = useMemo(() => <CardFields ctx={ctx} edits={edits} card={card} />, [card, ctx.dancers()]);
  const select = () => edits.select(id);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the focus selects it too
    <li
      class={joined('st-card card-block', layout, visible ? '' : 'unseen')}
      aria-current={edits.selected === card}
      data-card={id}
      onClick={select}
      onFocusIn={select}
    >
      {head}
      <CardLinks ctx={ctx} id={id} />
      {url ? <WidgetPreview url={url} title={tr('Xem trước Khung hồ sơ')} /> : <NoWidgetNote />}
      {fields}
    </li>
  );
}

/**
 * Needs no `ctx`, so its memo depends on the card and its place alone; the place matters because
 * removing a card renumbers those after it. Choosing the layout that is already set is ignored and
 * causes no save.
 */
function CardHead({ edits, card, place }: Omit<CardProps, 'ctx'> & { place: number }) {
  return (
    <header>
      <span class="card-place">{place}</span>
      <Segmented
        field="layout"
        options={[
          ['ngang', tr('Ngang')],
          ['doc', tr('Dọc')],
        ]}
        value={card.layout}
        onChange={(layout) => layout !== card.layout && edits.set(card.id, { layout })}
      />
      <Toggle field="visible" value={card.visible} onChange={(visible) => edits.set(card.id, { visible })}>
        {tr('Hiện')}
      </Toggle>
      <Button
        class="quiet only-icon"
        action="remove-card"
        title={tr('Xóa thẻ')}
        aria-label={tr('Xóa thẻ')}
        onClick={() => edits.remove(card)}
      >
        🗑
      </Button>
    </header>
  );
}

/**
 * Each field sends just the property it changes. With the avatar source `auto`, the placeholder
 * tells that the name serves while no Dancer is chosen.
 */
function CardFields({ ctx, edits, card }: CardProps) {
  const set = (changes: Partial<ProfileCardConfig>) => edits.set(card.id, changes);
  const isAuto = card.avatar.source === 'auto';
  return (
    <div class="card-fields">
      <Field label={tr('Chữ')} class="wide">
        <TextArea
          field="text"
          rows={2}
          maxLength={CARD_LIMITS.text}
          placeholder={tr('Nhập chữ')}
          value={card.text}
          onInputCapture={({ currentTarget }) => keepTwoLines(currentTarget)}
          onInput={(text) => set({ text })}
        />
      </Field>
      <Field label={tr('Tên')}>
        <Input
          field="name"
          maxLength={CARD_LIMITS.name}
          placeholder={
            isAuto ? tr('Tự theo Dancer được chọn (khi chưa có ai thì hiện tên này)') : tr('Tên hiện trên thẻ')
          }
          value={card.name}
          onInput={(name) => set({ name })}
        />
      </Field>
      <Field label={tr('Avatar')}>
        <Select
          field="avatar"
          options={avatarChoices(card, ctx.dancers())}
          value={avatarChoice(card)}
          // Not awaited: while a picture is asked for, the list shows what the card has.
          onChange={(choice) => void edits.chooseAvatar(card.id, choice)}
        />
      </Field>
      <Toggle field="showGifts" value={card.showGifts} onChange={(showGifts) => set({ showGifts })}>
        {tr('Hiện quà riêng của Dancer')}
      </Toggle>
      <Field label={tr('Tên thẻ')}>
        <Input
          field="label"
          maxLength={CARD_LIMITS.label}
          placeholder={tr('Chỉ người vận hành thấy')}
          value={card.label}
          onInput={(label) => set({ label })}
        />
      </Field>
    </div>
  );
}

/**
 * Runs in the capture phase of the input event, so the box is corrected before `onInput` passes
 * its text on. Pasting "một\nhai\nba" leaves "một\nhai ba".
 */
function keepTwoLines(box: HTMLTextAreaElement): void {
  const { value, selectionStart, selectionEnd } = box;
  // Writing `value` moves the caret, so a text that already fits is left untouched.
  if (twoLines(value) === value) return;
  box.value = twoLines(value);
  // The offsets still fit because a surplus line break becomes one space, which keeps the length.
  box.setSelectionRange(selectionStart, selectionEnd);
}
