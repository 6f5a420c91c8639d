/*
 * Runs a dialog in which gifts are found by name, price or code, and draws chosen gifts as chips
 * for other views. `openGiftPicker` passes the dialog's `close` to `GiftPicker`, whose gifts come
 * from `useGiftList`. Query and price narrow them to tiles; tiles, chips and typed codes all
 * change the choice through `take`, and `choose` hands the ids to `close`. The price band is
 * stored for the next opening, while the choice lives in the dialog until it is answered.
 */
import { useEffect, useMemo, useState } from 'preact/hooks';
import type { GiftInfo, GiftListState } from '../../../../common/live/live.ts';
import { foldName } from '../../../../common/live/packs/names.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { Button, Input, Segmented } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { isGiftName } from '../../kit/elements.ts';
import { dateTime, num } from '../../kit/format.ts';
import { Badge, Empty, GiftIcon, Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { storedChoice } from '../stored-choices.ts';
import { useBatches } from './batches.ts';

export interface GiftPickerOptions {
  title?: string;
  /**
   * Ids chosen at the start, in their order; repeated ones are dropped.
   */
  selected?: readonly string[];
  /**
   * Without it a new choice takes the place of the old one.
   */
  multiple?: boolean;
  /** How many may be chosen, and what the MC is told when she wants more. */
  limit?: { most: number; refusal: string };
  /** Gift id → who has it already. */
  owners?: ReadonlyMap<string, string>;
  hint?: string;
  /** TikTok's list has come. */
  onList?(gifts: readonly GiftInfo[]): void;
}

/**
 * Both bounds belong to their band. The first entry must stay the one without limits, because the
 * filter falls back to it when no key matches.
 */
const PRICES = [
  { key: 'all', label: 'Tất cả', from: 0, to: Number.POSITIVE_INFINITY },
  { key: '1', label: '1 xu', from: 0, to: 1 },
  { key: '2-99', label: '2–99 xu', from: 2, to: 99 },
  { key: '100-999', label: '100–999 xu', from: 100, to: 999 },
  { key: '1000', label: '1.000+ xu', from: 1000, to: Number.POSITIVE_INFINITY },
] as const;
const priceChoice = storedChoice(
  'gift-picker-price',
  PRICES.map(({ key }) => key),
  'all',
);

/**
 * Must be more tiles than the grid shows without scrolling: further ones are added by a scroll
 * alone, so with too few the rest could not be reached.
 */
const TILES_AT_ONCE = 96;

/**
 * The key holds both names, folded once when the list is built, so that typing doesn't fold every
 * gift again.
 */
type Listed = GiftInfo & { searchKey: string };

/** Lets the MC choose gifts by their pictures. Answers their ids in the order of choosing; saves nothing. */
export function openGiftPicker(ctx: LivePageContext, options: GiftPickerOptions = {}): Promise<string[] | null> {
  return ctx.dialog<string[]>((close) => <GiftPicker ctx={ctx} close={close} {...options} />);
}

function GiftPicker({
  ctx,
  close,
  title = tr('Chọn quà'),
  selected = [],
  multiple = false,
  limit,
  owners,
  hint,
  onList,
}: GiftPickerOptions & { ctx: LivePageContext; close(ids?: string[]): void }) {
  const { list, gifts, isLoading, load } = useGiftList(ctx, onList);
  // The ids serve as keys of the chips and are counted against the limit, so none may stand here
  // twice.
  const [chosen, setChosen] = useState([...new Set(selected)]);
  const [query, setQuery] = useState('');
  /** The code in the search field, until she chooses or drops a gift. */
  const [searched, setSearched] = useState<string | null>(null);
  const [price, setPrice] = useState(priceChoice.get);
  const [code, setCode] = useState('');

  const found = useMemo(() => {
    // Folded like `searchKey`, or the two would not match. A code must be whole: "#5655" finds
    // gift 5655 by its id, "565" does not.
    const text = foldName(query).replace(/^#/, '');
    const { from, to } = PRICES.find(({ key }) => key === price) ?? PRICES[0];
    // A gift without a known price counts as 0, so it appears under 'all' and '1' but in no higher
    // band.
    return gifts.filter(
      ({ giftId, searchKey, diamonds }) =>
        (searchKey.includes(text) || giftId === text) && (diamonds ?? 0) >= from && (diamonds ?? 0) <= to,
    );
  }, [gifts, query, price]);

  // A gift that is chosen already keeps its place and adds nothing to the length.
  const join = (ids: readonly string[], id: string) => (multiple ? [...new Set([...ids, id])] : [id]);
  // A code that finds no other gift by its name is a choice already: who has typed it presses "Chọn" next.
  const meant = found.every(({ giftId }) => giftId === searched) ? searched : null;
  // What the dialog shows as chosen, with a code that is still just typed. With 5655 in `chosen`
  // and 7001 in the search field, and no other gift found, there are two chips and the button
  // counts 2, though `chosen` has one until `add` runs. A code that finds nothing at all counts
  // too, since `every` is true for an empty list.
  const wanted = meant ? join(chosen, meant) : chosen;
  // The searched code must be cleared along with the change: it is still in the field, and a chip
  // just dropped would otherwise come straight back through `meant`.
  const take = (ids: string[]) => {
    setChosen(ids);
    setSearched(null);
  };
  // Starts from `wanted`, so that a chip which stands there for its typed code can be dropped as
  // well.
  const drop = (id: string) => take(wanted.filter((other) => other !== id));
  /** Answers the choice with this gift in it; undefined when it is one too many. */
  const add = (id: string) => {
    // The limit is checked on the joined list, so a gift that is in it already passes even when
    // the list is full: with 12 of 12 chosen, adding one of them again leaves 12.
    const ids = join(wanted, id);
    if (limit && ids.length > limit.most) {
      ctx.toast(limit.refusal, true);
      return undefined;
    }
    // The ids are also returned, because `chosen` keeps its old value until the next draw and
    // `choose` closes the dialog at once.
    take(ids);
    return ids;
  };
  /** Answers the choice with the typed code in it; undefined when that is none, or one too many. */
  const addCode = () => {
    // Text that is no code, or a gift beyond the limit, stays in the field so that it can be
    // corrected.
    const id = codeIn(code);
    if (!id) {
      ctx.toast('Mã quà là một số, ví dụ 5655.', true);
      return undefined;
    }
    const ids = add(id);
    if (ids) setCode('');
    return ids;
  };
  const choose = () => {
    // A code in the footer's field goes first, then the searched one, then the plain choice. Both
    // codes pass through `add`, so the limit holds here too; when one is refused, `ids` is
    // undefined and the dialog stays open. An empty choice of several gifts still closes, with an
    // empty list, which is not the null of a cancelled dialog.
    const ids = code.trim() ? addCode() : meant ? add(meant) : chosen;
    if (ids) close(ids);
  };
  const tiles = useBatches(found, TILES_AT_ONCE);
  // Shown of known gifts and the time of the list; nothing until a first answer has come.
  const status = list && [found.length, gifts.length, list.fetchedAt ? dateTime(list.fetchedAt) : '—'];

  const footer = (
    <>
      <div class="first gift-code">
        <Input
          field="gift-code"
          placeholder={tr('Mã quà khác')}
          value={code}
          onInput={setCode}
          onKeyDown={({ key }) => key === 'Enter' && addCode()}
        />
        <Button action="gift-add-code" onClick={addCode}>
          {tr('Thêm mã')}
        </Button>
      </div>
      <Button onClick={() => close()}>{tr('Hủy')}</Button>
      <Button
        class="primary"
        action="gift-choose"
        disabled={!multiple && wanted.length === 0 && !code.trim()}
        onClick={choose}
      >
        {multiple ? tr('Chọn ({0})', [wanted.length]) : tr('Chọn')}
      </Button>
    </>
  );
  return (
    <Dialog title={title} class="wide gift-picker" footer={footer}>
      <div class="line">
        <Input
          type="search"
          field="gift-search"
          autofocus
          placeholder={tr('Tìm tên quà hoặc mã, ví dụ hoa hồng, Rose hoặc 5655')}
          value={query}
          onInput={(text) => {
            setQuery(text);
            // Null for a name, which ends the marking of an earlier code.
            setSearched(codeIn(text));
            // Another query is another list, so it begins with its first batch again.
            tiles.startOver();
          }}
          onKeyDown={({ key }) => {
            // Enter takes a code at once; after a name it does nothing.
            const id = key === 'Enter' && codeIn(query);
            if (id) add(id);
          }}
        />
        <Segmented
          field="gift-price"
          options={PRICES.map(({ key, label }) => [key, tr(label)])}
          value={price}
          onChange={(key) => {
            // Stored for the next opening; the state below is what redraws this one.
            priceChoice.set(key);
            setPrice(key);
          }}
        />
      </div>
      <div class="line">
        <span class="hint grows" role="status">
          {isLoading ? tr('Đang tải danh sách quà từ TikTok…') : status && tr('{0}/{1} quà · cập nhật {2}', status)}
        </span>
        <Button action="gift-reload" disabled={isLoading} onClick={() => load(true)}>
          ↻ {tr('Tải lại từ TikTok')}
        </Button>
      </div>
      {hint && <p class="hint">{hint}</p>}
      {multiple && (
        <div class="gift-chips">
          {wanted.map((id) => {
            // A code typed by hand may be missing from the list. If `giftInfo` doesn't know it
            // either, the chip shows the code itself.
            const gift = gifts.find(({ giftId }) => giftId === id) ?? ctx.giftInfo(id);
            return (
              <span key={id} class="gift-chip" data-gift={id}>
                <GiftIcon src={[ctx.iconUrl(id), gift?.imageUrl]} name={gift?.name} />
                {gift?.name ?? `#${id}`}
                <RemoveGift onClick={() => drop(id)} />
              </span>
            );
          })}
          {wanted.length === 0 && <span class="hint">{tr('Chưa chọn quà nào.')}</span>}
        </div>
      )}
      <div
        key={`${price} ${query}`}
        class="gift-grid"
        role="listbox"
        aria-label={title}
        aria-multiselectable={multiple}
        onScroll={tiles.onScroll}
      >
        {tiles.shown.map(({ giftId, name, nameEn, diamonds, imageUrl }) => (
          <button
            key={giftId}
            type="button"
            role="option"
            data-gift={giftId}
            aria-selected={wanted.includes(giftId)}
            title={[name, nameEn, `#${giftId}`].filter(Boolean).join(' · ')}
            // One that is marked for its code alone is confirmed by a press, not dropped.
            onClick={() => (multiple && chosen.includes(giftId) ? drop(giftId) : add(giftId))}
            onDblClick={() => multiple || close([giftId])}
          >
            <GiftIcon src={imageUrl} name={name} />
            <span class="cut">{name ?? `#${giftId}`}</span>
            <small>💎 {num(diamonds)}</small>
            {owners?.has(giftId) && <Badge tone="warn">{tr('Của {0}', [owners.get(giftId)])}</Badge>}
          </button>
        ))}
        {list && found.length === 0 && <Empty icon={<Icon name="gift" />}>{nothingFound(list, gifts.length)}</Empty>}
      </div>
    </Dialog>
  );
}

/** The gift's code that a text is; null for any other text. */
function codeIn(text: string): string | null {
  // " #5655 " gives "5655", while "rose 5" gives null. The code stays a string, as 20 digits are
  // more than a number holds exactly.
  const id = text.trim().replace(/^#+/, '');
  return /^\d{1,20}$/.test(id) ? id : null;
}

/**
 * Known gifts mean that the filters hide them all, so that case goes before a failed load.
 */
function nothingFound({ error }: GiftListState, known: number): string {
  if (known > 0) return tr('Không có quà khớp bộ lọc.');
  if (!error) return tr('Chưa có danh sách quà.');
  return tr('Không tải được danh sách quà: {0}. Kiểm tra mạng rồi bấm Tải lại, hoặc nhập mã quà ở dưới.', [
    // The text around it brings the full stop.
    errorText(error).replace(/[.。]$/, ''),
  ]);
}

/** TikTok's gifts, then those that this PC has seen in lives. These can be chosen while TikTok doesn't answer. */
function useGiftList(ctx: LivePageContext, onList: GiftPickerOptions['onList']) {
  // Read once, so gifts received while the dialog is open don't shift its tiles. Those without a
  // name or a picture are left out.
  const [seen] = useState(() => ctx.snap().catalog.filter(({ name, imageUrl }) => name && imageUrl));
  // Null until a first answer; a later load without an answer leaves the old list in place.
  const [list, setList] = useState<(GiftListState & { gifts: GiftInfo[] }) | null>(null);
  const [isLoading, setLoading] = useState(true);
  const gifts = useMemo((): Listed[] => {
    const listed = list?.gifts ?? [];
    // A gift in both lists is taken from TikTok's, and the seen one is skipped, so each seen id is
    // not offered a second time.
    const ids = new Set(listed.map(({ giftId }) => giftId));
    return [...listed, ...seen.filter(({ giftId }) => !ids.has(giftId))].map((gift) => ({
      ...gift,
      searchKey: foldName(`${gift.name ?? ''} ${gift.nameEn ?? ''}`),
    }));
  }, [list, seen]);
  const load = async (refresh: boolean) => {
    setLoading(true);
    const answer = await ctx.act(() => ctx.live.gifts(ctx.getRoomId(), { refresh }));
    // Comes before the check of the answer, so that the reload button can be pressed again when
    // there was none.
    setLoading(false);
    if (!answer) return;
    setList(answer);
    onList?.(answer.gifts);
    // An answer can carry an error and gifts together. The toast is for when there is still
    // something to choose from; with nothing at all, the grid itself tells the error through
    // `nothingFound`.
    if (answer.error && answer.gifts.length + seen.length > 0) {
      ctx.toast(tr('Đang dùng danh sách đã lưu: {0}', [errorText(answer.error)]), true);
    }
  };
  // `void` keeps the promise from being returned, as an effect may return nothing but its cleanup.
  useEffect(() => void load(false), []);
  return { list, gifts, isLoading, load };
}

/** Chosen gifts with their pictures. */
export function GiftChips({
  ctx,
  ids,
  onRemove,
  onPick,
  pickLabel = tr('+ Chọn quà'),
  empty = tr('Chưa chọn quà'),
}: {
  ctx: LivePageContext;
  ids: readonly string[];
  /**
   * The chips have a ✕ only when this is given, and the pick button likewise depends on `onPick`.
   */
  onRemove?(id: string): unknown;
  onPick?(): unknown;
  pickLabel?: string;
  empty?: string;
}) {
  return (
    <div class="gift-chips">
      {ids.map((id) => {
        const gift = ctx.giftInfo(id);
        // Marked as faulty only when there is a record that is neither official nor has a picture;
        // a null answer is not marked.
        const isUnknown = gift !== null && !gift.official && !gift.imageUrl;
        return (
          <span key={id} class={isUnknown ? 'gift-chip faulty' : 'gift-chip'} title={`#${id}`} data-gift={id}>
            <GiftIcon src={ctx.iconUrl(id)} name={gift?.name} />
            {isGiftName(gift?.name)
              ? `${gift.name} · ${num(gift.diamonds)}💎`
              : tr('Mã #{0} (không có trong danh sách quà TikTok)', [id])}
            {onRemove && <RemoveGift onClick={() => onRemove(id)} />}
          </span>
        );
      })}
      {ids.length === 0 && <Badge tone="warn">{empty}</Badge>}
      {onPick && (
        <Button class="primary" action="gift-pick" onClick={onPick}>
          {pickLabel}
        </Button>
      )}
    </div>
  );
}

/**
 * The ✕ says nothing to a screen reader, so the label is given in words.
 */
function RemoveGift({ onClick }: { onClick(): unknown }) {
  return (
    <Button class="quiet" action="gift-remove" title={tr('Bỏ quà này')} aria-label={tr('Bỏ quà này')} onClick={onClick}>
      ✕
    </Button>
  );
}
