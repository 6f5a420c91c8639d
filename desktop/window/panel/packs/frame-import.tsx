/*
 * Takes pictures from a drop or the file picker and imports them as frames of the upload pack.
 * Both routes yield the same list of given pictures, which openFrameImport hands to the shared
 * picture dialog. The dialog's prepare step has the frames planned, propose turns that plan into
 * counts, a preview and a send step, and send passes the planned items over the bridge. One
 * module-level flag keeps a second import from starting while the first is open. Removing an
 * uploaded frame is a separate path with its own confirmation.
 */
import { UPLOAD_LIMITS } from '../../../../common/live/packs/limits.ts';
import { stemOf, UPLOAD_PACK } from '../../../../common/live/packs/names.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { type FramePlan, type PlannedFrame, PREVIEW_MAX, planFrames } from './frame-plan.ts';
import { collectDropped, type GivenPictures, leftOutLines, pickedPictures } from './given-pictures.ts';
import { openPictureDialog, type Proposal } from './picture-dialog.tsx';
import { ThumbCanvas } from './thumb-canvas.tsx';

const IMPORT_UNDER_WAY = 'Đang nhập khung, chờ xong lần này rồi thả tiếp.';

/** A long list of skipped files would push the frames out of sight. */
const UNFOLDED_LINES = 6;

/**
 * Shared by drops and picks, so either kind of import shuts out the other.
 */
let isImportOpen = false;

/** Says where frames can be dropped, and lets the MC pick them. The screen around it takes the drops. */
export function FrameDropZone({ ctx }: { ctx: LivePageContext }) {
  return (
    <div class="frame-drop-zone">
      <span aria-hidden="true">⇪</span>
      <p class="hint">
        {tr('Kéo thả ảnh khung hoặc cả thư mục vào đây (PNG, APNG, GIF, WebP) · tấm chữ ghép theo tên')}
      </p>
      <Button action="pick-frames" onClick={() => ctx.act(() => pickFrames(ctx))}>
        {tr('Chọn ảnh khung…')}
      </Button>
    </div>
  );
}

/** Call it in the drop's handler. */
export async function importDroppedFrames(ctx: LivePageContext, drop: DataTransfer): Promise<void> {
  // Nothing may be awaited before this call: collectDropped reads the drop's items before its own
  // first await, while the browser still offers them.
  const given = await collectDropped(drop, UPLOAD_LIMITS.batch);
  // A drop of nothing but a note.txt ends here, before the dialog opens, as that file only raises
  // the ignored count.
  if (given.sources.length === 0)
    throw new Error('Không có ảnh khung nào (PNG, APNG, GIF, WebP) trong các tệp vừa thả.');
  await openFrameImport(ctx, given);
}

/** Only an uploaded frame can go alone: the others go with their pack. */
export function FrameRemoveButton({ ctx, frameId }: { ctx: LivePageContext; frameId: string }) {
  async function remove(): Promise<void> {
    const question = tr('Xóa khung {0}? Thẻ đang dùng khung này sẽ về mẫu trống.', [frameId]);
    if (!(await confirmDialog(tr('Xóa khung tải lên?'), question, tr('Xóa khung'), true))) return;
    await ctx.run(async () => {
      // The answer tells whether the pack still had the frame. It may have gone since this button
      // was drawn, so that case gets its own toast rather than a false success.
      if (await ctx.live.frames('remove', frameId)) ctx.toast(tr('Đã xóa khung {0}.', [frameId]));
      else ctx.toast(tr('Khung {0} không còn trong bộ Khung tải lên.', [frameId]), true);
    });
  }
  const name = tr('Xóa khung {0}', [frameId]);
  return (
    <Button class="quiet only-icon" action="remove-frame" title={name} aria-label={name} onClick={remove}>
      ✕
    </Button>
  );
}

async function pickFrames(ctx: LivePageContext): Promise<void> {
  const paths = await ctx.live.frames('pick');
  if (paths) await openFrameImport(ctx, pickedPictures(paths, UPLOAD_LIMITS.batch));
}

async function openFrameImport(ctx: LivePageContext, given: GivenPictures): Promise<void> {
  // There is no await between this check and the next line, so two calls can't both get through.
  if (isImportOpen) throw new Error(IMPORT_UNDER_WAY);
  isImportOpen = true;
  try {
    // The await has to stay inside the try: returning the bare promise would run the finally at
    // once and clear the flag while the dialog is still open.
    await openPictureDialog(ctx, {
      title: tr('Thêm khung tải lên'),
      files: given.sources.length,
      legend: tr(
        'Vòng xanh: lỗ avatar tìm thấy trên khung hình đầu. Vòng vàng nét đứt: khung không có lỗ kín, avatar đặt giữa khung. Tấm chữ ghép theo tên: <khung>_text_h / _text_v, <khung>-chu-ngang / -chu-doc hoặc chu-ngang-<khung> / chu-doc-<khung>.',
      ),
      footnote: tr(
        'Ảnh được chép vào hồ sơ Tolvrin trên PC này; khung đang dùng trên thẻ được gửi lên máy chủ widget cho LIVE Studio (ảnh tham khảo thì không).',
      ),
      action: tr('Nhập khung'),
      // The pack is looked up when the preparation runs, so the plan counts the frames in the
      // snapshot of that moment. Before the first upload there is no such pack and undefined goes
      // on to planFrames.
      async prepare(work) {
        const pack = ctx.snap().skins.find(({ id }) => id === UPLOAD_PACK);
        return propose(ctx, given, await planFrames(ctx.live, work, given.sources, pack));
      },
      onDrop: () => ctx.toast(IMPORT_UNDER_WAY, true),
    });
  } finally {
    isImportOpen = false;
  }
}

/**
 * Nothing is written until send is called. A plan without frames still gives a full proposal:
 * count is 0, and the view lists why each file was turned down.
 */
function propose(ctx: LivePageContext, given: GivenPictures, plan: FramePlan): Proposal {
  const count = plan.frames.length;
  return {
    count,
    needRights: plan.needRights,
    status:
      count > 0 ? tr('Sẵn sàng nhập {0} khung vào bộ Khung tải lên.', [count]) : tr('Không có khung nào nhập được.'),
    action: tr('Nhập {0} khung', [count]),
    view: <PlanView given={given} plan={plan} />,
    referenceNote:
      plan.reference > 0
        ? tr(
            'Ảnh tham khảo (chưa phải ảnh Drumel được duyệt) vẫn nhập để thử: chỉ hiện ở liên kết OBS trên PC này, kèm nhãn MẪU THỬ; LIVE Studio hiện mẫu trống.',
          )
        : null,
    async send(consent) {
      // Only paths, names and the avatar geometry are sent; thumbnails and inspection results stay
      // in the window. Spreading a null plate adds no key, so a frame without plates goes out
      // without plateH and plateV.
      const items = plan.frames.map(({ path, name, avatar, hole, plateH, plateV }) => ({
        path,
        name,
        avatar,
        hole,
        ...(plateH && { plateH: plateH.path }),
        ...(plateV && { plateV: plateV.path }),
      }));
      // The consent is spread first, so it can't overwrite the items.
      const { added, skipped } = await ctx.live.frames('import', { ...consent, items });
      // Counts what was really added, not what was sent, because the import may skip items that
      // the plan had accepted.
      const notice =
        added.length > 0 ? tr('Đã thêm {0} khung vào bộ Khung tải lên.', [added.length]) : tr('Chưa thêm khung nào.');
      return { count: added.length, notice, skipped };
    },
  };
}

function PlanView({ given, plan }: { given: GivenPictures; plan: FramePlan }) {
  const { frames, plates, reference, dup } = plan;
  // Adds up the files the plan turned down and those that never reached it. Two refused pictures
  // and one note.txt make 2 + 1 + 0 = 3. Truncation has no number of its own, so it adds a line
  // below but nothing to this sum.
  const skipped = plan.skipped.length + given.ignored + given.unreadable;
  const lines = [
    ...plan.skipped.map(({ name, reason }) => `${name} — ${reason}`),
    ...leftOutLines(given, UPLOAD_LIMITS.batch),
  ];
  // With 300 frames, 24 tiles are drawn and the hint speaks of the other 276. The list of skipped
  // files starts open at six lines or fewer and folded from seven on.
  return (
    <>
      <div class="line picture-counts">
        <Badge tone={frames.length > 0 ? 'on' : ''}>{tr('{0} khung', [frames.length])}</Badge>
        <Badge tone="info">{tr('{0} tấm chữ ghép được', [plates])}</Badge>
        <Badge tone={skipped > 0 ? 'warn' : ''}>{tr('Bỏ qua {0}', [skipped])}</Badge>
        <Badge tone={reference > 0 ? 'warn' : ''}>{tr('{0} trùng ảnh tham khảo', [reference])}</Badge>
        <Badge>{tr('{0} đã có', [dup])}</Badge>
      </div>
      <ul class="planned-frames">
        {frames.slice(0, PREVIEW_MAX).map((frame) => (
          <FrameTile key={frame.path} frame={frame} />
        ))}
      </ul>
      {frames.length > PREVIEW_MAX && (
        <p class="hint">{tr('Còn {0} khung nữa không hiện trong phần xem trước.', [frames.length - PREVIEW_MAX])}</p>
      )}
      {lines.length > 0 && (
        <details class="skipped-pictures" open={lines.length <= UNFOLDED_LINES}>
          <summary>{tr('Bỏ qua {0} tệp', [skipped])}</summary>
          <ul>
            {lines.map((line, index) => (
              <li key={index}>{line}</li>
            ))}
          </ul>
        </details>
      )}
    </>
  );
}

function FrameTile({ frame }: { frame: PlannedFrame }) {
  // The frame is passed whole as the circle, since it carries its avatar and hole itself. Without
  // a hole the tile gets both the class and the warning badge.
  return (
    <li class={frame.hole ? '' : 'no-hole'} title={frame.path}>
      <ThumbCanvas size={frame.size} thumb={frame.thumb} circle={frame} />
      <span class="cut">{stemOf(frame.name)}</span>
      <div class="picture-badges">
        {frame.plateH && <Badge tone="info">{tr('Ngang')}</Badge>}
        {frame.plateV && <Badge tone="info">{tr('Dọc')}</Badge>}
        {!frame.hole && <Badge tone="warn">{tr('Lỗ hở')}</Badge>}
        {frame.info?.reference && <Badge tone="warn">{tr('MẪU THỬ')}</Badge>}
      </div>
    </li>
  );
}
