/*
 * Draws the row of one Dancer, with fields for her gifts, idol, widget picture and sticker label.
 * Values come from the context's snapshot on each render, and choices go out through the edits, so
 * a select shows what is saved and returns to it when a save is refused. The only state kept here
 * is what a snapshot can't tell: the idols as they stood when a list got the focus, the idol
 * chosen last, and a picture address that failed to load.
 */
import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { type DancerPicture, type IdolLook, ownGifts } from '../../../../common/live/live-config.ts';
import { STICKER_TEXTS } from '../../../../common/live/sticker-board.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select } from '../../kit/control-views.tsx';
import { GiftIcon } from '../../kit/views.tsx';
import { DancerRow } from '../parts/dancer-row.tsx';
import { GiftChips } from '../parts/gift-picker.tsx';
import { giftName, sendTestGift } from '../parts/gifts.ts';
import type { AnchorEdits } from './anchor-edits.ts';
import { type Idol, idolEntry, inFormerOrder } from './idols.ts';

interface OfDancer {
  edits: AnchorEdits;
  dancer: Dancer;
}

/**
 * Completes the text of the option that follows the room's setting. The Record type makes a
 * setting without a text here a compile error.
 */
const ROOM_PICTURES: Readonly<Record<IdolLook['picture'], string>> = {
  always: 'ảnh TikTok',
  missing: 'ảnh Dancer trước',
  off: 'ảnh Dancer',
};

/** What stands for one Dancer in a live: her gifts, her idol, her picture and her label. */
export function AnchorRow({ edits, dancer, place, idols }: OfDancer & { place: number; idols: readonly Idol[] }) {
  const { ctx } = edits;
  const giftIds = ownGifts(ctx.snap().config, dancer.id);
  // The first gift stands for her on the big button and is the one that a test sends; it is
  // undefined while she has none.
  const [first] = giftIds;
  const firstName = first && ctx.giftInfo(first)?.name;
  const pick = () => edits.pickFor(dancer);
  // The button stays enabled without a gift, so that a click can tell what has to be chosen first.
  const test = () =>
    first
      ? sendTestGift(ctx, first, giftName(ctx, first))
      : ctx.toast(tr('Chọn quà riêng cho {0} trước.', [dancer.name]), true);
  return (
    <DancerRow dancer={dancer} place={place}>
      <Button
        class="first-gift"
        action="first-gift"
        title={tr('Chọn quà riêng bằng hình')}
        aria-label={tr('Chọn quà riêng cho {0}', [dancer.name])}
        onClick={pick}
      >
        {first ? <GiftIcon src={ctx.iconUrl(first)} name={firstName} /> : '+'}
      </Button>
      <Field group class="own-gifts" label={tr('Quà riêng')}>
        <GiftChips ctx={ctx} ids={giftIds} onRemove={(giftId) => edits.removeGift(dancer, giftId)} onPick={pick} />
      </Field>
      <IdolField edits={edits} dancer={dancer} idols={idols} />
      <PictureField edits={edits} dancer={dancer} />
      <Field class="sticker-label" label={tr('Nhãn sticker')}>
        <Input
          field="label"
          maxLength={STICKER_TEXTS.label}
          placeholder={tr('Nhãn sticker (mặc định tên Dancer)')}
          {...edits.label(dancer.id)}
        />
      </Field>
      <Button
        class="test-gift"
        action="test-gift"
        title={tr('Gửi một quà giả lập {0} để kiểm tra nhạc và điểm', [firstName || '—'])}
        onClick={test}
      >
        {tr('Quà thử')}
      </Button>
    </DancerRow>
  );
}

function IdolField({ edits, dancer, idols }: OfDancer & { idols: readonly Idol[] }) {
  const { ctx } = edits;
  // The idols in the order they had when the list got the focus, or null while it hasn't got it.
  const [atFocus, setAtFocus] = useState<readonly Idol[] | null>(null);
  // Keeps the option just chosen after the focus has gone, while the save may still be on its way.
  // Without the focus the list so holds two idols at most, hers and this one.
  const [chosenId, setChosenId] = useState('');
  const hers = idols.find(({ dancerId }) => dancerId === dancer.id);
  // Every gift changes the idols' counts and their order. So only the list that has the focus holds them all (two dozen
  // full ones take longer than a frame), and there they keep their places, or the MC would bind the wrong one.
  const listed = atFocus
    ? inFormerOrder(idols, atFocus)
    : idols.filter((idol) => idol === hers || idol.memberId === chosenId);
  // The empty choice matches no idol, so find gives undefined, which setIdol takes as a wish to
  // unbind.
  const choose = (memberId: string) => {
    setChosenId(memberId);
    return edits.setIdol(
      dancer,
      idols.find((idol) => idol.memberId === memberId),
    );
  };
  // The value is the saved idol and not chosenId, so a refused choice doesn't stay on show.
  return (
    <Field class="idol" label={tr('Idol trên live')}>
      <span class="pictured">
        <span class="face" aria-hidden="true">
          {hers && <Picture src={hers.picture && ctx.overlayUrl(hers.picture)}>?</Picture>}
        </span>
        <Select
          field="idol"
          disabled={idols.length === 0}
          options={[
            ['', idols.length > 0 ? tr('— Không gắn —') : tr('Chưa có idol nào nhận quà trong phiên')],
            ...listed.map((idol) => [idol.memberId, idolEntry(idol, dancer.id, ctx.dancerName)] as const),
          ]}
          value={hers?.memberId ?? ''}
          onFocus={() => setAtFocus(idols)}
          onBlur={() => setAtFocus(null)}
          onChange={choose}
        />
      </span>
    </Field>
  );
}

function PictureField({ edits, dancer }: OfDancer) {
  const { ctx } = edits;
  const { idolLook, widgetPictures } = ctx.snap().config;
  // Undefined when she has no choice of her own, which selects the empty option.
  const picture = widgetPictures[dancer.id];
  const choose = (choice: '' | DancerPicture['source'] | 'new') => {
    // Not waited for: the list shows her present picture while the file is chosen.
    if (choice === 'new') return void edits.uploadPicture(dancer);
    // The upload option only shows the picture that she already has: its ref isn't known to the
    // select, so choosing it saves nothing. The empty choice becomes null and gives the picture
    // back to the room, while 'tiktok' becomes { source: 'tiktok' }.
    return choice !== 'upload' && edits.setPicture(dancer, choice ? { source: choice } : null);
  };
  // The upload option exists only while an upload is saved. Any other saved choice replaces the
  // entry together with its ref, and the option goes with it.
  return (
    <Field class="widget-picture" label={tr('Ảnh trên widget')}>
      <span class="pictured">
        {picture?.source === 'upload' && <Picture src={ctx.overlayUrl(`avatar/u/${picture.ref}`)} />}
        <Select
          field="widget-picture"
          options={[
            ['', tr('Theo cài đặt phòng ({0})', [tr(ROOM_PICTURES[idolLook.picture])])],
            ['tiktok', tr('Ảnh TikTok của idol')],
            ['dancer', tr('Ảnh Dancer')],
            ...(picture?.source === 'upload' ? [['upload', tr('Ảnh đã tải lên')] as const] : []),
            ['new', tr('Tải ảnh lên…')],
          ]}
          value={picture?.source ?? ''}
          onChange={choose}
        />
      </span>
    </Field>
  );
}

/** Its children stand in for a picture that is missing or doesn't load. */
function Picture({ src, children }: { src: string | null; children?: ComponentChildren }) {
  // Holds the address that failed and not just a flag, so a new src is tried at once: after a
  // fails, b differs from it and gets its img.
  const [failed, setFailed] = useState<string | null>(null);
  return src && src !== failed ? <img alt="" src={src} onError={() => setFailed(src)} /> : children;
}
