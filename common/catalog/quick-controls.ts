import type { Entry } from './catalog.ts';

export const quickControls: readonly Entry[] = [
  // The floating window
  ['Điều khiển Tolvrin', 'Tolvrin controls', 'Tolvrin 控制台'],
  // The gifts dock
];
