import type { Entry } from './catalog.ts';

export const companyServer: readonly Entry[] = [
  // The owner's page
  ['Tolvrin · Chủ quản trị', 'Tolvrin · Owner admin', 'Tolvrin · 管理员'],
  // The console of the launcher
];
