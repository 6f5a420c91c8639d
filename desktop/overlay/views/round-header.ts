import type { RoundView } from '../../../common/live/overlay-state.ts';
import { el } from '../elements.ts';
import { whenChanged } from '../parts.ts';
import { countdown } from '../ticking.ts';
import type { WidgetState } from '../view.ts';

interface HeaderOptions {
  hasHeader: boolean;
  /** In the middle; a running round shows its clock alone. */
  isCentred?: boolean;
}

/** Answers how to draw the round and its time above a board; nothing when there is nothing to say. */
export function createRoundHeader({ hasHeader, isCentred = false }: HeaderOptions) {
  const draw = whenChanged(({ round, simulated }: Pick<WidgetState, 'round' | 'simulated'>) => {
    const parts = round && hasHeader ? roundParts(round, isCentred) : [];
    if (simulated) parts.unshift(testBadge());
    return parts.length > 0 ? [el('div', isCentred ? 'header center' : 'header', ...parts)] : [];
  });
  return ({ round, simulated }: WidgetState): HTMLElement[] => draw({ round, simulated });
}

export interface GameHead {
  simulated: boolean;
  title: string;
  /** Null while no clock runs. */
  endsAt: number | null;
  /** What stands in the clock's place then. */
  status: string;
}

/** What is played, and its time, above the widget of a format. */
export function gameHeader({ simulated, title, endsAt, status }: GameHead): HTMLElement {
  const head = el('div', 'header center', ...(simulated ? [testBadge()] : []), el('span', 'round', title));
  if (endsAt !== null) head.append(countdown(el('span', 'clock'), endsAt));
  else if (status) head.append(el('span', 'clock ended', status));
  return head;
}

/** Marks what a test session shows. */
export function testBadge(): HTMLElement {
  return el('span', 'test-badge', 'THỬ');
}

function roundParts({ number, endedAt, endsAt }: RoundView, isCentred: boolean): HTMLElement[] {
  const name = el('span', 'round', `VÒNG ${number}`);
  if (endedAt !== null) return [name, el('span', 'clock ended', 'KẾT THÚC')];
  const clock = endsAt === null ? [] : [countdown(el('span', 'clock'), endsAt)];
  if (!isCentred) return [name, ...clock];
  return clock.length > 0 ? [el('span', 'rt', 'RT'), ...clock] : [];
}
