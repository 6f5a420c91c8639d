/*
 * Builds the table rows, figures and round tables of the report page from the server's answers.
 * showSessions and showReport each replace what their places on the page held before, so they can
 * be called again and again. Both work through the helpers further down, which all end in
 * `element`. It adds strings as text nodes, so a nickname with `<` in it stays text. A picked
 * session leaves through the onPick callback; nothing else is kept here between calls.
 */
import { type RoundTexts, roundText } from '../../common/live/round-modes.ts';
import { byId } from '../../common/page/by-id.ts';
import type { DancerTotals, SessionReport, SessionRow } from './report-records.ts';

const MODES: RoundTexts = {
  free: 'Vòng',
  duel: 'Duel',
  'duel-revive': 'Duel · hồi sinh',
  solo: 'Solo',
  'solo-fever': 'Solo · Fever',
  multipk: 'multipk',
  'tu-do': 'tu-do',
  giai: 'giai',
};

/**
 * Shared gifts leave fractions: a third of 10 units is shown as 3,33.
 */
const numbers = new Intl.NumberFormat('vi-VN', { maximumFractionDigits: 2 });

/**
 * An empty name counts as missing too, hence `||` and not `??`.
 */
export function roomOf(session: SessionRow): string {
  return session.room_name || session.room_id;
}

/** Draws the list and its figures. */
export function showSessions(sessions: readonly SessionRow[], onPick: (session: SessionRow) => void): void {
  const list = byId('sessions');
  const rows = sessions.map((session) => {
    const { started_at, ended_at, account, units, diamonds, pending_count, uploaded_at } = session;
    // Strings and numbers get their plain cells from `row`; only cells with a class of their own
    // are made here. The order is that of the table's columns.
    const line = row(
      timeCell(started_at),
      ended_at === null ? element('td', '', element('span', 'live', 'Đang live')) : timeCell(ended_at),
      roomOf(session),
      `@${account}`,
      units,
      diamonds,
      element('td', pending_count > 0 ? 'num warn' : 'num', numbers.format(pending_count)),
      element('td', 'time muted', time(uploaded_at)),
    );
    line.className = 'pick';
    // A table row takes no keyboard focus by itself. With this, and Enter passed on as a click,
    // the keyboard marks and picks a row just as the mouse does.
    line.tabIndex = 0;
    line.addEventListener('click', () => {
      // The rows are read from the list at the time of the click, so exactly one of them ends up
      // marked.
      for (const other of list.children) other.classList.toggle('active', other === line);
      onPick(session);
    });
    line.addEventListener('keydown', ({ key }) => key === 'Enter' && line.click());
    return line;
  });
  // The 8 is the number of cells in a session's row above; a new column must change both.
  const none = Object.assign(element('td', 'muted', 'Không có phiên trong khoảng này.'), { colSpan: 8 });
  list.replaceChildren(...(rows.length > 0 ? rows : [row(none)]));

  // Adds up only the rows it was given. When the server has cut the list, the figures are those of
  // the listed sessions, not of the whole period.
  const sum = (field: 'units' | 'diamonds' | 'pending_count') => sessions.reduce((all, one) => all + one[field], 0);
  showFigures('kpis', {
    Phiên: sessions.length,
    Quà: sum('units'),
    'Kim cương': sum('diamonds'),
    'Chờ gán': sum('pending_count'),
  });
}

export function showReport({ session, dancers, rounds, viewers, giftTypes, adjustments }: SessionReport): void {
  const fill = (id: string, rows: HTMLElement[]) => byId(id).replaceChildren(...rows);
  // An adjustment may name a Dancer who is not among the totals; her id is shown then.
  const nameOf = (id: string) => dancers.find(({ dancerId }) => dancerId === id)?.name ?? id;
  byId('detail-title').textContent = `${roomOf(session)} · @${session.account} · ${time(session.started_at)}`;
  showFigures('detail-kpis', {
    'Bản ghi quà': session.gift_count,
    Quà: session.units,
    'Kim cương': session.diamonds,
    'Chờ gán': session.pending_count,
    'Máy gửi': session.device || '—',
  });
  fill('dancers', dancers.map(dancerRow));
  fill(
    'viewers',
    viewers.map((viewer) => row(viewer.nickname || viewer.unique_id || viewer.user_id, viewer.units, viewer.diamonds)),
  );
  fill(
    'gifttypes',
    giftTypes.map((type) => row(type.gift_name || '—', type.gift_id, type.units, type.diamonds)),
  );
  fill(
    'adjustments',
    adjustments.map(({ at, dancer_id, points, reason }) => row(timeCell(at), nameOf(dancer_id), points, reason ?? '')),
  );
  fill('rounds', rounds.length > 0 ? rounds.map(roundView) : [element('p', 'muted', 'Phiên này không có vòng chơi.')]);
  const detail = byId('detail');
  // Must come before the scrolling, as a hidden element has no place on the page to scroll to.
  detail.hidden = false;
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
  detail.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth' });
}

function roundView({ mode, number, started_at, ended_at, dancers }: SessionReport['rounds'][number]): HTMLElement {
  const end = ended_at === null ? 'chưa kết thúc' : time(ended_at);
  // A mode for which there is no text is shown as it was stored, followed by the round's number.
  const name = element('b', '', `${roundText(MODES, mode) ?? mode} ${number}`);
  // These four titles stand over the cells of dancerRow after the name: units, diamonds,
  // adjustments, total. The order must be the same in both.
  const sums = ['Quà', 'Kim cương', 'Thưởng / phạt', 'Tổng điểm'].map((title) => element('th', 'num', title));
  const head = element('thead', '', row(element('th', '', 'Dancer'), ...sums));
  const table = element('table', '', head, element('tbody', '', ...dancers.map(dancerRow)));
  const summary = element('summary', '', name, ` · ${time(started_at)} → ${end}`);
  return element('details', '', summary, element('div', 'scroll whole', table));
}

function dancerRow({ name, units, diamonds, adjustPoints, total }: DancerTotals): HTMLElement {
  return row(name, units, diamonds, adjustPoints, element('td', 'num total', numbers.format(total)));
}

function showFigures(id: string, figures: Record<string, number | string>): void {
  const views = Object.entries(figures).map(([label, value]) => {
    // Numbers are formatted; text, such as the name of a device, is taken as it is and gets a
    // class of its own.
    const figure = typeof value === 'number' ? element('dd', '', numbers.format(value)) : element('dd', 'word', value);
    return element('div', '', element('dt', '', label), figure);
  });
  byId(id).replaceChildren(...views);
}

function row(...cells: (string | number | HTMLElement)[]): HTMLElement {
  const views = cells.map((cell) => {
    if (typeof cell === 'number') return element('td', 'num', numbers.format(cell));
    // A ready element must already be a cell, since it goes into the row without a wrapper.
    return typeof cell === 'string' ? element('td', '', cell) : cell;
  });
  return element('tr', '', ...views);
}

function timeCell(at: number): HTMLElement {
  return element('td', 'time', time(at));
}

function time(at: number): string {
  // With `h23` midnight reads 00 and not 24.
  return new Date(at).toLocaleString('vi-VN', { hourCycle: 'h23' });
}

function element(tag: string, className: string, ...children: (string | Node)[]): HTMLElement {
  const made = document.createElement(tag);
  if (className) made.className = className;
  made.append(...children);
  return made;
}
