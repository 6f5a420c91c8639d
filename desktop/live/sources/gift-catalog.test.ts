/*
 * Checks how gift lists are cleaned, fetched and kept on disk. The first test hands made-up
 * answers straight to the normalizer. The second runs the real fetch path against a local HTTP
 * server, reached through two environment variables, and changes that server's answers between
 * calls, so its steps depend on their order. The third keeps a list in a temporary folder, damages
 * the file and reads it back.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { fetchGiftList, normalizeGiftList, readCache, writeCache } from './gift-catalog.ts';

const PICTURE = 'https://p16-webcast.tiktokcdn.com/rose.png';
const gift = (id: unknown, name: unknown, diamond_count: unknown, ...url_list: unknown[]) => ({
  id,
  name,
  diamond_count,
  image: { url_list },
});
const rose = gift(5655, 'Hoa hồng', 1, PICTURE);

test('an answer keeps the usable gifts, each once, cheapest first', () => {
  // Ids 3 and 2 both cost 5, so their trimmed names decide: A before b. Id 3 gets its second
  // address because the plain http one is refused, and id 4 falls back to its icon because its
  // image has no addresses. Of the two entries with id 5655 the first wins.
  const gifts = [
    gift(3, ' b ', 5, 'http://p16.tiktokcdn.com/x.png', PICTURE),
    gift(2, 'A', 5, PICTURE),
    rose,
    { ...rose, name: 'again' },
    { ...gift(4, 'icon', 0), icon: { url_list: [PICTURE] } },
    gift('5', 'text id', 1, PICTURE),
    gift(6, 'no price', undefined, PICTURE),
    gift(7, 'other host', 1, 'https://example.org/x.png'),
    gift(8, ' ', 1, PICTURE),
    null,
  ];
  assert.deepEqual(
    normalizeGiftList({ data: { gifts } }).map(({ giftId, name, imageUrl }) => [giftId, name, imageUrl]),
    [
      ['4', 'icon', PICTURE],
      ['5655', 'Hoa hồng', PICTURE],
      ['2', 'A', PICTURE],
      ['3', 'b', PICTURE],
    ],
  );
  assert.throws(() => normalizeGiftList({ data: {} }), { message: 'TikTok không trả danh sách quà.' });
});

test('the list follows the region of the account and knows the English names', async (t) => {
  const requests: URL[] = [];
  // The server reads this object anew for every request, so a change below takes effect from the
  // next fetch on.
  const answers = { roomId: '7301234567890', status: 200, empty: false };
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? '', 'http://localhost');
    requests.push(url);
    const isEnglish = url.searchParams.get('locale') === 'en';
    const data = url.pathname.includes('/room/')
      ? { user: { roomId: answers.roomId } }
      : { gifts: [{ ...rose, name: isEnglish ? 'Rose' : 'Hoa hồng' }, gift(2, 'GG', 1, PICTURE)] };
    response.writeHead(answers.status).end(answers.empty ? '' : JSON.stringify({ data }));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  process.env.TIKTOK_WEB_URL = address;
  // The extra slash must not reach the request path, or the comparison with /webcast/gift/list/
  // below would fail.
  process.env.TIKTOK_WEBCAST_URL = `${address}/`;
  t.after(() => {
    delete process.env.TIKTOK_WEB_URL;
    delete process.env.TIKTOK_WEBCAST_URL;
    server.closeAllConnections();
    server.close();
  });

  const list = await fetchGiftList({ account: 'mia', now: () => 9 });
  // Both gifts cost 1, so GG sorts before Hoa hồng. GG has the same name in English and therefore
  // gets no nameEn.
  assert.deepEqual(list, {
    gifts: [
      { giftId: '2', name: 'GG', diamonds: 1, imageUrl: PICTURE },
      { giftId: '5655', name: 'Hoa hồng', diamonds: 1, imageUrl: PICTURE, nameEn: 'Rose' },
    ],
    account: 'mia',
    roomId: '7301234567890',
    locale: 'vi-VN',
    fetchedAt: 9,
  });
  const [room, gifts] = requests.map(({ pathname, search }) => pathname + search);
  const common = 'aid=1988&app_name=tiktok_web&device_platform=web_pc';
  const vietnamese = `${common}&app_language=vi-VN&browser_language=vi-VN&locale=vi-VN`;
  assert.equal(room, `/api-live/user/room/?${vietnamese}&sourceType=54&uniqueId=mia`);
  assert.equal(gifts, `/webcast/gift/list/?${vietnamese}&room_id=7301234567890`);

  requests.length = 0;
  // Four digits are too few for a room id, so the room counts as unknown: the account is emptied
  // and room_id becomes 0. With English as the wanted language the second list is not fetched,
  // hence two requests instead of three.
  answers.roomId = '1234';
  const { account, roomId } = await fetchGiftList({ account: 'mia', lang: 'en-US' });
  assert.deepEqual([account, roomId, requests.length], ['', null, 2]);
  assert.equal(requests[1]?.searchParams.get('room_id'), '0');

  // Without an account no room is asked for, so these errors come from the gift list request
  // itself. An empty body reads as an answer without data.
  answers.empty = true;
  await assert.rejects(fetchGiftList(), { message: 'TikTok không trả danh sách quà.' });
  answers.status = 403;
  await assert.rejects(fetchGiftList(), { message: 'TikTok trả lỗi 403.' });
  server.close().closeAllConnections();
  await assert.rejects(fetchGiftList(), { message: 'Mất kết nối.' });
});

test('the kept list comes back without damaged entries', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'gift-list-'));
  t.after(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'gift-list.json');
  assert.equal(readCache(file), null);

  const good = { giftId: '1', name: 'a', diamonds: 1, imageUrl: PICTURE, nameEn: 'b' };
  const list = { gifts: [good], account: 'mia', roomId: '12345', locale: 'vi-VN', fetchedAt: 9 };
  await writeCache(file, list);
  assert.deepEqual(readCache(file), list);
  assert.deepEqual(readdirSync(folder), ['gift-list.json']);

  const damaged = [{ ...good, imageUrl: 'https://example.org/x.png' }, { ...good, diamonds: '1' }, null, good];
  // A damaged gift or room id costs just itself, while a fetchedAt that is no number, as written
  // next, makes the whole list unreadable.
  writeFileSync(file, JSON.stringify({ ...list, gifts: damaged, roomId: 5 }));
  assert.deepEqual(readCache(file), { ...list, roomId: null });
  writeFileSync(file, readFileSync(file, 'utf8').replace('"fetchedAt":9', '"fetchedAt":"9"'));
  assert.equal(readCache(file), null);
});
