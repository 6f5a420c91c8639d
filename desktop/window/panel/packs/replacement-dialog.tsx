/*
 * Lets the user swap pictures of an existing pack and see beforehand what each file would do. The
 * shared picture dialog runs the preparation, which yields a plan; the plan is wrapped into a
 * proposal holding the counts, the preview and the send step. The preview lists every planned row,
 * including those that won't be used, while sending passes on just the usable items. Nothing is
 * written until the user confirms, and the final numbers come from the main process's answer, not
 * from the plan.
 */
import { REPLACE_LIMITS } from '../../../../common/live/packs/limits.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { errorText, nextSentence, tr } from '../../../../common/texts/i18n.ts';
import { Badge } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { type GivenPictures, leftOutLines } from './given-pictures.ts';
import { packName, sizeText } from './packs.ts';
import { openPictureDialog, type Proposal } from './picture-dialog.tsx';
import { isUsable, planReplacement, type ReplacementPlan, roleText, type SwapRow } from './replacement-plan.ts';
import { ThumbCanvas } from './thumb-canvas.tsx';

/**
 * What the proposal and its view share. The plan covers the sources alone; files dropped from the
 * selection earlier are known only to `given`.
 */
interface Replacement {
  pack: SkinPackSummary;
  given: GivenPictures;
  plan: ReplacementPlan;
}

/** Puts each picture in place of the pack's file of the same name. */
export function openSkinReplace(ctx: LivePageContext, pack: SkinPackSummary, given: GivenPictures): Promise<void> {
  // No onDrop is passed, so the open dialog takes no further files: the set is fixed by `given`.
  return openPictureDialog(ctx, {
    title: tr('Thay ảnh trong bộ {0}', [packName(pack)]),
    files: given.sources.length,
    legend: tr(
      'Ảnh thay tệp cùng tên trong bộ (không phân biệt hoa thường, dấu; đuôi có thể khác: nen-t1.webp thay nen-t1.png). Ảnh khác cỡ thì cỡ của lớp, khung hoặc tấm chữ trong manifest đổi theo: kiểm tra lại vị trí. Vòng xanh: lỗ avatar tìm thấy trên khung mới; vòng vàng nét đứt: khung mới không có lỗ kín, avatar giữ vị trí cũ theo cỡ mới. Tấm chữ giữ ô chữ theo tỉ lệ (khung xanh nét đứt).',
    ),
    footnote: tr(
      'Bộ mới được dựng riêng rồi mới thay bộ cũ; thay không được thì bộ cũ giữ nguyên. Nhật ký thay ảnh ghi trong changes.json của bộ.',
    ),
    action: tr('Thay ảnh'),
    // If planning fails, the rejection goes to the dialog, which shows the error and closes,
    // unless it has been closed already.
    prepare: async (work) =>
      propose(ctx, { pack, given, plan: await planReplacement(ctx.live, work, given.sources, pack) }),
  });
}

/**
 * With a count of 0 the dialog keeps its main button disabled and hides the consent part, but the
 * view still appears, so the user can read why each file was refused.
 */
function propose(ctx: LivePageContext, replacement: Replacement): Proposal {
  const { pack, plan } = replacement;
  const count = plan.items.length;
  return {
    count,
    needRights: plan.needRights,
    status:
      count > 0
        ? tr('Sẵn sàng thay {0} ảnh trong bộ {1}.', [count, packName(pack)])
        : tr('Không có ảnh nào thay được.'),
    action: tr('Thay {0} ảnh', [count]),
    view: <PlanView {...replacement} />,
    // Fewer files may be replaced than were proposed, so the notice counts what came back. When
    // that is none, the dialog shows the notice as a failure, and closes all the same.
    async send(consent) {
      const { replaced, skipped } = await ctx.live.skins('replace', { ...consent, id: pack.id, items: plan.items });
      const notice =
        replaced.length > 0
          ? tr('Đã thay {0} ảnh trong bộ {1}.', [replaced.length, packName(pack)])
          : tr('Chưa thay ảnh nào.');
      return { count: replaced.length, notice, skipped };
    },
  };
}

/**
 * `after` is the planned number, `reference` the present one. Going from 3 to 0 announces that the
 * label goes away; 0 to 0 has nothing to tell and gives null.
 */
function referenceNote({ kind, reference }: SkinPackSummary, after: number): string | null {
  if (after === 0) return reference > 0 ? tr('Sau lần này bộ không còn ảnh tham khảo: nhãn MẪU THỬ không còn.') : null;
  return kind === 'solo'
    ? tr('Sau lần này bộ còn {0} ảnh tham khảo: vẫn là MẪU THỬ, chỉ hiện ở liên kết OBS trên PC này.', [after])
    : tr('Sau lần này bộ còn {0} ảnh tham khảo: khung dùng ảnh tham khảo vẫn là MẪU THỬ.', [after]);
}

function PlanView({ pack, given, plan: { rows, items, referenceAfter } }: Replacement) {
  // Rows without an item plus files that never became rows: 7 rows, 4 items, 1 ignored and 1
  // unreadable make 5. Files cut off by the batch limit are not in this number.
  const skipped = rows.length - items.length + given.ignored + given.unreadable;
  const leftOut = leftOutLines(given, REPLACE_LIMITS.batch).join(nextSentence(''));
  // Without usable items nothing will change, so the note is left out. It is drawn in this view,
  // which is why the proposal sets no referenceNote of its own.
  const note = items.length > 0 && referenceNote(pack, referenceAfter);
  // The reference badge warns while such pictures remain, turns to "on" when the last one goes,
  // and stays neutral for a pack that had none. The index can serve as key because the rows of a
  // finished plan are not reordered.
  return (
    <>
      <div class="line picture-counts">
        <Badge tone={items.length > 0 ? 'on' : ''}>{tr('{0} ảnh thay được', [items.length])}</Badge>
        <Badge tone={skipped > 0 ? 'warn' : ''}>{tr('Bỏ qua {0}', [skipped])}</Badge>
        <Badge tone={referenceAfter > 0 ? 'warn' : pack.reference > 0 ? 'on' : ''}>
          {tr('Ảnh tham khảo trong bộ: {0} → {1}', [pack.reference, referenceAfter])}
        </Badge>
      </div>
      <ul class="swap-rows">
        {rows.map((row, index) => (
          <Row key={index} row={row} />
        ))}
      </ul>
      {leftOut && <p class="hint">{leftOut}</p>}
      {note && <p class="reference-note">{note}</p>}
    </>
  );
}

function Row({ row }: { row: SwapRow }) {
  const { target, newName, oldSize, newSize, roles, error } = row;
  // A new name differs from the target when, say, nen-t1.webp takes the place of nen-t1.png. A row
  // that could not be checked has null for both and is not renamed.
  const isRenamed = newName !== null && newName !== target;
  // Built even for a row without a target, but shown only when there is one.
  const replaces = isRenamed ? tr('Thay {0} (thành {1})', [target, newName]) : tr('Thay {0}', [target]);
  // A file with no known old size shows the new one alone. Without a new size the text is not
  // shown at all.
  const pixels = oldSize
    ? tr('{0} → {1} px', [sizeText(oldSize), sizeText(newSize)])
    : tr('{0} px', [sizeText(newSize)]);
  // A file with no path on this PC has an empty one, so the tooltip falls back to its name.
  return (
    <li class={isUsable(row) ? '' : 'unused'} title={row.path || row.name}>
      <ThumbCanvas size={newSize} thumb={row.thumb} circle={row.circle} box={row.box} />
      <div class="swap-texts">
        <b class="cut">{row.name}</b>
        <small>{target ? replaces : tr('Không thay tệp nào của bộ')}</small>
        {roles.length > 0 && <small>{roles.map(roleText).join(', ')}</small>}
        {newSize && <small>{pixels}</small>}
        {error && <small class="failure">{errorText(error)}</small>}
      </div>
      <div class="picture-badges">
        <RowBadges row={row} isRenamed={isRenamed} />
      </div>
    </li>
  );
}

/**
 * An error outranks everything, then an identical file: both are skipped, so badges about size or
 * avatar would mislead. Other rows can carry several badges at once.
 */
function RowBadges({ row, isRenamed }: { row: SwapRow; isRenamed: boolean }) {
  const { oldSize, newSize, circle, reference, oldReference } = row;
  if (row.error) return <Badge tone="error">{tr('Bỏ qua')}</Badge>;
  if (row.same) return <Badge>{tr('Giống hệt, bỏ qua')}</Badge>;
  // Sizes are arrays, and comparing them directly would compare identity; their texts are equal
  // exactly when width and height are.
  const isResized = oldSize && newSize && sizeText(oldSize) !== sizeText(newSize);
  // `hole` is compared with true and false outright because plates, layers and frames that
  // couldn't be decoded have no circle, and must get neither badge. A reference picture replacing
  // another gets just the warning, since the pack gains nothing by it.
  return (
    <>
      {isResized && <Badge tone="warn">{tr('Đổi cỡ: kiểm tra vị trí')}</Badge>}
      {isRenamed && <Badge tone="info">{tr('Đổi đuôi tệp')}</Badge>}
      {circle?.hole === true && <Badge tone="info">{tr('Lỗ avatar mới')}</Badge>}
      {circle?.hole === false && <Badge tone="warn">{tr('Giữ avatar cũ')}</Badge>}
      {reference && <Badge tone="warn">{tr('Ảnh tham khảo: vẫn MẪU THỬ')}</Badge>}
      {oldReference && !reference && <Badge tone="on">{tr('Thay ảnh tham khảo')}</Badge>}
      {row.unseen && <Badge tone="warn">{tr('Không xem trước được')}</Badge>}
    </>
  );
}
