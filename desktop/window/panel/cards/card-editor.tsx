/*
 * Builds the page on which a room's profile cards are edited beside the grid of frames.
 * `createCardEditor` keeps the edits and the view in its closure, and each render hands them to
 * `CardEditor` as props. The cards and the grid share one `CardEdits`, so a frame picked on the
 * right goes to the card selected on the left. Frame files dropped anywhere on the editor are
 * imported.
 */
import { useLayoutEffect, useState } from 'preact/hooks';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { Empty } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { useFileDrop } from '../packs/file-drop.ts';
import { importDroppedFrames } from '../packs/frame-import.tsx';
import { openSkinManager } from '../packs/pack-manager.tsx';
import { CardBlock } from './card-block.tsx';
import { CardEdits } from './card-edits.ts';
import { SharedLinks } from './card-links.tsx';
import { FrameGrid } from './frame-grid.tsx';

/** What the MC finds again after a look at another tab. */
interface View {
  query: string;
  areLinksOpen: boolean;
}

interface EditorProps extends View {
  ctx: LivePageContext;
  edits: CardEdits;
  setView(changes: Partial<View>): void;
}

/** The room's profile cards beside the frames they can wear. In a `PageFrame` it takes the height that is left. */
export function createCardEditor(ctx: LivePageContext): LivePage {
  // Made once per page, not per render, so the selection and the edits outlast a redraw.
  const edits = new CardEdits(ctx);
  let view: View = { query: '', areLinksOpen: false };
  // `view` is a plain variable that Preact does not watch, so the redraw has to be asked for.
  // Being outside the component, it also survives unmounting.
  const setView = (changes: Partial<View>) => {
    view = { ...view, ...changes };
    ctx.redraw();
  };
  return { render: () => <CardEditor ctx={ctx} edits={edits} {...view} setView={setView} /> };
}

function CardEditor({ ctx, edits, query, areLinksOpen, setView }: EditorProps) {
  const root = useFileDrop<HTMLDivElement>((drop) => ctx.act(() => importDroppedFrames(ctx, drop)));
  // Remembers the latest added card just to move the focus to it.
  const [addedId, setAddedId] = useState<string>();
  // Runs once the new card's text box is in the DOM. It depends on `addedId` alone, so later
  // redraws don't pull the focus back; at first the id is undefined and the selector finds
  // nothing.
  useLayoutEffect(() => {
    root.current?.querySelector<HTMLElement>(`[data-card="${addedId}"] textarea`)?.focus();
  }, [addedId]);
  // The list is keyed by card id, so when a card is removed the others keep their elements and
  // their previews don't load again.
  const { cards } = edits;
  return (
    <div class="card-editor" ref={root}>
      <header class="line">
        <h3>{tr('Khung hồ sơ')}</h3>
        <p class="hint grows">{tr('Tối đa 24 thẻ · liên kết riêng nằm trong từng thẻ')}</p>
        <Button class="primary" action="add-card" disabled={edits.isFull} onClick={() => setAddedId(edits.add())}>
          {tr('+ Thêm thẻ')}
        </Button>
        <Button
          action="shared-links"
          title={tr('Một liên kết hiện mọi thẻ cùng lúc, và ghi chú về liên kết')}
          aria-expanded={areLinksOpen}
          onClick={() => setView({ areLinksOpen: !areLinksOpen })}
        >
          {areLinksOpen ? tr('Liên kết chung ▴') : tr('Liên kết chung ▾')}
        </Button>
        <Button action="pack-manager" onClick={() => openSkinManager(ctx)}>
          {tr('Quản lý bộ hình…')}
        </Button>
      </header>
      {areLinksOpen && <SharedLinks ctx={ctx} />}
      <div class="card-columns">
        <div class="card-column">
          {cards.length === 0 ? (
            <Empty icon="🖼">{tr('Chưa có thẻ nào. Bấm + Thêm thẻ để tạo khung hồ sơ cho Dancer.')}</Empty>
          ) : (
            <ol>
              {cards.map((card, index) => (
                <CardBlock key={card.id} ctx={ctx} edits={edits} card={card} place={index + 1} />
              ))}
            </ol>
          )}
          <p class="hint">
            {tr(
              'Bấm vào một thẻ để chọn khung cho thẻ đó ở bên phải. Nền thật của widget trong suốt; xem trước hiện nền tối để dễ xem.',
            )}
          </p>
        </div>
        <FrameGrid ctx={ctx} edits={edits} query={query} onSearch={(text) => setView({ query: text })} />
      </div>
    </div>
  );
}
