/*
 * Ties the filters, the session list and the download buttons of the owner's page to the server's
 * report routes. Every action goes through `run`, which shows a failure in the status line, and
 * fetches through `request`, which adds the key and turns a refusal into an error. A loaded list
 * goes to showSessions, whose rows lead on to loadReport. That one remembers the session on
 * display, and the gift download takes its session from there.
 */
import { connectionLost } from '../../common/connection-lost.ts';
import { errorMessage } from '../../common/error-message.ts';
import { byId } from '../../common/page/by-id.ts';
import { isRecord } from '../../common/record-checks.ts';
import { reportDay } from './report-days.ts';
import { MAX_LISTED, type SessionReport, type SessionRow } from './report-records.ts';
import { roomOf, showReport, showSessions } from './report-views.page.ts';

const KEY_ITEM = 'owner-key';

/** Runs the owner's report page. The key is kept for as long as the tab is open. */
export function startReports(): void {
  const key = byId('key', HTMLInputElement);
  const from = byId('from', HTMLInputElement);
  const to = byId('to', HTMLInputElement);
  const room = byId('room', HTMLSelectElement);
  const status = byId('status');

  /** Names by id, of every room met so far: a period or a filter that lacks one doesn't take it from the choice. */
  const rooms = new Map<string, string>();
  // Changes only together with the report on display, so the gift download fits what the owner
  // sees and not a row whose answer is still awaited.
  let shown: SessionRow | null = null;
  /** A slow answer must not replace that of a later question. */
  const asked = { list: 0, report: 0 };

  // `2026-03-01` becomes `ngày 01/03/2026`. An empty field stays empty, so that the fallback words
  // in loadSessions apply.
  const dayOf = ({ value }: HTMLInputElement) => value && `ngày ${value.split('-').reverse().join('/')}`;
  const days = () => `from=${from.value}&to=${to.value}`;
  const sessionRoute = ({ id }: SessionRow) => `sessions/${encodeURIComponent(id)}`;

  function say(text: string, kind: '' | 'warn' | 'error' = ''): void {
    status.textContent = text;
    status.className = kind;
  }

  function run(action: () => Promise<void>): void {
    // Only an error is cleared. The warning that the list was cut stays while reports are opened
    // from it.
    if (status.classList.contains('error')) say('');
    action().catch((error) => say(errorMessage(error), 'error'));
  }

  async function request(route: string): Promise<Response> {
    const ownerKey = key.value.trim();
    if (!ownerKey) throw new Error('Nhập khóa chủ quản trị.');
    // No header can carry such letters, so no server has such a key.
    if (/[\u0100-\uffff]/.test(ownerKey)) throw new Error('Cần khóa chủ quản trị.');
    withStorage((storage) => storage.setItem(KEY_ITEM, ownerKey));
    const headers = { Authorization: `Bearer ${ownerKey}` };
    const response = await fetch(`/api/admin/live/${route}`, { headers }).catch(connectionLost);
    if (response.ok) return response;
    // A failed answer need not be JSON, for instance when a proxy sent it. The status number is
    // shown then, as in `Lỗi 502`.
    const answer: unknown = await response.json().catch(() => null);
    throw new Error((isRecord(answer) && typeof answer.error === 'string' && answer.error) || `Lỗi ${response.status}`);
  }

  async function loadSessions(): Promise<void> {
    const turn = ++asked.list;
    say('Đang tải…');
    // Put together before the wait, so it names the filters that were asked for even if the fields
    // change meanwhile.
    const listed = `Từ ${dayOf(from) || 'đầu'} đến ${dayOf(to) || 'nay'} · ${room.selectedOptions[0]?.text}`;
    const filter = room.value && `&room=${encodeURIComponent(room.value)}`;
    const { sessions }: { sessions: SessionRow[] } = await (await request(`sessions?${days()}${filter}`)).json();
    // Of two quick questions the first has turn 1 and the second 2. If the first answer comes
    // last, 1 is no longer the current number and it is dropped.
    if (turn !== asked.list) return;
    for (const session of sessions) rooms.set(session.room_id, roomOf(session));
    // Read before the options are removed, because removing the selected one changes the value.
    // Setting the length to 1 keeps just the page's own first option.
    const chosen = room.value;
    room.length = 1;
    for (const [id, name] of rooms) room.add(new Option(name, id, false, id === chosen));
    byId('listed').textContent = listed;
    showSessions(sessions, (session) => run(() => loadReport(session)));
    const most = MAX_LISTED.toLocaleString('vi-VN');
    // Exactly 2000 rows count as cut, since the answer doesn't tell whether there were more.
    if (sessions.length < MAX_LISTED) say(`Đã tải ${sessions.length} phiên.`);
    else say(`Chỉ hiện và cộng ${most} phiên mới nhất. Hãy chọn khoảng ngắn hơn, hoặc tải tổng hợp.`, 'warn');
  }

  async function loadReport(session: SessionRow): Promise<void> {
    const turn = ++asked.report;
    const report: SessionReport = await (await request(sessionRoute(session))).json();
    if (turn !== asked.report) return;
    shown = report.session;
    showReport(report);
  }

  async function download(route: string, name: string): Promise<void> {
    const href = URL.createObjectURL(await (await request(route)).blob());
    Object.assign(document.createElement('a'), { href, download: name }).click();
    // The click only begins the download; taking the address back at once could break it off.
    setTimeout(() => URL.revokeObjectURL(href), 5000);
  }

  async function downloadGifts(): Promise<void> {
    if (!shown) return;
    // Keeps letters, combining marks, digits, `_` and `-`, and turns each run of others into one
    // dash: `Phòng A/B` becomes `Phòng-A-B`.
    const name = roomOf(shown).replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '-');
    const day = new Date(shown.started_at).toISOString().slice(0, 10);
    await download(`${sessionRoute(shown)}/gifts.csv`, `qua-${name}-${day}.csv`);
  }

  byId('filters').addEventListener('submit', (event) => {
    // Without this the browser would send the form itself and load the page anew.
    event.preventDefault();
    run(loadSessions);
  });
  byId('summary').addEventListener('click', () =>
    run(() => download(`summary.csv?${days()}`, `tong-hop-dancer-${from.value}_${to.value}.csv`)),
  );
  byId('gifts-csv').addEventListener('click', () => run(downloadGifts));

  key.value = withStorage((storage) => storage.getItem(KEY_ITEM)) ?? '';
  from.value = reportDay(Date.now());
  to.value = from.value;
  if (key.value) run(loadSessions);
  else key.focus();
}

/** A browser may forbid the storage; the key is then typed each time. */
function withStorage<Result>(use: (storage: Storage) => Result): Result | null {
  try {
    // Merely reading `sessionStorage` can throw, so it has to happen inside the try.
    return use(sessionStorage);
  } catch {
    return null;
  }
}
