import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { Button } from '../../kit/control-views.tsx';
import { joined } from '../../kit/elements.ts';
import { PersonName } from '../../kit/person-name.tsx';
import type { Snapshot } from '../live-feed.ts';
import { useRedrawIn } from './clock.tsx';
import type { Control } from './next-action.ts';

/** Where a way of playing is run from. It keeps what the MC has picked itself, so that the state line can press for her. */
export interface ControlArea {
  /** `controls`: the buttons that the view shows, in its order. The next action is one of them. */
  draw(snapshot: Snapshot): { view: ComponentChildren; controls: readonly Control[] };
  /** Another room is open. */
  reset?(): void;
}

/** What a hand needs that is on its way to a button as it was. */
const SETTLE_MS = 1000;

/**
 * Whether `step` has taken the place of another a moment ago, often by itself: what stands there now can't be pressed yet.
 */
export function useSettling(step: string): boolean {
  const shown = useRef({ step, settlesAt: 0 });
  if (shown.current.step !== step) shown.current = { step, settlesAt: performance.now() + SETTLE_MS };
  const leftMs = shown.current.settlesAt - performance.now();
  useRedrawIn(leftMs > 0 ? leftMs : null);
  return leftMs > 0;
}

export function ControlButton({ control, class: className = '' }: { control: Control; class?: string }) {
  const { action, label, person = '', tone = '', disabled, title, run } = control;
  // One step follows the other in one place: neither the second half of a double click, nor a press that began on the step
  // before, may take the next.
  return (
    <Button
      key={action}
      action={action}
      class={joined(tone, className)}
      disabled={disabled}
      title={title}
      onClick={({ detail }) => detail < 2 && run()}
    >
      <span>
        {label.slice(0, label.length - person.length)}
        {person && <PersonName name={person} />}
      </span>
    </Button>
  );
}
