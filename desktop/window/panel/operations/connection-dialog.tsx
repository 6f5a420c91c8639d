/*
 * Starts and ends the collecting of a room's gifts, and shows the dialog for its connection with
 * the account, the key and trial gifts. The start and end controls take their label and state from
 * the current snapshot; a press asks for a yes where a session would end with something in it,
 * then calls the live service through ctx.run. The questions meet in one confirmation, whose text
 * grows with waiting gifts and an open tournament. The connection dialog closes with the dialog
 * that is to follow, if any.
 */
import { useState } from 'preact/hooks';
import { nextSentence, tr } from '../../../../common/texts/i18n.ts';
import { EULER_KEY_HINT } from '../../../../common/texts/long-texts.ts';
import { Button, Field, Input, Toggle } from '../../kit/control-views.tsx';
import { confirmDialog } from '../../kit/dialog.ts';
import { Dialog } from '../../kit/dialog-view.tsx';
import { num } from '../../kit/format.ts';
import type { LivePageContext } from '../context.ts';
import { STOPS_HERE } from '../giai/vocabulary.ts';
import type { Control } from '../parts/next-action.ts';
import { openWidgetRelayDialog } from '../parts/widget-server-dialog.tsx';
import { autoplay } from '../stored-choices.ts';
import { openTestRun } from '../test-run/test-dialog.tsx';
import { collector, goesOn, isTournamentOpen, missingEntry, orphanOf } from './live-state.ts';

/**
 * What the connection dialog can close with: a function that opens another dialog for the same
 * page.
 */
type NextDialog = (ctx: LivePageContext) => Promise<unknown>;

/** Starts to collect the room's gifts, or goes on with its paused session. */
export function startControl(ctx: LivePageContext): Control {
  return {
    action: 'capture-start',
    label: goesOn(ctx.snap()) ? tr('▶ Tiếp tục thu thập') : tr('▶ Bắt đầu thu thập'),
    run: () => startCapture(ctx),
  };
}

/**
 * Starts to collect, anew when this room's gifts are being collected. Another account's session ends with a yes when it has
 * gifts, or a tournament that isn't over.
 */
export async function startCapture(ctx: LivePageContext): Promise<void> {
  const snapshot = ctx.snap();
  const { session, config } = snapshot;
  // True for a real session that a start can't go on with. A simulated one ends without a
  // question.
  const isEnding = session && !session.simulated && !goesOn(snapshot);
  // With no gifts received and no open tournament there is nothing to ask about, and the start
  // goes straight on.
  if (isEnding && (snapshot.received.records > 0 || isTournamentOpen(snapshot))) {
    const outcome = tr(
      'Tài khoản của phòng nay là @{0}. Thu quà sẽ kết thúc phiên của @{1}: {2} quà và điểm được lưu lại, phiên mới bắt đầu từ 0.',
      [config.account, session.account, num(snapshot.received.records)],
    );
    if (!(await mayEndSession(ctx, outcome))) return;
  }
  await ctx.run(async (roomId) => {
    const members = ctx.members();
    // The status is read afresh, because it may have changed while the question was open. A
    // collector already at work for this room is stopped first, and the await makes sure that stop
    // has finished before start is called.
    if (collector(ctx.snap().status, roomId) === 'mine') await ctx.live.stop();
    await ctx.live.start(roomId, members);
  });
}

/** Ends the room's session with a yes, or the live of a deleted room, which can be ended from any other. */
export function endControl(ctx: LivePageContext): Control {
  const { status, session } = ctx.snap();
  // Set when the live belongs to a room that is gone. It then takes the place of the current
  // room's id in the call below, and keeps the button usable although this room may have no
  // session.
  const orphan = orphanOf(status, ctx.hasRoom);
  const outcome = tr('Điểm của phiên được lưu lại, phiên sau bắt đầu từ 0.');
  // The question about an orphan names its account and leaves out the waiting gifts and the
  // tournament, which mayEndSession reads from the snapshot.
  const mayEnd = () =>
    orphan
      ? confirmEnd(tr('Phòng đang thu quà của @{0} đã bị xóa.', [status.account]) + nextSentence(outcome))
      : mayEndSession(ctx, outcome);
  return {
    action: 'session-end',
    label: tr('Kết thúc phiên'),
    tone: 'danger',
    disabled: !session && !orphan,
    // A no gives false and nothing is called. The orphan is the one found when the control was
    // built, while mayEndSession reads the snapshot at the press.
    run: async () => (await mayEnd()) && ctx.run((roomId) => ctx.live.end(orphan ?? roomId)),
  };
}

/** Asks before the room's session ends. `outcome` tells what becomes of it. */
function mayEndSession(ctx: LivePageContext, outcome: string): Promise<boolean> {
  const snapshot = ctx.snap();
  // Without a session both counts are 0, which also leaves out the sentence about waiting gifts.
  const { pendingRecords = 0, pendingPoints = 0 } = snapshot.session ? snapshot.received : {};
  const waiting = tr('Còn {0} quà chờ gán · {1} điểm: kết thúc rồi thì không gán được nữa.', [
    num(pendingRecords),
    num(pendingPoints),
  ]);
  const whole = isTournamentOpen(snapshot) ? outcome + nextSentence(STOPS_HERE) : outcome;
  // What can't be made good later comes first. With 3 waiting gifts and an open tournament the
  // message is the waiting sentence, the outcome, then STOPS_HERE; with neither it is the outcome
  // alone.
  return confirmEnd(pendingRecords > 0 ? waiting + nextSentence(whole) : whole);
}

function confirmEnd(message: string): Promise<boolean> {
  return confirmDialog(tr('Kết thúc phiên?'), message, tr('Kết thúc phiên'), true);
}

/** The room's TikTok account, the PC's key, and a gift to try with. */
export async function openLiveConnection(ctx: LivePageContext): Promise<void> {
  // A plain close gives undefined and nothing follows. Otherwise the returned function runs after
  // this dialog has closed, so the two don't lie over each other.
  const openNext = await ctx.dialog<NextDialog>((close) => <Connection ctx={ctx} close={close} />);
  await openNext?.(ctx);
}

function Connection({ ctx, close }: { ctx: LivePageContext; close(next?: NextDialog): void }) {
  const { config, status } = ctx.snap();
  // The @ is only put before an account that is there; without one the field stays empty and shows
  // its placeholder.
  const [account, setAccount] = useState(config.account && `@${config.account}`);
  // Starts empty even when a key is stored; only the placeholder tells of that one. Left blank, it
  // isn't sent, so saving just the account keeps the stored key.
  const [key, setKey] = useState('');
  const [giftId, setGiftId] = useState('');
  // Decides which field gets the focus: the key when that is the missing entry, otherwise the
  // account.
  const needsKey = missingEntry(ctx.snap(), ctx.getRoomId()) === 'key';

  const save = async () => {
    // The steps run one after another, so when one throws, the later ones aren't called. The stop
    // has to come last, after the new account and key are in place.
    const send = async (roomId: string) => {
      await ctx.live.setRoom(roomId, { account: account.trim() });
      if (key.trim()) await ctx.live.setKey(key.trim());
      // What the service has refused is mended: the next thing to do is to start again.
      if (status.state === 'error') await ctx.live.stop();
    };
    // After a failure the dialog stays open with what was typed.
    if (await ctx.run(send, tr('Đã lưu kết nối phòng.'))) close();
  };
  // Sends the gift id as typed, without saving the account or the key. The dialog stays open, so
  // several gifts can be tried in a row.
  const sendGift = () =>
    ctx.run((roomId) => ctx.live.simulate(roomId, giftId.trim(), ctx.members()), tr('Đã gửi quà thử.'));
  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // Keeps Enter from also setting off the dialog's submit button, which would save and close.
    event.preventDefault();
    void sendGift();
  };
  const footer = (
    <>
      <Button class="first" action="widget-server" onClick={() => close(openWidgetRelayDialog)}>
        {tr('Máy chủ widget (LIVE Studio)…')}
      </Button>
      {status.hasKey && (
        <Button
          class="danger"
          action="key-delete"
          onClick={() => ctx.run(() => ctx.live.setKey(null), tr('Đã xóa khóa.'))}
        >
          {tr('Xóa khóa')}
        </Button>
      )}
      <Button type="submit" class="primary" action="connection-save" onClick={save}>
        {tr('Lưu')}
      </Button>
    </>
  );
  return (
    <Dialog title={tr('Kết nối phòng live')} footer={footer}>
      <Field
        label={tr('Tài khoản TikTok của phòng')}
        hint={tr('Tên @ của tài khoản đang live. Preset và điểm được tính cho phòng này.')}
      >
        <Input
          field="account"
          autofocus={!needsKey}
          spellcheck={false}
          placeholder={tr('@taikhoan')}
          value={account}
          onInput={setAccount}
        />
      </Field>
      <Field
        label={tr('Khóa Euler Stream')}
        hint={tr('Khóa được Windows mã hóa trên PC này; Tolvrin không gửi khóa đi đâu khác.')}
      >
        <Input
          type="password"
          field="key"
          autofocus={needsKey}
          placeholder={status.hasKey ? tr('Đã lưu, mã hóa trên PC này') : tr(EULER_KEY_HINT)}
          value={key}
          onInput={setKey}
        />
      </Field>
      <Toggle
        field="autoplay"
        value={autoplay.get()}
        onChange={(on) => {
          // Takes effect at once and doesn't wait for the save button. The value lies in a stored
          // choice and not in component state, so the redraw has to be asked for.
          autoplay.set(on);
          ctx.redraw();
        }}
      >
        {tr('Tự phát nhạc theo quà (luật ở trang Nhạc theo quà)')}
      </Toggle>
      <Field
        group
        label={tr('Quà thử')}
        hint={tr('Quà thử dùng phiên riêng, không lẫn vào phiên thật. Mã quà thật hiện ở bảng quà bên dưới.')}
      >
        <div class="line">
          <Input
            field="test-gift"
            aria-label={tr('Quà thử')}
            placeholder={tr('Mã quà bất kỳ, ví dụ 5655')}
            value={giftId}
            onInput={setGiftId}
            onKeyDown={sendOnEnter}
          />
          <Button action="test-gift" onClick={sendGift}>
            {tr('Gửi quà thử')}
          </Button>
          <Button
            class="quiet"
            action="test-run"
            title={tr('Phát lại một buổi đã ghi hoặc giả lập cả buổi live vào phiên THỬ')}
            onClick={() => close(openTestRun)}
          >
            {tr('🧪 Thử không cần TikTok…')}
          </Button>
        </div>
      </Field>
    </Dialog>
  );
}
