/*
 * Turns each action on the anchor page into a change of the room's config and a notice about it.
 * Nearly all of them go through save, which first sends off the labels still being typed and then
 * hands the change to the context. Changes that depend on present values are functions of the
 * config, so they start from what it holds when they are applied and not from what was on screen.
 * Steps that wait for a person or a server remember the room first and stop if it has been left
 * meanwhile.
 */
import { type DancerPicture, type IdolLook, ownGifts } from '../../../../common/live/live-config.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { confirmDialog } from '../../kit/dialog.ts';
import { giftOwners, giveGifts } from '../../model/own-gifts.ts';
import type { LivePageContext } from '../context.ts';
import { labelsOf } from '../modes/forms.ts';
import { openGiftPicker } from '../parts/gift-picker.tsx';
import { pickSpecialGifts, removeSpecialGift } from '../parts/gifts.ts';
import { bindByName, bindIdol, type Idol } from './idols.ts';

/**
 * Kept untranslated, since tr is applied where a notice is made.
 */
const GIFTS_SAVED = 'Đã lưu quà riêng. Áp dụng cho quà nhận từ bây giờ.';
const SPECIAL_SAVED = 'Đã lưu quà đặc biệt.';

export type AnchorEdits = ReturnType<typeof createAnchorEdits>;

/** All that the anchor page changes. Labels wait for the end of their typing; everything else is saved at once. */
export function createAnchorEdits(ctx: LivePageContext) {
  // The stored value is empty on purpose: the draft holds just the labels typed here, and the
  // patch lays them over the newest ones. Typed { a: 'Z' } over { a: 'X', b: 'Y' } gives Z and Y,
  // so a label saved elsewhere in the meantime survives.
  const drafts = ctx.drafts();
  // Only what was typed here, by Dancer: the Sticker page changes labels too, and its last save may still be on its way.
  const labels = drafts.part<Record<string, string>>('labels', {
    stored: () => ({}),
    patch:
      (typed, _snapshot, dancers) =>
      ({ sticker }) => ({ sticker: { labels: labelsOf({ ...sticker.labels, ...typed }, dancers) } }),
    saved: tr('Đã lưu nhãn sticker.'),
  });

  // Resolves to what ctx.change gives, which setIdol reads as whether the change was saved.
  const save: LivePageContext['change'] = async (change, notice) => {
    void drafts.flush();
    // The labels go first, but their answer isn't waited for: the room may be left before it comes.
    await Promise.resolve();
    return ctx.change(change, notice);
  };

  // Makes giftIds the Dancer's gifts and names those who lose one by it. If 5655 and 5827 both
  // belong to one other Dancer, losers holds her id twice and the Set names her once; gifts
  // without an owner add nothing.
  function setGifts(dancerId: string, giftIds: readonly string[]): Promise<boolean> {
    const owners = new Map(Object.entries(ctx.snap().config.giftDancers));
    const losers = giftIds.flatMap((giftId) => owners.get(giftId) ?? []).filter((id) => id !== dancerId);
    const names = [...new Set(losers.map(ctx.dancerName))];
    return save(
      (config) => giveGifts(config, dancerId, giftIds),
      names.length > 0 ? tr('Đã lưu quà riêng; đã chuyển quà từ {0}.', [names.join(', ')]) : tr(GIFTS_SAVED),
    );
  }

  /** Gifts never move by themselves, since Dancers may take turns at one account. */
  async function offerEarlierGifts({ name }: Dancer, { memberId, nickname }: Idol): Promise<void> {
    // Without the third argument this only asks what there is to move; the call with true, after
    // the MC has agreed, moves it.
    const earlier = await ctx.act(() => ctx.live.earlierGifts(ctx.getRoomId(), memberId));
    if (!earlier) return;
    const message = tr('{0} quà tặng {1} đang tính cho {2}. Nếu không chuyển, chỉ quà mới tính cho {3}.', [
      earlier.gifts,
      nickname,
      ctx.dancerName(earlier.dancerId),
      name,
    ]);
    if (!(await confirmDialog(tr('Chuyển cả quà đã nhận?'), message, tr('Chuyển'), true))) return;
    await ctx.run((roomId) => ctx.live.earlierGifts(roomId, memberId, true), tr('Đã chuyển quà sang {0}.', [name]));
  }

  /** Null leaves her picture to the room's choice. */
  function setPicture({ id, name }: Dancer, picture: DancerPicture | null): Promise<boolean> {
    // Takes the Dancer's own entry out and keeps the others. With null it isn't put back, and
    // having no entry is what leaves the picture to the room.
    return save(
      ({ widgetPictures: { [id]: _before, ...others } }) => ({
        widgetPictures: picture ? { ...others, [id]: picture } : others,
      }),
      picture?.source === 'upload'
        ? tr('Đã đặt ảnh tải lên cho {0} trên widget.', [name])
        : tr('Đã lưu ảnh trên widget của {0}.', [name]),
    );
  }

  // In label below, what was typed goes before what is stored. An emptied label is a typed one
  // too, so it stays empty and doesn't fall back to the old text.
  return {
    ctx,
    setPicture,

    /** For the `Input` of a Dancer's label. */
    label: (dancerId: string) =>
      labels.typed(labels.value[dancerId] ?? ctx.snap().config.sticker.labels[dancerId] ?? '', (text) => ({
        [dancerId]: text,
      })),

    async pickFor({ id, name }: Dancer): Promise<void> {
      const { config } = ctx.snap();
      const giftIds = await openGiftPicker(ctx, {
        title: tr('Chọn quà riêng cho {0}', [name]),
        selected: ownGifts(config, id),
        multiple: true,
        owners: giftOwners(config, id, ctx.dancerName),
        hint: tr(
          'Chọn một hoặc vài quà. Người xem tặng quà riêng của {0} thì quà đó (và các quà sau của họ, nếu bật gán một quà) tính cho {0}.',
          [name],
        ),
      });
      // No answer means that nothing is to be saved. An empty list is still a choice and takes all
      // her gifts from her.
      if (giftIds) await setGifts(id, giftIds);
    },

    // The remaining gifts are worked out inside the change, so of two quick removals the second
    // starts from the result of the first: 5655, 5827, 5879 ends as 5879 alone.
    removeGift: ({ id }: Dancer, giftId: string) =>
      save(
        (config) =>
          giveGifts(
            config,
            id,
            ownGifts(config, id).filter((own) => own !== giftId),
          ),
        tr(GIFTS_SAVED),
      ),

    async setIdol(dancer: Dancer, idol: Idol | undefined): Promise<void> {
      const { id, name } = dancer;
      // Kept from before the wait, because the MC may have moved to another room by the time the
      // save is answered.
      const roomId = ctx.getRoomId();
      const isSaved = await save(
        ({ receivers }) => ({ receivers: bindIdol(receivers, id, idol) }),
        idol
          ? tr('Đã gắn idol {0} cho {1}: quà tặng idol này tính cho {1}, kể cả quà đang chờ gán.', [
              idol.nickname,
              name,
            ])
          : tr('Đã bỏ gắn idol của {0}.', [name]),
      );
      // Earlier gifts are offered only after a saved binding, and only in the same room, since
      // offerEarlierGifts asks for the room id anew.
      if (isSaved && idol && ctx.isOpen(roomId)) await offerEarlierGifts(dancer, idol);
    },

    bindIdolsByName(): Promise<boolean> {
      const dancers = ctx.dancers();
      let notice = '';
      // Matched in its turn: an idol whom the MC has just chosen by hand must count as taken.
      return save(
        (_config, snapshot) => {
          // Sets the notice as a side effect, which is why save is given a function for its text:
          // the text is known only once this has run.
          const bound = bindByName(snapshot, dancers);
          notice = bound.notice;
          return { receivers: bound.receivers };
        },
        () => notice,
      );
    },

    setIdolLook: (changes: Partial<IdolLook>) =>
      save(({ idolLook }) => ({ idolLook: { ...idolLook, ...changes } }), tr('Đã lưu ảnh và tên trên widget.')),

    setIdolAuto: (idolAuto: boolean) =>
      save(
        { idolAuto },
        idolAuto
          ? tr('Idol mới có tên trùng tên Dancer sẽ tự được gắn.')
          : tr('Đã tắt tự gắn idol; dùng nút Gắn idol theo tên hoặc chọn tay.'),
      ),

    async uploadPicture(dancer: Dancer): Promise<void> {
      const roomId = ctx.getRoomId();
      const uploaded = await ctx.act(() => ctx.live.uploadAvatar());
      // Choosing a file can take long; if the room was left meanwhile, the picture must not go to
      // a Dancer of another one.
      if (uploaded && ctx.isOpen(roomId)) await setPicture(dancer, { source: 'upload', ref: uploaded.ref });
    },

    async pickGroup(): Promise<void> {
      const change = await pickSpecialGifts(
        ctx,
        tr(
          'Quà đặc biệt đặt một tiết mục (Solo, Duo, Group…); quà mới chia đều cho Dancer trên sân, đổi ở trang Chế độ Sticker. Quà đang là quà riêng của Dancer sẽ được bỏ khỏi Dancer đó.',
        ),
      );
      // What the picker returns is itself the change to save, or nothing if there is none to make.
      if (change) await save(change, tr(SPECIAL_SAVED));
    },

    removeSpecial: (giftId: string) => save(removeSpecialGift(giftId), tr(SPECIAL_SAVED)),
  };
}
