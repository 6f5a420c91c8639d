/*
 * Shows the dialog that starts a test run, from a recording or from generated viewers, and
 * resolves the promise of openTestRun once the dialog closes. The tab, speed, gift pool and file
 * sit in one choices object, while the figures are kept apart as raw text until a start checks
 * them. Both ways of starting go through start, which builds the options late, adds the music
 * choice and the members, and closes the dialog on success. RecordingList and PoolLine hold no
 * state: they draw what they are given and report clicks back.
 */
import { useEffect, useState } from 'preact/hooks';
import { errorMessage } from '../../../../common/error-message.ts';
import { type ListedRecording, SPEEDS, type TestRunOptions } from '../../../../common/live/test-run.ts';
import { errorText, tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Segmented, Tabs, Toggle } from '../../kit/control-views.tsx';
import { Dialog } from '../../kit/dialog-view.tsx';
import { dateTime, num } from '../../kit/format.ts';
import { Badge, Empty, GiftIcon } from '../../kit/views.tsx';
import type { LivePageContext } from '../context.ts';
import { span, speedLabel } from './run-clock.ts';
import {
  blocker,
  checkFigures,
  remember,
  rememberedChoices,
  SIM,
  type SimKey,
  simOptions,
  type TestChoices,
} from './test-choices.ts';

/**
 * Limits the icons alone: with 20 gifts, PoolLine draws 14 of them and its text still says 20.
 */
const PICTURED_GIFTS = 14;

/** Null while they are being read. */
type Recordings = { list: ListedRecording[]; error?: string } | null;

/** Tries the room without TikTok: with a live that this PC has recorded, or with a generated one. */
export function openTestRun(ctx: LivePageContext): Promise<unknown> {
  return ctx.dialog((close) => <TestRun ctx={ctx} close={close} />);
}

function TestRun({ ctx, close }: { ctx: LivePageContext; close(): void }) {
  // The function itself is passed, so the choices are read once, when the dialog opens, and not at
  // each redraw.
  const [choices, setChoices] = useState(rememberedChoices);
  // Holds what stands in the inputs, even if it is half typed or out of range. It starts from the
  // remembered figures and goes back to remember by way of checkFigures.
  const [typed, setTyped] = useState<Record<SimKey, string | number>>(choices.sim);
  const [recordings, setRecordings] = useState<Recordings>(null);
  /** Null until the MC decides: music only at the recorded speed. */
  const [replayMusic, setReplayMusic] = useState<boolean | null>(null);
  const [simMusic, setSimMusic] = useState(false);
  const [isStarting, setStarting] = useState(false);

  const { tab, speed, pool } = choices;
  const snapshot = ctx.snap();
  // The button for stopping takes the room from this run and not from the page, because the run
  // may be going on in another room.
  const { testRun } = snapshot;
  // A reason disables both start buttons. It is not displayed while a start is under way, so the
  // dialog raises no alarm over its own attempt.
  const reason = blocker(snapshot, ctx.getRoomId());
  const list = recordings?.list ?? [];
  // The chosen file comes first, then the first recording of the open room, then the first of the
  // list. A file that is no longer listed thus falls through to the next choice, and an empty list
  // gives undefined, which disables replaying.
  const selected =
    list.find(({ file }) => file === choices.file) ?? list.find(({ roomId }) => roomId === ctx.getRoomId()) ?? list[0];
  // Until the switch is touched, replay music follows the speed: on at 1×, off at 2×. After that
  // the MC's true or false stays, whatever speed is picked. The simulation has its own value, so
  // neither tab changes the other.
  const music = tab === 'sim' ? simMusic : (replayMusic ?? speed === 1);
  const canStart = !isStarting && !reason;

  // Keeps the choice for the next time as well as for this dialog. Clicking a recording skips this
  // and sets the state directly, so a file is remembered only once its replay is being started.
  const choose = (chosen: Partial<TestChoices>) => {
    remember(chosen);
    setChoices({ ...choices, ...chosen });
  };
  const load = async () => {
    // Null brings back the reading message and disables the reload button, so a second read can't
    // be clicked while one is under way.
    setRecordings(null);
    // A failed read becomes an empty list with an error, so nothing is left selected and
    // RecordingList can tell a failure from a PC without recordings.
    setRecordings(
      await ctx.live.test('recordings').then(
        (read) => ({ list: read }),
        (error) => ({ list: [], error: errorMessage(error) }),
      ),
    );
  };
  // An effect's return value is taken as its cleanup function, so void keeps the promise from
  // being returned.
  useEffect(() => void load(), []);

  const start = async (readOptions: () => TestRunOptions, notice: string) => {
    // The disabled buttons are not enough: a double click on a recording calls replay directly and
    // is stopped here.
    if (!canStart) return;
    setStarting(true);
    // The options are read when ctx.run calls this, so an error thrown by checkFigures arises
    // inside ctx.run and nothing has been sent by then.
    const send = (roomId: string) =>
      ctx.live.test('start', roomId, { ...readOptions(), music, members: ctx.members() });
    // A falsy result keeps the dialog open with everything typed still in place, and frees the
    // buttons for another try.
    if (await ctx.run(send, notice)) close();
    else setStarting(false);
  };
  const replay = (file: string) =>
    start(() => {
      remember({ file, speed });
      return { kind: 'replay', file, speed };
    }, tr('Đang phát lại vào phiên THỬ.'));
  const simulate = () =>
    start(() => {
      // The check comes before remember, so figures that fail it are not kept for the next time.
      const sim = checkFigures(typed);
      remember({ sim, pool });
      return simOptions(sim, pool);
    }, tr('Đang giả lập vào phiên THỬ.'));

  // One element serves both tabs. The key follows the tab, so each gets a Toggle of its own and no
  // inner state is carried over.
  const musicSwitch = (
    <Toggle key={tab} field="test-music" value={music} onChange={tab === 'sim' ? setSimMusic : setReplayMusic}>
      {tr('Phát nhạc khi có quà')}
    </Toggle>
  );
  const footer = (
    <>
      <Button onClick={() => close()}>{tr('Đóng')}</Button>
      {tab === 'replay' ? (
        <Button
          type="submit"
          class="primary"
          action="test-replay"
          disabled={!canStart || !selected}
          onClick={() => selected && replay(selected.file)}
        >
          {tr('▶ Phát lại')}
        </Button>
      ) : (
        <Button type="submit" class="primary" action="test-simulate" disabled={!canStart} onClick={simulate}>
          {tr('▶ Bắt đầu giả lập')}
        </Button>
      )}
    </>
  );
  return (
    <Dialog title={tr('Thử không cần TikTok')} class="wide test-dialog" footer={footer}>
      {reason && !isStarting && (
        <div class="line blocked" role="alert">
          <span class="grows">⚠ {reason}</span>
          {testRun && (
            <Button action="test-stop" onClick={() => ctx.run(() => ctx.live.test('stop', testRun.roomId))}>
              {tr('■ Dừng lần chạy đó')}
            </Button>
          )}
        </div>
      )}
      <Tabs<TestChoices['tab']>
        options={[
          ['replay', tr('Phát lại buổi đã ghi')],
          ['sim', tr('Giả lập')],
        ]}
        value={tab}
        onChange={(chosen) => choose({ tab: chosen })}
      />
      {tab === 'replay' ? (
        <>
          <div class="line">
            <p class="hint grows">{tr('Các buổi live PC này đã ghi khi thu quà thật, mới nhất ở trên.')}</p>
            <Button action="test-reload" disabled={!recordings} onClick={load}>
              ↻ {tr('Tải lại')}
            </Button>
          </div>
          <RecordingList
            ctx={ctx}
            recordings={recordings}
            selected={selected}
            onSelect={(file) => setChoices({ ...choices, file })}
            onStart={replay}
          />
          <div class="line choices">
            <Field group label={tr('Tốc độ')}>
              <Segmented
                field="test-speed"
                options={SPEEDS.map((offered) => [offered, speedLabel(offered)])}
                value={speed}
                onChange={(chosen) => choose({ speed: chosen })}
              />
            </Field>
            {musicSwitch}
          </div>
          <p class="hint">
            {tr(
              'Phát vào phiên THỬ riêng của phòng, tách khỏi phiên thật: không gửi lên máy chủ, không vào báo cáo (trừ khi bật Gồm phiên thử), widget hiện chữ THỬ. Quà, bình luận, lượt thích đi đúng đường của buổi live thật và tính theo quà riêng, quà Group hiện tại của phòng; quãng nghỉ dài hơn 30 giây được rút còn 30 giây.',
            )}
          </p>
        </>
      ) : (
        <>
          <p class="hint">
            {tr(
              'Khách ảo vào phòng, tặng quà (có combo), bình luận (có từ khóa bình chọn của phòng), thả tim, theo dõi và chia sẻ như một buổi live thật, vào phiên THỬ riêng của phòng.',
            )}
          </p>
          <div class="figures">
            {SIM.map((figure) => (
              <Field key={figure.key} label={tr(figure.label)} hint={'hint' in figure && tr(figure.hint)}>
                <Input
                  type="number"
                  field={figure.key}
                  min={figure.min}
                  max={figure.max}
                  step={1}
                  value={typed[figure.key]}
                  onInput={(text) => setTyped({ ...typed, [figure.key]: text })}
                />
              </Field>
            ))}
          </div>
          <div class="line choices">
            <Field group label={tr('Quà được tặng')}>
              <Segmented<TestChoices['pool']>
                field="test-pool"
                options={[
                  ['room', tr('Quà riêng của phòng')],
                  ['popular', tr('Mọi quà phổ biến')],
                ]}
                value={pool}
                onChange={(chosen) => choose({ pool: chosen })}
              />
            </Field>
            {musicSwitch}
          </div>
          <PoolLine ctx={ctx} pool={pool} />
        </>
      )}
    </Dialog>
  );
}

/**
 * Returns early for the three states without rows, in this order: still reading, failed, empty.
 * The order matters because a failure also comes with an empty list. A single click selects, a
 * double click starts at once.
 */
function RecordingList({
  ctx,
  recordings,
  selected,
  onSelect,
  onStart,
}: {
  ctx: LivePageContext;
  recordings: Recordings;
  selected: ListedRecording | undefined;
  onSelect(file: string): void;
  onStart(file: string): void;
}) {
  if (!recordings) return <Empty icon="🎞">{tr('Đang đọc các buổi đã ghi…')}</Empty>;
  // Compared with undefined, so that even an empty message counts as a failure.
  if (recordings.error !== undefined)
    return <Empty icon="🎞">{tr('Không đọc được các buổi đã ghi: {0}', [errorText(recordings.error)])}</Empty>;
  if (recordings.list.length === 0) {
    return (
      <Empty icon="🎞">
        {tr('PC này chưa ghi buổi live nào. Mỗi lần thu quà thật, Tolvrin ghi lại mọi sự kiện để phát lại ở đây.')}
      </Empty>
    );
  }
  // The header has six cells, the first one blank above the radio buttons, to match the six cells
  // of a row. The checked row comes from selected, so one is marked before anything has been
  // clicked.
  return (
    <div class="recordings" role="radiogroup" aria-label={tr('Buổi đã ghi')}>
      <div class="hint" aria-hidden="true">
        <span />
        <span>{tr('Buổi live')}</span>
        <span>{tr('Thời lượng')}</span>
        <span>{tr('Quà')}</span>
        <span>{tr('Bình luận')}</span>
        <span>{tr('Người xem')}</span>
      </div>
      {recordings.list.map(({ file, startedAt, account, roomId, roomName, durationMs, gifts, comments, viewers }) => (
        <label key={file} title={file} onDblClick={() => onStart(file)}>
          <input type="radio" name="recording" checked={file === selected?.file} onChange={() => onSelect(file)} />
          <span class="cut">
            <strong>{startedAt ? dateTime(startedAt) : '—'}</strong>
            <small class="hint cut">
              {[`@${account ?? '?'}`, roomName || (roomId === ctx.getRoomId() && ctx.getRoom().name)]
                .filter(Boolean)
                .join(' · ')}
            </small>
          </span>
          <span>{span(durationMs)}</span>
          <span>{num(gifts)}</span>
          <span>{num(comments)}</span>
          <span>{num(viewers)}</span>
        </label>
      ))}
    </div>
  );
}

/** The gifts that the generated viewers will send. */
function PoolLine({ ctx, pool }: { ctx: LivePageContext; pool: TestChoices['pool'] }) {
  const { giftDancers, gameplayGifts } = ctx.snap().config;
  // A gift that is both assigned to a Dancer and a gameplay gift counts once: keys 1 and 2 with
  // gameplay gifts 2 and 3 give three ids.
  const ids = [...new Set([...Object.keys(giftDancers), ...gameplayGifts.map(({ giftId }) => giftId)])];
  // Without gifts of its own a room has nothing to draw from in this pool. The popular pool gets
  // no warning, since it adds gifts from outside the room.
  if (pool === 'room' && ids.length === 0) {
    return (
      <div class="gift-chips">
        <Badge tone="warn">{tr('Phòng chưa có quà nào để giả lập; chọn Mọi quà phổ biến hoặc gán quà riêng.')}</Badge>
      </div>
    );
  }
  return (
    <div class="gift-chips">
      {ids.slice(0, PICTURED_GIFTS).map((id) => {
        // The name may be unknown; the title then shows the id alone.
        const name = ctx.giftInfo(id)?.name;
        return <GiftIcon key={id} src={ctx.iconUrl(id)} name={name} title={name ? `${name} · #${id}` : `#${id}`} />;
      })}
      <span class="hint">
        {pool === 'room'
          ? tr('{0} quà riêng và quà Group của phòng.', [ids.length])
          : tr('{0} quà của phòng cùng tối đa 20 quà TikTok phổ biến ở nhiều mức giá.', [ids.length])}
      </span>
    </div>
  );
}
