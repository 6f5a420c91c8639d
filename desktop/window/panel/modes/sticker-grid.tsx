/*
 * Draws the Sticker widget's cells as an editable grid and turns a drag, a menu choice or a gift
 * choice into a saved change. The cells come from the current snapshot, while the column count and
 * typed labels come from the form draft in the edits object that the components share. A drop and
 * a menu choice both end in place, which skips moves that change nothing and hands the rest to
 * saveLayout. Saving stops while the settings are held by a round, and that is checked again when
 * the queued change runs. Gift choices take their own path, through the picker to giveGifts.
 */
import { useEffect, useRef, useState } from 'preact/hooks';
import { ownGifts } from '../../../../common/live/live-config.ts';
import { type CellReference, isInGrid, STICKER_TEXTS } from '../../../../common/live/sticker-board.ts';
import type { Dancer } from '../../../../common/room/room.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Input } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { listenToDrops } from '../../kit/drops.ts';
import { isGiftName, joined } from '../../kit/elements.ts';
import { PersonName } from '../../kit/person-name.tsx';
import { Avatar, GiftIcon, ownColor } from '../../kit/views.tsx';
import { giftOwners, giveGifts } from '../../model/own-gifts.ts';
import type { LivePageContext } from '../context.ts';
import type { Snapshot } from '../live-feed.ts';
import { openGiftPicker } from '../parts/gift-picker.tsx';
import { giftName, specialGiftName } from '../parts/gifts.ts';
import { cellNumber, cellsOf, moveSticker, withSpareRow } from './cells.ts';
import type { StickerForm } from './forms.ts';
import type { ModeEdits } from './mode-edits.ts';
import { GlowingGift } from './special-gifts.tsx';

type Edits = ModeEdits<StickerForm>;

/** Its data is the index of the dragged cell. */
const CELL_DRAG = 'application/x-tolvrin-sticker-cell';

/** The cells of the Sticker widget, for the MC to arrange. */
export function StickerGrid({ edits }: { edits: Edits }) {
  const { ctx, settings } = edits;
  const { columns } = settings.value;
  const grid = useRef<HTMLOListElement>(null);
  // The list element exists only once the first render is done, so the drop listeners are attached
  // in an effect. It depends on edits alone, so redraws that pass the same edits object do not
  // attach them again.
  useEffect(() => {
    if (grid.current) takeDrops(edits, grid.current);
  }, [edits]);
  // Auto layout saves an empty list, so its button is disabled when the stored layout is already
  // empty. A filled cell is keyed by its sticker reference, so it keeps its element and drag state
  // when it moves; an empty cell has no reference and is keyed by its index.
  return (
    <>
      <div class="line">
        <h3 class="grows">{tr('Lưới sticker · kéo ô để đổi chỗ, ô trống để trống trên widget')}</h3>
        <Button
          action="auto-layout"
          title={tr('Bỏ cách xếp tay: Dancer theo thứ tự Bảng Dancer, Quà đặc biệt hiện ở lưới một hàng phía trên')}
          disabled={settings.held || ctx.snap().config.sticker.layout.length === 0}
          onClick={() => saveLayout(edits, () => [])}
        >
          {tr('Tự xếp lại')}
        </Button>
      </div>
      <ol ref={grid} class="sticker-grid" style={{ '--columns': String(columns) }}>
        {withSpareRow(cellsOf(ctx.snap()), columns).map((sticker, at) => (
          <Cell key={sticker || at} edits={edits} sticker={sticker} at={at} />
        ))}
      </ol>
    </>
  );
}

function Cell({ edits, sticker, at }: { edits: Edits; sticker: CellReference; at: number }) {
  const { ctx, settings } = edits;
  const [isDragged, setDragged] = useState(false);
  // A reference is a two-character kind prefix followed by the id: "d:42" gives the dancer id
  // "42", and "g:42" the gift id "42".
  const id = sticker.slice(2);
  const dancer = sticker.startsWith('d:') ? ctx.dancerById(id) : null;
  const gift = sticker.startsWith('g:') ? gridGifts(ctx).find(({ giftId }) => giftId === id) : undefined;
  // A reference alone does not fill a cell. When its dancer or grid gift cannot be found, the cell
  // is drawn as empty, offers the plus button and cannot be dragged.
  const isFilled = Boolean(dancer ?? gift);
  // Cancels the drag when a round holds the settings, when the drag began on something inside the
  // cell, or when there is no data transfer to write to.
  const startDrag = (event: DragEvent) => {
    // Text that is selected in the label can be dragged too.
    if (settings.held || event.target !== event.currentTarget || !event.dataTransfer) return event.preventDefault();
    // Drag data is text, so the index is written as a string and parsed again on drop. The private
    // type also lets the grid tell its own cells from other things dragged over it.
    event.dataTransfer.setData(CELL_DRAG, String(at));
    event.dataTransfer.effectAllowed = 'move';
    setDragged(true);
  };
  return (
    <li
      class={joined('sticker-cell', isFilled ? 'filled' : '', isDragged ? 'dragged' : '')}
      style={dancer ? ownColor(dancer.color) : undefined}
      data-cell={at}
      data-sticker={isFilled ? sticker : undefined}
      data-effect={gift?.effect}
      draggable={isFilled && !settings.held}
      onDragStart={startDrag}
      onDragEnd={() => setDragged(false)}
    >
      <span class="number">{cellNumber(at)}</span>
      <Button
        class="quiet move"
        action="cell-menu"
        title={isFilled ? tr('Đổi chỗ sticker này') : tr('Đặt sticker vào ô này')}
        disabled={settings.held}
        onClick={() => cellMenu(edits, at)}
      >
        {isFilled ? '⇄' : '+'}
      </Button>
      {dancer && <DancerSticker edits={edits} dancer={dancer} />}
      {gift && (
        <>
          <GlowingGift ctx={ctx} gift={gift} />
          <strong class="cut">{specialGiftName(ctx, gift)}</strong>
          <small class="cut">{tr('Quà đặc biệt')}</small>
        </>
      )}
    </li>
  );
}

function DancerSticker({ edits, dancer }: { edits: Edits; dancer: Dancer }) {
  const { ctx, settings } = edits;
  const { config } = ctx.snap();
  const { typedLabels } = settings.value;
  // Only the first of her own gifts is shown as the sticker; pickSticker replaces that same
  // position.
  const [giftId] = ownGifts(config, dancer.id);
  // There are three cases to tell apart: no gift at all, a gift id with no usable name in the gift
  // list, and a named gift. The first two get the "lacking" style, and the second shows the id so
  // that the MC can look it up.
  const name = giftId && ctx.giftInfo(giftId)?.name;
  const unnamed = giftId ? tr('Mã #{0} không có trong danh sách quà', [giftId]) : tr('Chưa có quà riêng');
  const caption = isGiftName(name) ? name : unnamed;
  // The label field shows the typed draft first, then the saved label, then nothing, in which case
  // the placeholder shows her name. A draft cleared to empty text still wins over the saved label,
  // because ?? passes over only null and undefined.
  return (
    <>
      <Button
        class="quiet gift"
        action="sticker-gift"
        title={
          giftId ? tr('{0} · bấm để đổi quà', [giftName(ctx, giftId)]) : tr('Chọn quà riêng cho {0}', [dancer.name])
        }
        onClick={() => pickSticker(edits, dancer)}
      >
        {giftId ? <GiftIcon src={ctx.iconUrl(giftId)} name={name} /> : '+'}
      </Button>
      <PersonName name={dancer.name} />
      <small class={isGiftName(name) ? 'cut' : 'cut lacking'} title={caption}>
        {caption}
      </small>
      <Input
        field="label"
        aria-label={`${tr('Nhãn sticker')} · ${dancer.name}`}
        maxLength={STICKER_TEXTS.label}
        placeholder={dancer.name}
        {...settings.typed(typedLabels[dancer.id] ?? config.sticker.labels[dancer.id] ?? '', (label) => ({
          typedLabels: { ...settings.value.typedLabels, [dancer.id]: label },
        }))}
      />
    </>
  );
}

/**
 * Cell and cellMenu both look gifts up here, so the menu offers exactly the gifts that a cell is
 * able to draw.
 */
function gridGifts(ctx: LivePageContext) {
  return ctx.snap().config.gameplayGifts.filter(isInGrid);
}

function takeDrops(edits: Edits, grid: HTMLElement): void {
  // While a drag hovers, the browser reveals the types of its data but not the content, so the
  // place is chosen by type alone and the index is read only on drop. Returning null refuses the
  // spot, as happens during a hold, for foreign data and between cells.
  listenToDrops(grid, {
    placeOf: ({ dataTransfer }, target) =>
      !edits.settings.held && dataTransfer?.types.includes(CELL_DRAG)
        ? target.closest<HTMLElement>('[data-cell]')
        : null,
    onDrop(cell, { dataTransfer }) {
      // A missing or unreadable payload parses to NaN, which finds no cell, and place then ignores
      // the undefined sticker. A payload of "3" dropped on the cell with data-cell "7" moves the
      // sticker at index 3 to index 7; dropped on its own cell, it changes nothing.
      const from = Number.parseInt(dataTransfer?.getData(CELL_DRAG) ?? '', 10);
      void place(edits, cellsOf(edits.ctx.snap())[from], Number(cell.dataset.cell));
    },
  });
}

/** The way to move a sticker without dragging it. */
async function cellMenu(edits: Edits, at: number): Promise<void> {
  const { ctx } = edits;
  const chosen = await ctx.dialog<CellReference>((close) => {
    const cells = cellsOf(ctx.snap());
    // Lists the whole roster and not just the dancers in the room, so the avatar falls back to the
    // roster entry and a missing name to the id. The const assertions keep the references typed as
    // template strings that fit CellReference.
    const entries = [
      ...ctx.snap().config.roster.map((entry) => ({
        sticker: `d:${entry.id}` as const,
        picture: <Avatar person={ctx.dancerById(entry.id) ?? entry} size="sm" />,
        name: entry.name || entry.id,
        kind: tr('Dancer'),
      })),
      ...gridGifts(ctx).map((gift) => ({
        sticker: `g:${gift.giftId}` as const,
        picture: <GiftIcon class="small" src={ctx.iconUrl(gift.giftId)} name={ctx.giftInfo(gift.giftId)?.name} />,
        name: specialGiftName(ctx, gift),
        kind: tr('Quà đặc biệt'),
      })),
    ];
    return (
      <Dialog title={tr('Chọn sticker cho ô {0}', [cellNumber(at)])} class="cell-menu">
        <p class="hint">{tr('Sticker đang ở ô khác sẽ đổi chỗ với sticker của ô này.')}</p>
        <div class="stickers">
          {entries.map(({ sticker, picture, name, kind }) => (
            <Button
              key={sticker}
              data-sticker={sticker}
              aria-pressed={cells[at] === sticker}
              onClick={() => close(sticker)}
            >
              {picture}
              <PersonName name={name} />
              <small class="hint">
                {kind} · {tr('ô {0}', [cellNumber(cells.indexOf(sticker))])}
              </small>
            </Button>
          ))}
        </div>
      </Dialog>
    );
  });
  // Closing the dialog without a choice leaves nothing to place.
  if (chosen) await place(edits, chosen, at);
}

async function place(edits: Edits, sticker: CellReference | undefined, at: number): Promise<void> {
  // Skips the save when there is no sticker or it already stands in that cell.
  if (!sticker || cellsOf(edits.ctx.snap())[at] === sticker) return;
  // The move names the sticker by reference and recomputes the cells from the snapshot given when
  // the change runs. Changes saved while this one waited are therefore kept and not overwritten by
  // an older arrangement.
  await saveLayout(edits, (snapshot) => moveSticker(cellsOf(snapshot), sticker, at));
}

/**
 * Takes a function and not a finished layout, because the layout must be worked out from the
 * snapshot current at saving time. An empty result drops the arrangement made by hand.
 */
async function saveLayout(edits: Edits, layoutOf: (snapshot: Snapshot) => CellReference[]): Promise<void> {
  const refusal = 'Đang chạy vòng: đổi chỗ sticker được khi vòng kết thúc.';
  // Answers at once from the known state; the check inside the change covers a round that starts
  // later.
  if (edits.settings.held) return edits.ctx.toast(refusal, true);
  await edits.change(
    edits.settings.forPreset((_config, snapshot) => {
      // A round may have begun while the move waited for its turn.
      if (snapshot.presets.locked.includes('sticker')) throw new Error(refusal);
      return { sticker: { layout: layoutOf(snapshot) } };
    }),
  );
}

/** Replaces the first of her own gifts; the others stay hers. */
async function pickSticker(edits: Edits, { id, name }: Dancer): Promise<void> {
  const { ctx } = edits;
  const { config } = ctx.snap();
  const chosen = await openGiftPicker(ctx, {
    title: tr('Quà sticker của {0}', [name]),
    selected: ownGifts(config, id).slice(0, 1),
    owners: giftOwners(config, id, ctx.dancerName),
  });
  if (!chosen) return;
  // With gifts A and B, choosing C stores C and then B. The list is read again from the config
  // passed in at saving time, not from the one the picker was opened with.
  await edits.change(
    (now) => giveGifts(now, id, [...chosen, ...ownGifts(now, id).slice(1)]),
    tr('Đã đổi quà sticker của {0}.', [name]),
  );
}
