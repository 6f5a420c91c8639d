import { useEffect } from 'preact/hooks';
import type { BackupStatus } from '../../../../common/bridge.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button } from '../../kit/control-views.tsx';
import { Card, Icon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { backupText } from './report-texts.ts';

/** The view of the PC's daily backup. What it knows belongs to no room, and a backup goes on while the page is hidden. */
export function createBackupCard(ctx: LivePageContext) {
  let status: BackupStatus | null = null;
  let isRunning = false;

  async function ask(action: 'status' | 'run' | 'open'): Promise<void> {
    status = await ctx.live.backup(action);
    ctx.redraw();
  }

  async function backUp(): Promise<void> {
    isRunning = true;
    ctx.redraw();
    await ctx.act(async () => {
      await ask('run');
      ctx.toast(tr('Đã sao lưu.'));
    });
    isRunning = false;
    ctx.redraw();
    // It also tells of the failure, after the notice is gone.
    await ask('status').catch(() => {});
  }

  return function BackupCard() {
    // The MC hasn't asked: after a failure the card keeps what it showed.
    useEffect(() => void ask('status').catch(() => {}), []);
    return (
      <Card
        title={tr('Sao lưu tự động')}
        actions={
          <>
            <Button class="primary" action="backup-run" disabled={isRunning} aria-busy={isRunning} onClick={backUp}>
              {tr('Sao lưu ngay')}
            </Button>
            <Button action="backup-open" onClick={() => ctx.act(() => ask('open'))}>
              <Icon name="folder" />
              {tr('Mở thư mục')}
            </Button>
          </>
        }
      >
        {status && (
          <>
            <p class={status.error ? 'faulty' : undefined} data-role="backup-status">
              {backupText(status)}
            </p>
            <p class="hint">
              {tr(
                'Mỗi ngày PC tự chép cấu hình live, sổ quà, cài đặt phòng và các bộ khung, avatar vào {0} (khi không có live thật đang chạy). Giữ {1} ngày gần nhất; ảnh khung và avatar đã chép thì giữ lại kể cả khi xóa trong app. Nên chép thư mục này sang ổ khác hoặc USB định kỳ.',
                [status.dir, status.keep],
              )}
            </p>
          </>
        )}
      </Card>
    );
  };
}
