import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useMemo, useState } from 'preact/hooks';
import { errorMessage } from '../../../../common/error-message.ts';
import type { Consent, SkippedPicture } from '../../../../common/live/packs/actions.ts';
import { quietly } from '../../../../common/quietly.ts';
import { errorText, nextSentence, tr } from '../../../../common/texts/i18n.ts';
import { Button, Checkbox, Field, Input } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import type { LivePageContext } from '../context.ts';
import { Analyst } from './analyst.ts';
import { useFileDrop } from './file-drop.ts';
import { Preparation, type Progress } from './preparation.ts';

const UPLOADER_KEY = 'live-frame-uploader';

/** Pictures on their way into a pack. Texts are translated. */
interface PictureJob {
  title: string;
  /** How many files were given. */
  files: number;
  legend: string;
  footnote: string;
  /** The main button's text while there is no proposal. */
  action: string;
  prepare(work: Preparation): Promise<Proposal>;
  /** More files were dropped while the dialog is open. */
  onDrop?(): void;
}

/** What would happen, and the way to make it happen. */
export interface Proposal {
  /** How many pictures or frames would go in. */
  count: number;
  needRights: boolean;
  status: string;
  action: string;
  view: ComponentChildren;
  /** What becomes of reference pictures, where the view doesn't say it. */
  referenceNote?: string | null;
  send(consent: Consent): Promise<Outcome>;
}

interface Outcome {
  count: number;
  notice: string;
  skipped: readonly SkippedPicture[];
}

/** Shows what the job would do, asks for the rights, and has it done. Ends when the panel shows the outcome. */
export async function openPictureDialog(ctx: LivePageContext, job: PictureJob): Promise<void> {
  if (await ctx.dialog<true>((close) => <PictureDialog ctx={ctx} job={job} close={close} />)) await ctx.refresh();
}

function PictureDialog({ ctx, job, close }: { ctx: LivePageContext; job: PictureJob; close(isSent?: true): void }) {
  const { proposal, progress } = usePreparation(ctx, job, close);
  const [uploader, setUploader] = useState(() => quietly(() => localStorage.getItem(UPLOADER_KEY)) ?? '');
  const [isConfirmed, setConfirmed] = useState(false);
  const [busy, setBusy] = useState(false);
  // The dialog's own element: it also gets what is dropped on the dimmed page around it.
  const dropPlace = useFileDrop<HTMLDialogElement>(() => job.onDrop?.(), job.onDrop !== undefined);
  const findDropPlace = (part: HTMLElement | null) => {
    dropPlace.current = part?.closest('dialog') ?? null;
  };
  const consent = { uploader: uploader.trim(), rightsConfirmed: isConfirmed };
  const isReady = proposal?.count && (!proposal.needRights || (isConfirmed && consent.uploader !== ''));

  async function send(): Promise<void> {
    setBusy(true);
    const outcome = await ctx.act(() => proposal?.send(consent));
    setBusy(false);
    if (!outcome) return;
    if (consent.uploader) quietly(() => localStorage.setItem(UPLOADER_KEY, consent.uploader));
    ctx.toast(outcomeText(outcome), outcome.count === 0);
    close(true);
  }

  const footer = (
    <>
      <p class="hint first">{job.footnote}</p>
      <Button action="cancel" disabled={busy} onClick={() => close()}>
        {tr('Hủy')}
      </Button>
      <Button type="submit" class="primary" action="send-pictures" spins disabled={busy || !isReady} onClick={send}>
        {proposal?.action ?? job.action}
      </Button>
    </>
  );
  return (
    <Dialog title={job.title} class="wide picture-dialog" busy={busy} footer={footer}>
      <div class="picture-plan" ref={findDropPlace}>
        <p role="status">{proposal?.status ?? progress?.status ?? tr('Đang đọc {0} tệp…', [job.files])}</p>
        {proposal?.view ?? <progress value={progress?.done ?? 0} max={progress?.total || 1} />}
        <p class="hint">{job.legend}</p>
      </div>
      {proposal?.referenceNote && <p class="reference-note">{proposal.referenceNote}</p>}
      {proposal && proposal.count > 0 && (
        <div class="picture-consent">
          {proposal.needRights && (
            // biome-ignore lint/a11y/noLabelWithoutControl: the check box is one
            <label>
              <Checkbox field="rights" value={isConfirmed} disabled={busy} onChange={setConfirmed} />
              {tr('Tôi tự vẽ hoặc có quyền dùng các ảnh này khi phát sóng; ảnh không lấy từ app khác')}
            </label>
          )}
          <Field label={proposal.needRights ? tr('Người tải (bắt buộc)') : tr('Người tải')}>
            <Input
              field="uploader"
              maxLength={60}
              placeholder={tr('Tên người tải, ghi vào nhật ký trên PC này')}
              value={uploader}
              readOnly={busy}
              onInput={setUploader}
            />
          </Field>
        </div>
      )}
    </Dialog>
  );
}

/** Prepares the job for as long as its dialog is open. */
function usePreparation(ctx: LivePageContext, job: PictureJob, close: () => void) {
  const [progress, setProgress] = useState<Progress | null>(null);
  const [proposal, setProposal] = useState<Proposal | null>(null);
  const work = useMemo(() => new Preparation(ctx.live, new Analyst(), setProgress), []);
  useLayoutEffect(() => {
    job.prepare(work).then(setProposal, (error) => {
      if (work.hasEnded) return;
      ctx.toast(errorMessage(error), true);
      close();
    });
    return () => work.end();
  }, []);
  return { proposal, progress };
}

function outcomeText({ notice, skipped }: Outcome): string {
  if (skipped.length === 0) return notice;
  const named = skipped.slice(0, 3).map(({ name, reason }) => `${name} (${errorText(reason)})`);
  const more = skipped.length > named.length ? '…' : '';
  return notice + nextSentence(tr('Bỏ qua {0}: {1}', [skipped.length, named.join('; ') + more]));
}
