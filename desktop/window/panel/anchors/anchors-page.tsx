/*
 * Puts together the page that binds gifts and idols to Dancers: a card with a row for each Dancer
 * and the room-wide look of idols, and a card for special gifts. One set of edits is made with the
 * page and passed down to both cards, and through it the parts reach the context. Rendering reads
 * the Dancers and the snapshot afresh and keeps nothing, so a new snapshot shows as soon as the
 * page is rendered again.
 */
import { DANCER_LIMITS } from '../../../../common/room/dancers.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Select, Toggle } from '../../kit/control-views.tsx';
import { Card, Empty } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import { PageFrame } from '../parts/page-frame.tsx';
import { type AnchorEdits, createAnchorEdits } from './anchor-edits.ts';
import { AnchorRow } from './anchor-row.tsx';
import { idolList } from './idols.ts';
import { SpecialCard } from './special-card.tsx';

/** Ties each Dancer to what tells a live that a gift is hers. Dancers themselves are edited on their board. */
export function createAnchorsPage(ctx: LivePageContext): LivePage {
  // Made once for the page and not in render, because it holds the drafts of labels; made anew on
  // each render, it would lose what is being typed.
  const edits = createAnchorEdits(ctx);
  return {
    render: () => (
      <PageFrame
        class="anchors"
        icon="👥"
        title={tr('Anchor & quà riêng')}
        hint={tr(
          'Quà riêng (quà độc quyền) cho biết quà của người xem tính cho Dancer nào. Thêm/sửa Dancer ở Bảng Dancer.',
        )}
      >
        <AnchorList edits={edits} />
        <SpecialCard edits={edits} />
      </PageFrame>
    ),
  };
}

function AnchorList({ edits }: { edits: AnchorEdits }) {
  const { ctx } = edits;
  const dancers = ctx.dancers();
  // Worked out once here and shared by all rows, as each of them needs the whole list to find its
  // own idol. While it is empty, binding by name has nothing to match and its button is disabled.
  const idols = idolList(ctx.snap());
  // Rows are keyed by the Dancer's id, so the focus list and the last choice kept in a row stay
  // with her when the order changes. Places are counted from 1, where the index starts at 0.
  return (
    <Card
      title={`${tr('Danh sách anchor')} ${dancers.length}/${DANCER_LIMITS.dancers}`}
      actions={
        <Button
          action="bind-by-name"
          disabled={idols.length === 0}
          title={tr(
            'Ghép Dancer với idol có tên giống tên Dancer (bỏ qua biểu tượng và kiểu chữ trang trí). Trường hợp không chắc thì để bạn chọn tay.',
          )}
          onClick={edits.bindIdolsByName}
        >
          {tr('Gắn idol theo tên')}
        </Button>
      }
    >
      {dancers.length === 0 ? (
        <Empty icon="👤">{tr('Phòng chưa có Dancer. Thêm Dancer ở Bảng Dancer trước.')}</Empty>
      ) : (
        <ol class="dancer-rows">
          {dancers.map((dancer, at) => (
            <AnchorRow key={dancer.id} edits={edits} dancer={dancer} place={at + 1} idols={idols} />
          ))}
        </ol>
      )}
      <p class="hint">
        {tr(
          'Bấm ô hình hoặc + Chọn quà để chọn từ danh sách quà chính thức của TikTok (tên, giá xu, hình). Gán một quà: người xem tặng quà riêng của Dancer nào thì mọi quà sau của họ tính cho Dancer đó.',
        )}
      </p>
      <p class="hint">
        {tr(
          'Idol trên live: trong live nhiều khách, TikTok cho biết idol nào nhận từng quà, kèm tên, @tài khoản và ảnh. Chọn idol cho từng Dancer, hoặc bấm Gắn idol theo tên: quà tặng idol đó tự tính cho Dancer, kể cả quà đang chờ gán (quà riêng trùng icon của Dancer nào vẫn tính cho Dancer đó), và phát nhạc 15s của Dancer đó. Quà tặng chủ phòng vẫn tính theo quà riêng.',
        )}
      </p>
      <h3>{tr('Ảnh và tên trên widget (Dancer đã gắn idol)')}</h3>
      <IdolLookRow edits={edits} />
    </Card>
  );
}

/**
 * These settings hold for the whole room; a Dancer for whom a picture was chosen in her own row
 * doesn't follow the picture set here.
 */
function IdolLookRow({ edits }: { edits: AnchorEdits }) {
  // Each select sends just its own field, and setIdolLook merges it into the saved look, so
  // changing the picture leaves the name as it was.
  const { idolLook, idolAuto } = edits.ctx.snap().config;
  return (
    <div class="line idol-look">
      <Field label={tr('Picture')}>
        <Select
          field="idol-picture"
          options={[
            ['missing', tr('Ảnh Dancer; chưa có thì ảnh TikTok của idol')],
            ['always', tr('Ảnh TikTok của idol')],
            ['off', tr('Chỉ ảnh Dancer')],
          ]}
          value={idolLook.picture}
          onChange={(picture) => edits.setIdolLook({ picture })}
        />
      </Field>
      <Field label={tr('Tên')}>
        <Select
          field="idol-name"
          options={[
            ['dancer', tr('Tên Dancer')],
            ['tiktok', tr('Tên TikTok của idol')],
          ]}
          value={idolLook.name}
          onChange={(name) => edits.setIdolLook({ name })}
        />
      </Field>
      <Toggle
        field="idol-auto"
        title={tr(
          'Khi một idol nhận quà lần đầu, nếu tên hoặc @tài khoản của idol có tên đúng một Dancer chưa gắn idol, app tự gắn idol đó cho Dancer. Trường hợp không chắc thì để MC chọn.',
        )}
        value={idolAuto}
        onChange={edits.setIdolAuto}
      >
        {tr('Tự gắn idol theo tên')}
      </Toggle>
    </div>
  );
}
