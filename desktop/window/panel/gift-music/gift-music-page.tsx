/*
 * Draws the page on which the MC sets what music a gift starts, as three cards: short tracks, big
 * gifts and full performances. All three work on one shared draft of the room's gift music
 * settings, so a refused value in one card also holds back what was changed in another. Number
 * fields pass through readFigure on their way into the draft, and the whole set passes through
 * sentSettings on its way out. Each card also shows its table of explanations.
 */
import type { GiftMusicSettings } from '../../../../common/live/gift-music.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Button, Field, Input, Select, Toggle } from '../../kit/control-views.tsx';
import { bounds } from '../../kit/controls.ts';
import { Badge, Card, Icon } from '../../kit/views.tsx';
import type { LivePage, LivePageContext } from '../context.ts';
import type { Draft } from '../drafts/drafts.ts';
import { PageFrame } from '../parts/page-frame.tsx';
import { autoplay } from '../stored-choices.ts';
import { BIG_GIFTS, type Explanation, PERFORMANCES, SHORT_TRACKS } from './explanations.ts';
import { FIGURE_RANGES, type Figure, LEVELS, rangeText, readFigure, sentSettings } from './levels.ts';

interface Editing {
  ctx: LivePageContext;
  rules: Draft<GiftMusicSettings>;
}

/** What music a gift starts. Every sound is a pad of the gifts' dock. */
export function createGiftMusicPage(ctx: LivePageContext): LivePage {
  // The patch carries the complete settings and not just the changed field. On the way out
  // sentSettings lowers minDiamonds to bigMin when it is higher: 350 with big gifts from 200 is
  // sent as 200.
  const rules = ctx.drafts().part('rules', {
    stored: ({ config }) => config.giftMusic,
    patch: (settings) => ({ giftMusic: sentSettings(settings) }),
    saved: tr('Đã lưu nhạc theo quà.'),
  });
  return {
    render: () => (
      <PageFrame class="gift-music" icon="🎵" title={tr('Nhạc theo quà')} hint={tr('Mỗi phòng một bộ cài đặt riêng.')}>
        <ShortTracks ctx={ctx} rules={rules} />
        <BigGifts ctx={ctx} rules={rules} />
        <Performances ctx={ctx} rules={rules} />
      </PageFrame>
    ),
  };
}

/**
 * The warning depends on the stored autoplay choice, which is not part of the room's settings or
 * of this draft. The fields stay open while it is off, so the rules can be prepared beforehand.
 */
function ShortTracks({ ctx, rules }: Editing) {
  // Used twice, as the label one sees and as the accessible name of the select inside the pad
  // list.
  const cutSound = tr('Tiếng ngắt khi Dancer khác chen vào');
  return (
    <Card title={tr('Nhạc 15s · quà dưới mức quà lớn')}>
      {!autoplay.get() && (
        <Badge tone="error">
          {tr('Tự phát nhạc theo quà đang TẮT (hộp kết nối ở trang Vận hành): các luật dưới đây chưa chạy.')}
        </Badge>
      )}
      <Explained rows={SHORT_TRACKS} />
      <div class="music-fields">
        <Field
          label={tr('Quà dưới mức này không phát nhạc 15s (kim cương)')}
          hint={tr(
            'Tính theo giá một món. Quà rẻ hơn vẫn tính điểm bình thường, chỉ không phát nhạc. 0 = quà nào cũng phát.',
          )}
        >
          <FigureInput rules={rules} figure="minDiamonds" />
        </Field>
        <Field
          label={tr('Nghe tối thiểu trước khi ngắt (giây)')}
          hint={tr('Bài 15s phát ít nhất chừng này giây rồi mới bị Dancer khác chen vào. 0 = chuyển ngay.')}
        >
          <FigureInput rules={rules} figure="cutAfterSec" />
        </Field>
        <Field
          group
          label={cutSound}
          hint={tr(
            'Chọn một ô của bảng Hiệu ứng quà tặng (trang Âm thanh). Tiếng dài hơn 8 giây sẽ bị cắt để chuyển nhạc.',
          )}
        >
          <PadList ctx={ctx} label={cutSound} none={tr('Không có tiếng ngắt')} {...rules.choice('cutPadId')} />
        </Field>
      </div>
      {ctx.giftPads().length === 0 && (
        <p class="hint no-sounds">
          {tr('Bảng Hiệu ứng quà tặng (trang Âm thanh) chưa có âm nào. Thả tệp âm vào bảng đó rồi quay lại chọn.')}
        </p>
      )}
    </Card>
  );
}

function BigGifts({ ctx, rules }: Editing) {
  // Replaces the whole array, because the draft takes changes by property. The copy keeps the
  // draft's current value untouched, and the tuple type holds it at three places, one for each
  // entry of LEVELS.
  const choosePad = (at: number, padId: string) => {
    const bigPads: [string, string, string] = [...rules.value.bigPads];
    bigPads[at] = padId;
    rules.set({ bigPads });
  };
  return (
    <Card title={tr('Tiếng hiệu ứng quà lớn · tính theo giá một món')}>
      <ol class="levels">
        {LEVELS.map((level, at) => {
          // Names and field ids count from 1, the array from 0: level 2 is the field bigPad-2 and
          // is kept in bigPads[1]. The range beside it is worked out from the draft, so it follows
          // the typing before anything is saved.
          const name = tr('Mức {0}', [at + 1]);
          return (
            <li key={level}>
              <strong>{name}</strong>
              <span class="hint">{tr('từ')}</span>
              <FigureInput rules={rules} figure={level} label={name} />
              <span data-role="range">{rangeText(rules.value, level)}</span>
              <PadList
                ctx={ctx}
                field={`bigPad-${at + 1}`}
                label={name}
                none={tr('Không có tiếng')}
                value={rules.value.bigPads[at] ?? ''}
                onChange={(padId) => choosePad(at, padId)}
              />
            </li>
          );
        })}
      </ol>
      <Toggle {...rules.choice('bigLoop')}>{tr('Lặp tiếng hiệu ứng tới khi MC chọn bài')}</Toggle>
      <p class="hint">
        {tr('Giá tính theo kim cương của một món. Mức 1 cũng là mức bắt đầu của quà lớn: quà dưới mức này là quà 15s.')}
      </p>
      <Explained rows={BIG_GIFTS} />
    </Card>
  );
}

function Performances({ ctx, rules }: Editing) {
  // catchUp is a boolean shown as a list of two choices, so that each outcome can be spelled out.
  // It counts only for gifts kept out by the lock; with the lock off the list is disabled but the
  // choice is kept.
  const { lock, catchUp } = rules.value;
  const applause = tr('Vỗ tay khi hết bài');
  return (
    <Card title={tr('Biểu diễn toàn bài')}>
      <Explained rows={PERFORMANCES} />
      <Toggle {...rules.choice('lock')}>{tr('Khóa bài biểu diễn: quà 15s không chen vào được')}</Toggle>
      <div class="music-fields">
        <Field
          label={tr('Quà 15s tới trong lúc biểu diễn (khi bật khóa)')}
          hint={tr(
            'Phát bù: sau tiếng vỗ tay, Dancer được tặng sau cùng nhảy các bài 15s của số quà tới trong lúc đó.',
          )}
        >
          <Select
            field="catchUp"
            disabled={!lock}
            options={[
              ['skip', tr('Không phát bù')],
              ['play', tr('Hết bài thì phát nhạc 15s của Dancer được tặng sau cùng')],
            ]}
            value={catchUp ? 'play' : 'skip'}
            onChange={(choice) => rules.set({ catchUp: choice === 'play' })}
          />
        </Field>
        <Field
          group
          label={applause}
          hint={tr('Chọn một ô của bảng Hiệu ứng quà tặng. Tiếng vỗ tay phát hết, không bị cắt.')}
        >
          <PadList ctx={ctx} label={applause} none={tr('Không vỗ tay')} {...rules.choice('clapPadId')} />
        </Field>
      </div>
    </Card>
  );
}

/**
 * The rows arrive untranslated, and tr looks up both halves at each drawing.
 */
function Explained({ rows }: { rows: Explanation }) {
  return (
    <dl class="explained">
      {rows.map(([when, then]) => (
        <div key={when}>
          <dt>{tr(when)}</dt>
          <dd>{tr(then)}</dd>
        </div>
      ))}
    </dl>
  );
}

function FigureInput({ rules, figure, label }: Pick<Editing, 'rules'> & { figure: Figure; label?: string }) {
  // Turns the typed text into a change of this one figure. What reaches the draft is already
  // inside the range: 20 typed as the seconds before a cut becomes 15. Whether the three levels
  // rise is not checked here.
  const typed = rules.typed(rules.value[figure], (text) => ({ [figure]: readFigure(figure, text) }));
  return <Input type="number" field={figure} aria-label={label} {...bounds(FIGURE_RANGES[figure])} {...typed} />;
}

/** One of the dock's sounds or none, and a way to hear it. A pad that has left the dock stays chosen until the MC picks another. */
function PadList({
  ctx,
  field,
  label,
  none,
  value,
  onChange,
}: Pick<Editing, 'ctx'> & {
  field: string;
  label: string;
  none: string;
  value: string;
  onChange(padId: string): void;
}) {
  // The list of pads is read at each drawing, so sounds added to the dock or taken off it show up
  // in the lists without a reload.
  const pads = ctx.giftPads();
  const isOnDock = pads.some(({ id }) => id === value);
  // A new array, so the entry that may be pushed next doesn't end up in the dock's own list.
  const options = [{ id: '', label: none }, ...pads];
  // Without this entry the select would have no option for the stored id and couldn't show what is
  // really set. A stored 'gone' with an empty dock gives two entries: none, and the deleted pad.
  if (value && !isOnDock) options.push({ id: value, label: tr('(ô hiệu ứng đã bị xóa)') });
  // The button plays the sound now chosen, saved or not. With no sound chosen, or one that has
  // left the dock, there is nothing to play and the MC is told to choose one first.
  return (
    <div class="pad-list">
      <Select
        field={field}
        aria-label={label}
        options={options.map((pad) => [pad.id, pad.label])}
        value={value}
        onChange={onChange}
      />
      <Button
        action={`listen-${field}`}
        title={tr('Phát âm đang chọn (nhạc đang phát sẽ dừng)')}
        onClick={() => (isOnDock ? ctx.playPad(value) : ctx.toast('Chọn một âm trước.', true))}
      >
        <Icon name="play" />
        {tr('Nghe thử')}
      </Button>
    </div>
  );
}
