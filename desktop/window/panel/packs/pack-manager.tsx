/*
 * Shows the picture packs of this PC in a dialog and runs what can be done with them. PackManager
 * holds the busy flag and lends its run function to each row, so that the buttons and drops that
 * change packs share one lock. Rows are drawn from the current snapshot, which is why an import
 * ends with a refresh. Picked and dropped pictures take different ways in but meet in
 * openSkinReplace.
 */
import { useState } from 'preact/hooks';
import { MIB, REPLACE_LIMITS } from '../../../../common/live/packs/limits.ts';
import type { SkinPackSummary } from '../../../../common/live/packs/views.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import { dotted, num } from '../../kit/format.ts';
import { Badge, Empty } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { useFileDrop } from './file-drop.ts';
import { collectDropped, pickedPictures } from './given-pictures.ts';
import { packName, shownName, sizeText } from './packs.ts';
import { openSkinReplace } from './replacement-dialog.tsx';

/** One action at a time: while it runs, the manager is `busy`. */
interface Actions {
  busy: boolean;
  run(action: () => Promise<unknown>): Promise<void>;
}

/** The picture packs of this PC: importing, removing, and new pictures for their files. */
export async function openSkinManager(ctx: LivePageContext): Promise<void> {
  // The folder of packs may have been changed by hand since the last snapshot.
  void ctx.refresh();
  // The refresh above isn't awaited, so the dialog opens at once with the snapshot at hand and
  // needn't wait for the folder to be read.
  await ctx.dialog((close) => <PackManager ctx={ctx} close={close} />);
}

function PackManager({ ctx, close }: { ctx: LivePageContext; close(): void }) {
  const { skins } = ctx.snap();
  const [busy, setBusy] = useState(false);
  // Wraps each action of the manager. Busy is cleared only after ctx.act resolves, so a failing
  // action has to be dealt with in there; otherwise the buttons would stay disabled.
  async function run(action: () => Promise<unknown>): Promise<void> {
    setBusy(true);
    await ctx.act(action);
    setBusy(false);
  }
  // Only the import button heeds busy. The dialog can be closed during an action, which then runs
  // on.
  const footer = (
    <>
      <Button class="primary" action="import-pack" spins disabled={busy} onClick={() => run(() => importPack(ctx))}>
        {tr('Nhập bộ hình từ thư mục…')}
      </Button>
      <Button action="close" onClick={() => close()}>
        {tr('Đóng')}
      </Button>
    </>
  );
  return (
    <Dialog title={tr('Bộ hình widget')} class="wide pack-manager" footer={footer}>
      <p class="hint">
        {tr(
          'Bộ hình là một thư mục ảnh kèm manifest.json. Tolvrin chép bộ vào hồ sơ của app trên PC này. Bộ Solo Drumel (không còn ảnh tham khảo nào) và khung, tấm chữ (không phải ảnh tham khảo) của thẻ Khung hồ sơ đang hiện được gửi lên máy chủ widget để LIVE Studio hiện được. Giao diện CSS vẫn là mặc định và dự phòng khi bộ thiếu ảnh.',
        )}
      </p>
      {skins.length === 0 ? (
        <Empty icon="🖼">{tr('Chưa có bộ hình nào trên PC này. Widget đang dùng giao diện CSS.')}</Empty>
      ) : (
        <ul class="pack-rows">
          {skins.map((pack) => (
            <PackRow key={pack.id} ctx={ctx} pack={pack} busy={busy} run={run} />
          ))}
        </ul>
      )}
      <p class="hint">
        {tr(
          'Bộ có ảnh tham khảo (chưa phải ảnh Drumel được duyệt) chỉ hiện ở liên kết OBS trên PC này, kèm nhãn MẪU THỬ; LIVE Studio vẫn hiện giao diện CSS.',
        )}
      </p>
      <p class="hint">
        {tr(
          'Có ảnh mới của Drumel: bấm Thay ảnh… ở hàng của bộ, hoặc kéo thả ảnh (cả thư mục cũng được) vào hàng đó. Mỗi ảnh thay tệp cùng tên trong bộ; khi bộ không còn ảnh tham khảo, nhãn MẪU THỬ tự mất.',
        )}
      </p>
    </Dialog>
  );
}

function PackRow({ ctx, pack, busy, run }: Actions & { ctx: LivePageContext; pack: SkinPackSummary }) {
  const { id, version, author, owner, license, error } = pack;
  // The second argument switches the drop target off while an action runs and for a pack with an
  // error, matching the replace button below, which is disabled or absent in the same cases.
  const row = useFileDrop<HTMLLIElement>((drop) => run(() => replaceByDropped(ctx, pack, drop)), !busy && !error);
  // The version is compared with null and not tested for truth, so a version 0 would still read
  // v0.
  const about = dotted(id, version !== null && `v${version}`, author, owner && shownName(owner), license);
  // A broken pack keeps its remove button, the one action that doesn't need its contents to be
  // readable.
  return (
    <li ref={row} class={error ? 'broken' : ''} data-pack={id}>
      <div class="pack-texts">
        <b class="cut">{packName(pack)}</b>
        <small>{about}</small>
        <PackBadges pack={pack} />
        {error && <small class="failure">{errorText(error)}</small>}
      </div>
      {!error && (
        <Button
          action="replace-pictures"
          title={tr('Chọn ảnh mới cho các tệp cùng tên trong bộ (hoặc kéo thả ảnh vào hàng này)')}
          disabled={busy}
          onClick={() => run(() => replaceByPicked(ctx, pack))}
        >
          {tr('Thay ảnh…')}
        </Button>
      )}
      <Button class="danger" action="remove-pack" disabled={busy} onClick={() => run(() => removePack(ctx, pack))}>
        {tr('Xóa')}
      </Button>
    </li>
  );
}

function PackBadges({ pack }: { pack: SkinPackSummary }) {
  const { kind, error, files, bytes, frames, reference } = pack;
  // A suggested size goes before the canvas size: a pack that suggests 600 by 300 shows that,
  // whatever its canvas is.
  const size = sizeText(pack.suggest ?? pack.canvas);
  // The frame count depends on there being a list, not on its length, so a pack with an empty list
  // still shows a count of 0. The reference badge appears only above 0.
  return (
    <div class="picture-badges">
      {kind === 'solo' && <Badge tone="info">{tr('Solo')}</Badge>}
      {kind === 'frame' && <Badge tone="on">{tr('Khung')}</Badge>}
      {kind === null && <Badge>{tr('Không rõ loại')}</Badge>}
      {error ? (
        <Badge tone="error">{tr('Lỗi, không dùng được')}</Badge>
      ) : (
        <Badge>{tr('{0} tệp · {1}', [files, bytesText(bytes)])}</Badge>
      )}
      {frames && <Badge>{tr('{0} khung', [frames.length])}</Badge>}
      {size && <Badge>{size}</Badge>}
      {reference > 0 && <Badge tone="warn">{tr('còn {0} ảnh tham khảo', [reference])}</Badge>}
    </div>
  );
}

function bytesText(bytes: number): string {
  // Never shows 0 KB: 300 bytes round to 0 and are raised to 1, while 1536 bytes are 1.5 and round
  // to 2.
  if (bytes < MIB) return tr('{0} KB', [Math.max(1, Math.round(bytes / 1024))]);
  // One decimal is fixed before formatting, so two and a half MIB go to num as 2.5.
  return tr('{0} MB', [num((bytes / MIB).toFixed(1))]);
}

async function importPack(ctx: LivePageContext): Promise<void> {
  // Taken before the import, as the answer holds all packs and doesn't say which one is new.
  // Comparing whole summaries and not ids also finds a pack that was imported again with other
  // contents. An identical one matches its old text, and the toast then names no pack.
  const known = new Set(ctx.snap().skins.map((pack) => JSON.stringify(pack)));
  const packs = await ctx.live.skins('import');
  // Without an answer nothing was imported, so there is neither a toast nor a refresh.
  if (!packs) return;
  const imported = packs.find((pack) => !known.has(JSON.stringify(pack)));
  ctx.toast(imported ? tr('Đã nhập bộ hình {0}.', [packName(imported)]) : tr('Đã nhập bộ hình.'));
  await ctx.refresh();
}

async function removePack(ctx: LivePageContext, pack: SkinPackSummary): Promise<void> {
  const question = tr(
    'Xóa bộ {0} khỏi PC này. Widget đang dùng bộ này quay về giao diện CSS (Khung hồ sơ về mẫu trống).',
    [packName(pack)],
  );
  // Declining leaves the pack untouched; the success text goes to ctx.run together with the call
  // below.
  if (!(await confirmDialog(tr('Xóa bộ hình?'), question, tr('Xóa'), true))) return;
  await ctx.run(() => ctx.live.skins('remove', pack.id), tr('Đã xóa bộ hình {0}.', [packName(pack)]));
}

async function replaceByPicked(ctx: LivePageContext, pack: SkinPackSummary): Promise<void> {
  const paths = await ctx.live.skins('replace-pick');
  // The picker gives bare paths, so they are only cut to the batch limit here, without the name
  // filter that drops go through.
  if (paths) await openSkinReplace(ctx, pack, pickedPictures(paths, REPLACE_LIMITS.batch));
}

async function replaceByDropped(ctx: LivePageContext, pack: SkinPackSummary, drop: DataTransfer): Promise<void> {
  // The drop can be read only during its event, so neither this function nor run may await
  // anything of its own before this call.
  const given = await collectDropped(drop, REPLACE_LIMITS.batch);
  // Thrown and not shown here: the error travels through run to ctx.act, like that of any other
  // action.
  if (given.sources.length === 0) throw new Error('Không có ảnh (PNG, APNG, GIF, WebP) trong các tệp vừa thả.');
  await openSkinReplace(ctx, pack, given);
}
