/*
 * Checks the reports from upload to answer, mostly over HTTP and, where many sessions or exact
 * timing matter, on a store directly. `gift` and `upload` build a valid session that the tests
 * vary, and reportServer stores the unvaried one before a test goes on. The expected figures
 * follow from those defaults, so a change to them changes the sums in nearly every assertion.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import type { SessionExport, UploadedGift } from '../../common/live/session-export.ts';
import { OWNER_KEY, testServer } from '../testing/serve.ts';
import { createLiveStore } from './live-store.ts';
import type { SessionReport, SessionRow } from './report-records.ts';

/**
 * Half an hour before midnight in Vietnam. The default session lasts an hour and so touches two
 * report days, while its three gifts, 1 to 3 seconds in, all belong to the first.
 */
const START = Date.parse('2026-03-01T23:30:00+07:00');
const OWNER = { Authorization: `Bearer ${OWNER_KEY}` };

/**
 * Null weights make a gift that still waits for its allocation. An empty object is something else:
 * an allocation without parts, which the server refuses.
 */
function gift(id: number, weights: Record<string, number> | null, more: Partial<UploadedGift> = {}): UploadedGift {
  const parts = Object.entries(weights ?? {}).map(([dancerId, weight]) => ({ dancerId, weight }));
  // 40 diamonds and 80 points for a whole gift. Weights of 1 and 3 split that into 10 and 20 for
  // one Dancer, 30 and 60 for the other.
  const worth = { units: 4, diamondsEach: 10, pointsEach: 20 };
  return {
    id,
    at: START + id * 1000,
    userId: 'an',
    giftId: '5',
    ...worth,
    allocation: weights && { rule: 'manual', parts },
    ...more,
  };
}

function upload(more: Partial<SessionExport> = {}, session: Partial<SessionExport['session']> = {}): SessionExport {
  const times = { startedAt: START, endedAt: START + 3_600_000 };
  // The awkward values are deliberate test data: `__proto__` is a valid room id that would upset a
  // plain object used as a map, and the names hold an equals sign, a comma and quotes for the CSV
  // files.
  return {
    format: 1,
    session: { id: 'a:1', roomId: '__proto__', tiktokAccount: 'studio', source: 'euler-ws', ...times, ...session },
    dancers: [
      { id: 'lan', name: '=Lan' },
      { id: 'mai', name: 'Mai, "bé"' },
      { id: 'thu', name: 'Thu' },
    ],
    gifts: [gift(1, { lan: 1, mai: 3 }), gift(2, { lan: 1 }), gift(3, null)],
    rounds: [
      { id: 1, number: 1, mode: 'duel', startedAt: START, endedAt: START + 2000 },
      { id: 2, number: 2, mode: 'solo', startedAt: START + 2000, endedAt: null },
    ],
    adjustments: [{ id: 1, roundId: 2, dancerId: 'thu', points: -5, at: START }],
    ...more,
  };
}

async function reportServer(t: TestContext) {
  const { server, client } = await testServer(t);
  // The path stays `a:1` whatever the body says, which the test of mismatched ids makes use of.
  const put = (body: unknown) => client.refusal('PUT', '/api/live/sessions/a:1', body);
  const get = (route: string) => fetch(`${server.url}/api/admin/live/${route}`, { headers: OWNER });
  const report = async () => (await (await get('sessions/a%3A1')).json()) as SessionReport;
  assert.deepEqual(await put(upload()), [200, undefined]);
  return { client, put, get, report };
}

const totals = ({ dancers }: Pick<SessionReport, 'dancers'>) => dancers.map((d) => [d.name, d.diamonds, d.total]);

test('gifts count by their shares and in every round of their time; a later upload replaces all but names and gifts', async (t) => {
  const { put, report } = await reportServer(t);
  const first = await report();
  // Lan has 10 diamonds of the first gift and all 40 of the second. Thu has only her adjustment of
  // -5. The third gift waits and is in nobody's total.
  assert.deepEqual(totals(first), [
    ['=Lan', 50, 100],
    ['Mai, "bé"', 30, 60],
    ['Thu', 0, -5],
  ]);
  // The second gift comes at 2000 ms, where one round ends and the next begins, and counts in
  // both. The first gift is in the first round only, and the adjustment goes by its round id, not
  // its time.
  assert.deepEqual(first.rounds.map(totals), [
    totals(first).slice(0, 2),
    [
      ['=Lan', 40, 80],
      ['Thu', 0, -5],
    ],
  ]);
  // Three gifts of 40 diamonds: the waiting one is part of the session's sum.
  assert.deepEqual([first.session.diamonds, first.session.pending_count], [120, 1]);

  // Everybody is on break, one gift is shared otherwise and one has grown.
  const changed = [gift(1, { lan: 3, mai: 1 }), gift(3, null, { units: 9 })];
  await put(upload({ dancers: [], gifts: [...changed, gift(2, { lan: 1 })] }));
  const second = await report();
  // Lan now has 3 of 4 shares of the first gift, 30 diamonds, plus 40. The names are still there
  // although this upload had no dancers.
  assert.deepEqual(totals(second), [
    ['=Lan', 70, 140],
    ['Mai, "bé"', 10, 20],
    ['Thu', 0, -5],
  ]);
  // 4, 9 and 4 units at 10 diamonds each.
  assert.deepEqual(second.giftTypes, [{ gift_id: '5', gift_name: null, units: 17, diamonds: 170 }]);

  // The PC is put back to a backup, gives the ids of the lost gifts to new ones, and then gets its newest data back.
  const since = [2, 3].map((id) => gift(id, { thu: 1 }, { at: START + id * 60_000 }));
  const backup = changed.slice(0, 1);
  const kept = [];
  for (const gifts of [backup, [...backup, ...since], [...changed, gift(2, { lan: 1 })]]) {
    await put(upload({ gifts }));
    const { session, dancers } = await report();
    kept.push([session.gift_count, session.diamonds, session.pending_count, dancers[0]?.name]);
  }
  // The backup lacks two gifts, yet all 3 stay stored. The two new ones add 40 diamonds each, 170
  // to 250, although their ids were in use. The last upload brings nothing unknown and removes
  // nothing.
  assert.deepEqual(kept, [
    [3, 170, 1, '=Lan'],
    [5, 250, 1, 'Thu'],
    [5, 250, 1, 'Thu'],
  ]);
});

test('a refused upload leaves the stored copy as it was', async (t) => {
  const { put, report } = await reportServer(t);
  const before = await report();
  // One thing is wrong in each: the format, a missing allocation (only null means waiting), no
  // parts, zero units, and a product of 2^60 diamonds, beyond what a number holds exactly though
  // both factors pass alone.
  const invalid = [
    { ...upload(), format: 2 },
    { ...upload(), gifts: [{ ...gift(1, null), allocation: undefined }] },
    upload({ gifts: [gift(1, {})] }),
    upload({ gifts: [gift(1, null, { units: 0 })] }),
    upload({ gifts: [gift(1, null, { units: 2 ** 30, diamondsEach: 2 ** 30 })] }),
  ];
  for (const body of invalid) assert.deepEqual(await put(body), [400, 'Dữ liệu phiên không hợp lệ.']);
  assert.deepEqual(await put(upload({}, { id: 'b' })), [400, 'Mã phiên không khớp.']);
  // A repeated id passes the checks of the single gifts and fails only in the database. Gift 9
  // comes before it in the list, so the comparison below also shows that nothing of a failed
  // upload remains.
  assert.match(
    (await put(upload({ gifts: [gift(9, null), gift(2, { lan: 1 }), gift(2, { lan: 1 })] }))).join(),
    /^400,UNIQUE/,
  );
  assert.deepEqual(await report(), before);
});

test('a session may be larger than other requests, up to 64 MiB, whether it names its length or not', async (t) => {
  const { client } = await reportServer(t);
  const send = (mebibytes: number, headers = {}) =>
    client.uploadLong(mebibytes, {
      method: 'PUT',
      path: '/api/live/sessions/a:1',
      headers: { 'Content-Type': 'application/json', ...headers },
    });
  // The complaint about JSON shows that all 64 MiB were let in and reached the parser.
  assert.deepEqual(await send(64), [400, 'Invalid JSON body.']);
  assert.deepEqual(await send(65), [413, 'Phiên quá lớn.']);
  assert.deepEqual(await send(65, { 'Content-Length': 65 * 1024 * 1024 }), [413, 'Phiên quá lớn.']);
});

test('each route takes its own key alone', async (t) => {
  const { client } = await reportServer(t);
  // The GET without any key gets 405, so the method is judged before the key there; among the
  // owner's routes it is the other way round. `%E0` is no complete UTF-8 sequence and can't be
  // decoded.
  const cases = [
    ['PUT', '/api/live/sessions/a', OWNER, 401, 'A valid Bearer token is required.'],
    ['GET', '/api/live/sessions/a', {}, 405, 'Method not allowed.'],
    ['GET', '/api/admin/live/sessions', {}, 401, 'Cần khóa chủ quản trị.'],
    ['DELETE', '/api/admin/live/sessions/a:1', OWNER, 405, 'Method not allowed.'],
    ['GET', '/api/admin/live/sessions/%E0', OWNER, 404, 'Không tìm thấy phiên.'],
    ['GET', '/api/admin/live/other', OWNER, 404, 'Không tìm thấy báo cáo.'],
  ] as const;
  for (const [method, path, headers, ...refusal] of cases) {
    assert.deepEqual(await client.refusal(method, path, undefined, headers), refusal, path);
  }
  // With no owner key set, the page and its data answer alike, as if not turned on.
  const keyless = await testServer(t, { adminToken: undefined });
  for (const path of ['/admin/bao-cao', '/api/admin/live/sessions']) {
    assert.deepEqual(await keyless.client.refusal('GET', path), [
      404,
      'Trang quản trị chưa được bật trên máy chủ này.',
    ]);
  }
});

test('days are those of Vietnam, also within a live, and no cell of a download is a formula', async (t) => {
  const { get, put } = await reportServer(t);
  // The live runs from 23:30 to 00:30 and is found on both days. 31 February and `5/11/2026` are
  // no days and set no bound, `a b` is no room id and sets no filter, but `khac` could be one and
  // finds nothing.
  const listed = {
    'from=2026-03-01&to=2026-03-01': 1,
    'from=2026-03-02&to=2026-03-02&room=__proto__': 1,
    'from=2026-03-03': 0,
    'to=2026-02-28': 0,
    'from=2026-02-31': 1,
    'from=5/11/2026&room=a b': 1,
    'room=khac': 0,
  };
  for (const [query, count] of Object.entries(listed)) {
    const { sessions } = (await (await get(`sessions?${query}`)).json()) as { sessions: SessionRow[] };
    assert.equal(sessions.length, count, query);
  }
  // Decoded by way of a Buffer, because the `text` method of a response would drop the byte order
  // mark that the test looks for.
  const lines = async (route: string) =>
    Buffer.from(await (await get(route)).arrayBuffer())
      .toString()
      .split('\r\n');
  assert.deepEqual(await lines('summary.csv'), [
    '\ufeffPhòng,Dancer,Số phiên,Số quà,Kim cương,Điểm quà,Thưởng/phạt,Tổng điểm',
    "__proto__,'=Lan,1,5,50,100,0,100",
    '__proto__,"Mai, ""bé""",1,3,30,60,0,60',
    '__proto__,Thu,1,0,0,0,-5,-5',
    '',
  ]);
  // The skipped places are the heading and the second gift.
  const [, shared, , pending] = await lines('sessions/a:1/gifts.csv');
  assert.equal(shared, `2026-03-01 23:30:01,,,an,,5,4,10,40,80,"'=Lan + Mai, ""bé""",manual`);
  assert.equal(pending, '2026-03-01 23:30:03,,,an,,5,4,10,40,80,Chờ gán,');

  const midnight = START + 30 * 60_000;
  const { gifts, adjustments } = upload();
  // One gift and one adjustment fall in the last millisecond of 1 March, one of each in the first
  // of 2 March.
  for (const [index, at] of [midnight - 1, midnight].entries()) {
    gifts.push(gift(4 + index, { thu: 7, mai: 1 }, { at, units: 1 + index }));
    adjustments.push({ id: 2 + index, roundId: 1, dancerId: 'thu', points: 7 + index, at });
  }
  await put(upload({ gifts, adjustments }));
  // Thu has 7 of 8 shares of one unit: 0.875 units, 8.75 diamonds and 17.5 points, each rounded in
  // its own cell. Her adjustments are -5 and 7, and the total of 19.5 becomes 20. The last line is
  // empty, hence -2.
  assert.equal((await lines('summary.csv?to=2026-03-01')).at(-2), '__proto__,Thu,1,1,9,18,2,20');
  const second = ['__proto__,Thu,1,2,18,35,8,43', '__proto__,"Mai, ""bé""",1,0,3,5,0,5', ''];
  assert.deepEqual((await lines('summary.csv?from=2026-03-02')).slice(1), second);
});

test('the summary has a row for each name, also when a Dancer was renamed', async (t) => {
  const store = createLiveStore((await testServer(t)).dataDir);
  t.after(() => store.close());
  // `mai` is called Thu in the second live, the name that `thu` has in both.
  const lives = [
    { lan: 'Lan', mai: 'Mai', 'giai:1': 'An · điểm giải' },
    { lan: 'Ngọc Lan', mai: 'Thu', 'giai:1': 'Vy · điểm giải' },
  ];
  for (const [day, names] of lives.entries()) {
    const dancers = Object.entries({ thu: 'Thu', ...names }).map(([id, name]) => ({ id, name }));
    // The second live has nothing for Lan.
    const gifts = [gift(1, { thu: 1, mai: 1, 'giai:1': 2 }), ...(day === 0 ? [gift(2, { lan: 1 })] : [])];
    await store.putSession(upload({ dancers, gifts, adjustments: [] }, { id: `${day}`, startedAt: START + day }));
  }
  // A gift of 80 points splits into 20, 20 and 40. Under the name Thu come 20 from the first live
  // and twice 20 from the second, 60 in 2 sessions. Lan keeps the name under which she got
  // something.
  assert.deepEqual(
    (await store.periodSummary()).map(({ dancer, sessions, total }) => [dancer, sessions, total]),
    [
      ['Lan', 1, 80],
      ['Thu', 2, 60],
      ['Vy · điểm giải', 1, 40],
      ['An · điểm giải', 1, 40],
      ['Mai', 1, 20],
    ],
  );
});

test('the list ends at 2000 sessions and the summary does not; no report sees half an upload', async (t) => {
  const store = createLiveStore((await testServer(t)).dataDir);
  try {
    // One session more than the list may hold.
    await Promise.all(Array.from({ length: 2001 }, (_, id) => store.putSession(upload({}, { id: `s${id}` }))));
    assert.equal(store.listSessions().length, 2000);
    assert.equal((await store.periodSummary())[0]?.sessions, 2001);

    const download = store.giftRows('s0');
    // A generator does nothing until its first step, so this begins the reading before the new
    // upload.
    download.next();
    const seen = new Set<string>();
    // Compares two figures that are stored for the same session: 3 gifts of 4 units make 12, and
    // 20,000 make 80,000. A half-written upload would add a third, uneven pair to the set.
    const look = () => seen.add(`${store.session('s0')?.units} of ${store.sessionReport('s0')?.giftTypes[0]?.units}`);
    const looking = setInterval(look, 1);
    const gifts = Array.from({ length: 20_000 }, (_, n) => gift(n + 1, null));
    // The timer is stopped on failure too, or it would go on asking a closed store.
    await store.putSession(upload({ gifts }, { id: 's0' })).finally(() => clearInterval(looking));
    assert.deepEqual([...look()], ['12 of 12', '80000 of 80000']);
    // The download begun earlier still yields the other 2 of its 3 old gifts, while a fresh one
    // sees the new 20,000.
    assert.deepEqual([[...download].length, [...store.giftRows('s0')].length], [2, 20_000]);
  } finally {
    store.close();
  }
});
