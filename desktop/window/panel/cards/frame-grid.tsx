/*
 * Shows the frames of the usable packs as tiles, with the selected card's avatar behind each, and
 * hands a click to `CardEdits.chooseFrame`. The avatar travels as CSS variables on the grid, while
 * the tiles are kept in nested memos, so that a change reaches as few of them as possible. The
 * search hides tiles and doesn't remove them. Choosing a frame changes the draft, and the redraw
 * brings the new choice back through `edits.selected`.
 */
import type { ComponentChildren } from 'preact';
import { useEffect, useMemo, useState } from 'preact/hooks';
import { UPLOAD_PACK } from '../../../../common/live/packs/names.ts';
import type { FrameSummary, SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Input } from '../../kit/control-views.tsx';
import { Badge, Empty, ownColor } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { FrameDropZone, FrameRemoveButton } from '../packs/frame-import.tsx';
import { findFrame, packName, skinPacks, usablePacks } from '../packs/packs.ts';
import type { CardEdits } from './card-edits.ts';
import { type TileAvatar, tileAvatar } from './tile-avatar.ts';

/** The side of a tile's picture, in CSS pixels. */
const TILE = 112;

interface GridProps {
  ctx: LivePageContext;
  edits: CardEdits;
}

/** A pack's frames as the search leaves them. */
interface Group {
  /**
   * `tiles` holds all frames of the pack, also those the search doesn't find. `value` is what a
   * card stores as its `frame`: pack id, slash, frame id.
   */
  pack: SkinPackSummary;
  tiles: { frame: FrameSummary; value: string; number: number; isFound: boolean }[];
}

/** Every frame of this PC as the selected card would wear it. */
export function FrameGrid({
  ctx,
  edits,
  query,
  onSearch,
}: GridProps & { query: string; onSearch(query: string): void }) {
  const snapshot = ctx.snap();
  const { skins, overlayUrl } = snapshot;
  const { selected } = edits;
  // Undefined when there is no card, null when the card uses the blank template. Only null marks
  // the blank tile as chosen.
  const chosen = selected?.frame;
  const avatar = useAvatarStyle(tileAvatar(selected, ctx.dancers(), snapshot));
  // Only `skins` and the query renew the groups, though the whole snapshot is passed on. If
  // `usablePacks` came to depend on another part of it, that part would have to be added here.
  const groups = useMemo(() => search(usablePacks(snapshot, 'frame'), query), [skins, query]);
  // Hundreds of tiles: neither a gift nor a key in a card's field has to pass them.
  const tiles = useMemo(
    () => groups.map((group) => <PackGroup key={group.pack.id} {...{ ctx, edits, group, chosen }} />),
    [groups, chosen, overlayUrl],
  );
  // Hidden tiles are included, which gives the header its total: with 12 of 300 found it reads
  // 12/300.
  const all = groups.flatMap((group) => group.tiles);
  const broken = skinPacks(snapshot, 'frame').filter(({ error }) => error);
  return (
    <section class="st-card frame-column">
      <header>
        <h3>{tr('Chọn khung')}</h3>
        <Input
          type="search"
          field="frame-search"
          placeholder={tr('Tìm theo mã khung, nhãn hoặc tên bộ')}
          aria-label={tr('Tìm theo mã khung, nhãn hoặc tên bộ')}
          value={query}
          onInput={onSearch}
        />
        <output class="hint">
          {all.length > 0 && tr('{0}/{1} khung', [all.filter(({ isFound }) => isFound).length, all.length])}
        </output>
      </header>
      <div class="frame-scroll">
        <FrameDropZone ctx={ctx} />
        {chosen && !findFrame(snapshot, chosen) && (
          <p class="caution missing">
            {tr('Khung đang chọn ({0}) không còn trên PC; widget đang hiện mẫu trống.', [chosen])}
          </p>
        )}
        <div class="frame-grid" role="listbox" aria-label={tr('Chọn khung')} style={avatar}>
          <section>
            <h4>{tr('Không dùng ảnh')}</h4>
            <div class="frame-cell">
              <Tile title={tr('Mẫu trống')} isChosen={chosen === null} onClick={() => edits.chooseFrame(null)}>
                <span class="tile-art blank">
                  <Disc left={0} top={0} size={TILE} />
                </span>
                {tr('Mẫu trống')}
              </Tile>
            </div>
          </section>
          {tiles}
        </div>
        {groups.length === 0 && (
          <Empty icon="🖼">
            {tr(
              'Chưa có khung nào trên PC này. Kéo thả ảnh khung vào đây, hoặc bấm Quản lý bộ hình… để nhập một thư mục bộ hình loại khung.',
            )}
          </Empty>
        )}
        {broken.length > 0 && (
          <p class="caution">{tr('Bộ lỗi, không dùng được: {0}', [broken.map(packName).join(', ')])}</p>
        )}
        <p class="hint">
          {tr(
            'Ảnh Dancer lấy từ Bảng Dancer. Khung Drumel và ảnh avatar hiện ở cả liên kết OBS lẫn liên kết LIVE Studio. Khung là ảnh tham khảo (MẪU THỬ) chỉ hiện ở liên kết OBS trên PC này; liên kết LIVE Studio của thẻ đó hiện mẫu trống.',
          )}
        </p>
      </div>
    </section>
  );
}

/** The tiles inherit their avatar from the grid: for another one, none of them is drawn again. */
function useAvatarStyle({ picture, color, letter }: TileAvatar): Record<string, string> {
  // Keeps the address that failed and not a mere flag, so another picture gets its own try without
  // a reset.
  const [failed, setFailed] = useState<string | null>(null);
  useEffect(() => {
    // A background doesn't tell when it fails.
    if (picture) Object.assign(new Image(), { onerror: () => setFailed(picture), src: picture });
  }, [picture]);
  const shown = picture === failed ? null : picture;
  // Letter and picture exclude each other: a shown picture empties the letter, and a missing or
  // failed one brings it back. `JSON.stringify` quotes both, so that quotes or brackets in them
  // can't end the CSS value early.
  return useMemo(
    () => ({
      ...ownColor(color),
      '--letter': shown ? '""' : JSON.stringify(letter),
      '--picture': shown ? `url(${JSON.stringify(shown)})` : 'none',
    }),
    [shown, color, letter],
  );
}

/** Frames are numbered on across the packs, and keep their numbers in a search. */
function search(packs: readonly SkinPackSummary[], query: string): Group[] {
  // An empty or blank query becomes '', which every text includes, so all frames are found.
  const wanted = query.trim().toLowerCase();
  // Counted before any filtering: packs of 3 and 2 frames get 1 to 3 and 4 to 5, whatever the
  // query.
  let number = 0;
  return packs.map((pack) => ({
    pack,
    tiles: (pack.frames ?? []).map((frame) => ({
      frame,
      value: `${pack.id}/${frame.id}`,
      number: ++number,
      isFound: [frame.id, ...frame.tags, packName(pack), pack.id].join(' ').toLowerCase().includes(wanted),
    })),
  }));
}

/**
 * The chosen tile alone is made anew at a render; the others come from `unmarked` as the same
 * elements, which Preact skips. Moving the choice within a pack thus draws two tiles: the one that
 * loses the mark and the one that gets it. Both versions have the same key, so a tile keeps its
 * state.
 */
function PackGroup({ group, chosen, ...props }: GridProps & { group: Group; chosen?: string | null }) {
  const { pack, tiles } = group;
  const cell = ({ isFound, ...tile }: Group['tiles'][number], isChosen: boolean) => (
    <div key={tile.value} class="frame-cell" hidden={!isFound} data-frame={tile.value}>
      <FrameTile {...props} {...tile} isChosen={isChosen} isRemovable={pack.id === UPLOAD_PACK} />
    </div>
  );
  // The base address is a dependency because each tile builds its picture's address from it
  // through `ctx`.
  const unmarked = useMemo(() => tiles.map((tile) => cell(tile, false)), [tiles, props.ctx.overlayUrl()]);
  return (
    <section hidden={!tiles.some(({ isFound }) => isFound)} data-pack={pack.id}>
      <h4>
        <span class="cut">{packName(pack)}</span>
        <Badge>v{pack.version ?? 1}</Badge>
        {pack.reference > 0 && <Badge tone="warn">{tr('MẪU THỬ')}</Badge>}
      </h4>
      {tiles.map((tile, index) => (tile.value === chosen ? cell(tile, true) : unmarked[index]))}
    </section>
  );
}

function FrameTile({
  ctx,
  edits,
  frame,
  value,
  number,
  isChosen,
  isRemovable,
}: GridProps & Omit<Group['tiles'][number], 'isFound'> & { isChosen: boolean; isRemovable: boolean }) {
  // Null without an overlay address; the tile then has neither picture nor question mark, just the
  // avatar disc and its number.
  const url = ctx.overlayUrl(frame.url);
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  return useMemo(() => {
    const [width, height] = frame.size;
    // Centre and diameter of the avatar's hole, in the frame's own pixels.
    const [x, y, d] = frame.avatar;
    // Fits the frame into the square tile and centres it, then moves from the hole's centre to its
    // top left corner. A frame of 1000 × 500 with the hole [300, 250, 200] has scale 0.112: left
    // is 0 + 200 × 0.112 = 22.4, top is 28 + 150 × 0.112 = 44.8, and the disc measures 22.4.
    const scale = Math.min(TILE / width, TILE / height);
    const left = (TILE - width * scale) / 2 + (x - d / 2) * scale;
    const top = (TILE - height * scale) / 2 + (y - d / 2) * scale;
    return (
      <>
        <Tile title={frame.id} isChosen={isChosen} onClick={() => edits.chooseFrame(value)}>
          <span class="tile-art">
            <Disc left={left} top={top} size={d * scale} />
            {url && url === failedUrl && <span class="lost">?</span>}
            {url && url !== failedUrl && (
              <img
                alt=""
                loading="lazy"
                decoding="async"
                draggable={false}
                style={{ width: `${width * scale}px`, height: `${height * scale}px` }}
                src={url}
                onError={() => setFailedUrl(url)}
              />
            )}
          </span>
          {number}
        </Tile>
        {isRemovable && <FrameRemoveButton ctx={ctx} frameId={frame.id} />}
      </>
    );
  }, [frame, number, isChosen, url, failedUrl]);
}

function Tile({
  isChosen,
  ...button
}: {
  title: string;
  isChosen: boolean;
  onClick(): void;
  children: ComponentChildren;
}) {
  // An option of the grid's listbox, hence `aria-selected`. The explicit type keeps the button
  // from submitting a form.
  return <button type="button" role="option" aria-selected={isChosen} {...button} />;
}

/**
 * Placed by its top left corner, in the tile's CSS pixels. It takes no avatar as a prop, since
 * that is inherited from the grid's style.
 */
function Disc({ left, top, size }: { left: number; top: number; size: number }) {
  return <span class="tile-avatar" style={{ left: `${left}px`, top: `${top}px`, '--size': `${size}px` }} />;
}
