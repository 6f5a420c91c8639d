import type { ComponentChildren } from 'preact';
import { type ExtrasSettings, TOOL_LIMITS } from '../../../../common/live/extras-settings.ts';
import { tr } from '../../../../common/texts/i18n.ts';
import { Field, Input } from '../../kit/control-views.tsx';
import { wholeOf } from '../../kit/controls.ts';
import type { Draft, Drafts } from '../drafts/drafts.ts';
import type { Snapshot } from '../live-feed.ts';

/** One of the tools that run beside a game: what stands in its two cards. */
export interface Tool {
  draft: Pick<Draft<object>, 'key' | 'drop'>;
  /** The size to give its widget's source. */
  size: string;
  settings(snapshot: Snapshot): ComponentChildren;
  run(snapshot: Snapshot): ComponentChildren;
}

/** A tool's settings are sent whole, and without those of the others. */
export function toolDraft<Key extends keyof ExtrasSettings>(drafts: Drafts, key: Key): Draft<ExtrasSettings[Key]> {
  return drafts.part(key, {
    stored: ({ config }) => config.extras[key],
    patch: (settings) => ({ extras: { [key]: settings } }),
    saved: tr('Đã lưu cấu hình.'),
  });
}

// Most of a tool's fields are saved after a pause in the typing, and not only when they are left: the preview beside them
// follows.

/** For an `Input` that edits a title or a label. */
export function textField<Key extends string>(draft: Edits<Key, string>, key: Key) {
  const { field, value, onChange } = draft.choice(key);
  return { field, value, onInput: onChange, maxLength: TOOL_LIMITS.text };
}

/** For an `Input` that edits a whole number. */
export function numberField<Key extends string>(draft: Edits<Key, number>, key: Key) {
  const { field, value, onChange } = draft.choice(key);
  return { field, value, type: 'number' as const, onInput: (text: string) => onChange(wholeOf(text)) };
}

interface Edits<Key, Value> {
  choice(key: NoInfer<Key>): { field: string; value: Value; onChange(value: Value): void };
}

export function TitleField({ draft }: { draft: Edits<'title', string> }) {
  return (
    <Field label={tr('Tiêu đề')}>
      <Input {...textField(draft, 'title')} />
    </Field>
  );
}

export function Bar({ percent, gold }: { percent: number; gold: boolean }) {
  return <progress class={gold ? 'gold' : undefined} max={100} value={percent} />;
}

/** A name and its figure, over their bar. */
export function BarRow({ label, figure, ...bar }: { label: string; figure: string; percent: number; gold: boolean }) {
  return (
    <div class="bar-row">
      <span>{label}</span>
      <b>{figure}</b>
      <Bar {...bar} />
    </div>
  );
}

/** What stands in for viewers; never in a real live. */
export function TestRow({ session, children }: Pick<Snapshot, 'session'> & { children: ComponentChildren }) {
  if (!session?.simulated) return null;
  return (
    <div class="line test-row">
      <span class="hint">{tr('Thử:')}</span>
      {children}
    </div>
  );
}
