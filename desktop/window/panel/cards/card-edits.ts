import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { CARD_LIMITS } from '../../../../common/live/profile-card.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import type { LivePageContext } from '../context.ts';
import type { Draft } from '../drafts/drafts.ts';
import { newCard, UPLOAD_CHOICE, withAvatar } from './card-rules.ts';

const SAVE_AFTER_MS = 700;

/**
 * The room's cards as the MC has left them, and the one that gets the chosen frame. A card is found again by its id for
 * every change: it may be gone by the time a dialog answers.
 */
export class CardEdits {
  readonly #ctx: LivePageContext;
  readonly #draft: Draft<{ cards: ProfileCardConfig[] }>;
  #selectedId: string | undefined;

  constructor(ctx: LivePageContext) {
    this.#ctx = ctx;
    this.#draft = ctx.drafts({ delay: SAVE_AFTER_MS }).part('cards', {
      stored: ({ config }) => config.extras.profileBorder,
      patch: (profileBorder) => ({ extras: { profileBorder } }),
      saved: tr('Đã lưu cấu hình.'),
    });
  }

  get cards(): readonly ProfileCardConfig[] {
    return this.#draft.value.cards;
  }

  get isFull(): boolean {
    return this.cards.length >= CARD_LIMITS.cards;
  }

  /** Undefined only while there is no card. */
  get selected(): ProfileCardConfig | undefined {
    return this.cards.find(({ id }) => id === this.#selectedId) ?? this.cards[0];
  }

  select(id: string): void {
    if (id === this.#selectedId) return;
    this.#selectedId = id;
    this.#ctx.redraw();
  }

  /** Answers the new card's id. */
  add(): string | undefined {
    if (this.isFull) return undefined;
    const card = newCard(this.cards);
    this.#selectedId = card.id;
    this.#draft.set({ cards: [...this.cards, card] });
    return card.id;
  }

  /** Typing too is saved after a pause, and not only when the field is left: the preview follows the saves. */
  set(id: string, changes: Partial<ProfileCardConfig>): void {
    this.#change(id, (card) => ({ ...card, ...changes }));
  }

  async chooseAvatar(id: string, choice: string): Promise<void> {
    const ctx = this.#ctx;
    if (choice !== UPLOAD_CHOICE) return this.#change(id, (card) => withAvatar(card, choice, ctx.dancers()));
    const picture = await ctx.act(() => ctx.live.uploadAvatar());
    if (picture) this.set(id, { avatar: { source: 'upload', ref: picture.ref } });
  }

  chooseFrame(frame: string | null): void {
    const { selected } = this;
    if (!selected) this.#ctx.toast(tr('Chọn một thẻ bên trái trước'));
    else if (selected.frame !== frame) this.set(selected.id, { frame });
  }

  async remove({ id, label }: ProfileCardConfig): Promise<void> {
    const question = tr('Xóa thẻ {0}. Nguồn OBS đang dùng liên kết của thẻ này sẽ trống.', [label || id]);
    if (!(await confirmDialog(tr('Xóa thẻ?'), question, tr('Xóa thẻ'), true))) return;
    const place = this.#placeOf(id);
    if (place < 0) return;
    const cards = this.cards.toSpliced(place, 1);
    if (this.selected?.id === id) this.#selectedId = (cards[place] ?? cards.at(-1))?.id;
    this.#draft.set({ cards });
  }

  #change(id: string, change: (card: ProfileCardConfig) => ProfileCardConfig): void {
    const place = this.#placeOf(id);
    const card = this.cards[place];
    if (card) this.#draft.set({ cards: this.cards.with(place, change(card)) });
  }

  #placeOf(cardId: string): number {
    return this.cards.findIndex(({ id }) => id === cardId);
  }
}
