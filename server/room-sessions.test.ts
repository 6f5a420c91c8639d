/*
 * Tests the sessions, the limit on attempts, the token header and the hiding of audio files
 * without a server. Time comes from a clock that the tests move by hand, so expiry is checked to
 * the millisecond. Sessions and attempts pile up within a test, so the later expectations rest on
 * the earlier calls.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError } from '../common/http-error.ts';
import { makeRoom } from '../common/room/room-rules.ts';
import type { RoomAuth } from './passwords.ts';
import { parseRoomTokens, RoomSessions, visibleAssetIds } from './room-sessions.ts';

/**
 * Sessions look only at the access version and at whether there is a hash, so a made-up salt and
 * hash will do.
 */
const protectedRoom = (version = 2) => {
  const auth: RoomAuth = { version, salt: 'a'.repeat(32), hash: 'b'.repeat(64), recovery: null };
  return { ...makeRoom('Phòng'), auth };
};

/** Sessions on a clock that stands still until the test moves it. */
function sessionsAt(start: number) {
  const clock = { now: start };
  // The function reads `clock.now` anew at each call, so setting the field moves the time for
  // sessions that already exist.
  return { clock, sessions: new RoomSessions(() => clock.now) };
}

test('a session opens its room until it expires, is revoked, or the password changes', () => {
  const { clock, sessions } = sessionsAt(0);
  const room = protectedRoom();
  const open = (tokens: (string | null)[], at = room) =>
    tokens.map((token) => sessions.allowed(at, new Map([[at.id, token ?? '']])));

  const [first, second] = [sessions.issue(room), sessions.issue(room)];
  // 32 random bytes are 256 bits; at six bits a character that makes 43, without padding.
  assert.match(first ?? '', /^[\w-]{43}$/);
  assert.deepEqual(open([first, second, 'unknown']), [true, true, false]);
  assert.deepEqual(open([first], { ...room, id: 'other' }), [false]);
  // A session is bound to the access version it was issued for, here 2, so a password change to 3
  // ends it without a revocation.
  assert.deepEqual(open([first], { ...room, auth: { ...room.auth, version: 3 } }), [false]);

  sessions.revoke('other', first ?? '');
  assert.deepEqual(open([first]), [true], 'only its own room ends a session');
  sessions.revoke(room.id, first ?? '');
  assert.deepEqual(open([first, second]), [false, true]);

  // The last millisecond of the twelve hours still counts; at exactly twelve hours the session is
  // over.
  clock.now = 12 * 60 * 60 * 1000 - 1;
  assert.deepEqual(open([second]), [true]);
  clock.now += 1;
  assert.deepEqual(open([second]), [false]);

  const oldest = sessions.issue(room);
  // Together with `oldest` this makes 10,000 sessions, the most that are kept. The next one pushes
  // out the one issued first.
  for (let count = 1; count < 10_000; count += 1) sessions.issue(room);
  assert.deepEqual(open([oldest]), [true]);
  const newest = sessions.issue(room);
  assert.deepEqual(open([oldest, newest]), [false, true]);
});

test('five wrong passwords a minute, and no more by sending them at once', async () => {
  const { clock, sessions } = sessionsAt(0);
  // Turns an attempt into a plain value: the outcome, the status of a refusal, or 'error' for a
  // failure without a status.
  const attempt = (outcome: 'right' | 'wrong' | 'broken', address = 'pc', kind: 'password' | 'recovery' = 'password') =>
    sessions
      .attempt('room', address, kind, async () => {
        if (outcome === 'wrong') throw new HttpError(403, 'wrong');
        if (outcome === 'broken') throw new Error('broken');
        return outcome;
      })
      .catch((error: HttpError) => error.status ?? 'error');

  for (let count = 0; count < 4; count += 1) assert.equal(await attempt('wrong'), 403);
  // A check that breaks down says nothing about the password, so the count stays at four.
  assert.equal(await attempt('broken'), 'error');
  // Four failures and one check still running make five, so the second is refused before it
  // starts. The first then fails and becomes the fifth failure.
  assert.deepEqual(await Promise.all([attempt('wrong'), attempt('wrong')]), [403, 429]);
  assert.equal(await attempt('right'), 429);
  // The count belongs to room, address and kind together, so another address or the recovery code
  // starts from zero.
  assert.deepEqual([await attempt('right', 'other pc'), await attempt('right', 'pc', 'recovery')], ['right', 'right']);

  // The minute runs from the first attempt at 0 and later ones do not extend it, so at 60,000 the
  // record is dropped.
  clock.now = 60_000;
  assert.equal(await attempt('wrong'), 403);
  assert.equal(await attempt('right'), 'right');
  // Had the earlier failure stayed, the fifth of these would be answered with 429.
  for (let count = 0; count < 5; count += 1)
    assert.equal(await attempt('wrong'), 403, 'a right password clears the count');

  // A different limit: at most four checks run at once, whatever their address.
  const many = await Promise.all(['a', 'b', 'c', 'd', 'e'].map((address) => attempt('right', address)));
  assert.deepEqual(many, ['right', 'right', 'right', 'right', 429]);
});

test('the header of session tokens is read whole or refused', () => {
  const token = 'x'.repeat(43);
  const many = (count: number) =>
    JSON.stringify(Object.fromEntries(Array.from({ length: count }, (_, i) => [i, token])));
  assert.deepEqual(parseRoomTokens(undefined), new Map());
  assert.deepEqual(parseRoomTokens(JSON.stringify({ room: token })), new Map([['room', token]]));
  assert.equal(parseRoomTokens(many(100)).size, 100);
  const bad = [
    '',
    'x',
    'null',
    '[]',
    '{"room":1}',
    `{"room":"${token}x"}`,
    `{"room":["${token}"]}`,
    `{"${'r'.repeat(81)}":"${token}"}`,
    many(101),
  ];
  // Valid JSON padded with spaces to one byte over the limit of 12,288, so only its size can be
  // the reason.
  for (const header of [...bad, '{}'.padEnd(12_289)]) {
    assert.throws(() => parseRoomTokens(header), { status: 400, message: 'Invalid X-Room-Tokens header.' });
  }
});

test('an audio file is withheld only when every room that uses it is locked', () => {
  const { sessions } = sessionsAt(0);
  const locked = { ...protectedRoom(), playlist: ['own', 'shared'] };
  const state = {
    rooms: [locked, { ...makeRoom('Phòng 2'), playlist: ['shared'] }],
    assets: ['own', 'shared', 'free'].map((id) => ({ id })),
  };
  // 'shared' stays visible through the open room, and 'free' because no room uses it.
  assert.deepEqual([...visibleAssetIds(state, sessions, new Map())], ['shared', 'free']);
  const tokens = new Map([[locked.id, sessions.issue(locked) ?? '']]);
  assert.deepEqual([...visibleAssetIds(state, sessions, tokens)], ['own', 'shared', 'free']);
});

test('a clock that is set back keeps no right password out', async (t) => {
  // Made without a clock of its own, as this test is about the default one.
  const sessions = new RoomSessions();
  const wrong = async () => {
    throw new HttpError(403, 'wrong');
  };
  for (let tries = 0; tries < 5; tries++) await assert.rejects(sessions.attempt('mot', '::1', 'password', wrong));
  const later = performance.now() + 61_000;
  t.mock.method(performance, 'now', () => later);
  // Puts the calendar clock back to 1970. Attempts timed by it would stay blocked, while the
  // steady clock has moved on by 61 seconds.
  t.mock.method(Date, 'now', () => 0);
  assert.equal(await sessions.attempt('mot', '::1', 'password', async () => 'right'), 'right');
});
