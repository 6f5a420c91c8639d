/*
 * Checks where widgets and reports go as the user's choice and the connection change, against real
 * test servers. Widgets look for their server anew with each push: the cloud first, then the
 * chosen relay, then the company. Reports do the opposite and stay with the server that was
 * connected when they were asked for. Each refusal is compared by its message, since that is what
 * the user gets to read.
 */
import assert from 'node:assert/strict';
import { hash } from 'node:crypto';
import { test } from 'node:test';
import type { SessionExport } from '../../../common/live/session-export.ts';
import type { WidgetPicture } from '../../../common/live/widget-push.ts';
import { testServer, TOKEN as WIDGET_KEY } from '../../../server/testing/serve.ts';
import { ConnectionContext } from '../connection/connection-context.ts';
import { ConnectionFile } from '../connection/connection-file.ts';
import { Connections } from '../connection/connections.ts';
import { makeFolder, startCompany, testSecrets } from '../testing/pc.ts';
import { Uplinks } from './uplinks.ts';

/**
 * The parts of a push that don't matter here, spread into each payload beside its state.
 */
const NOTHING = { iconUrls: {}, pc: '', hasSession: false };

test('widgets go to the chosen server, else to the company, and a refusal says why', async (t) => {
  const company = await startCompany(t);
  const { connections, requests } = await company.openPc();
  const { server } = await testServer(t);
  // The uplinks read this object through functions, so changing a field redirects the next push
  // without building them again.
  const chosen = { cloud: false, relay: null as { url: string; key: string } | null };
  const toCloud: string[] = [];
  const uplinks = new Uplinks({
    connections,
    destination: { widgetCloud: () => chosen.cloud, widgetRelayTarget: () => chosen.relay },
    cloud: {
      push(roomId) {
        toCloud.push(roomId);
        return null;
      },
      upload: async (_roomId, { name }) => toCloud.push(name),
    },
  });
  // So large that its time limit depends on its size.
  const data = Buffer.alloc(2_000_001, 'GIF89a');
  const picture: WidgetPicture = { kind: 'frame', name: `${hash('sha256', data)}.gif`, type: 'image/gif', data };
  // The picture goes ahead of the state that names it, so that the server has it by the time it
  // looks for missing ones. The answer returned is that to the state.
  const sendBoth = async () => {
    await uplinks.pushPicture('mot', picture);
    return uplinks.pushWidget('mot', { state: { frame: `asset/frame/${picture.name}` }, ...NOTHING });
  };

  assert.partialDeepStrictEqual(await sendBoth(), { kinds: ['frame'] });
  chosen.relay = { url: server.url, key: WIDGET_KEY };
  // The relay answers with a link at its own address, and misses nothing because the picture came
  // first.
  assert.match(JSON.stringify(await sendBoth()), new RegExp(`"${server.url}/w/.*"missing":\\[\\]`));
  chosen.cloud = true;
  await sendBoth();
  // Three rounds were sent, but the company saw the first alone: neither the relay nor the cloud
  // passes anything on to it.
  assert.deepEqual(requests, [`PUT /api/live/widget/mot/asset/frame/${picture.name}`, 'PUT /api/live/widget/mot']);
  assert.deepEqual(toCloud, [picture.name, 'mot']);

  // The cloud goes before a relay, so it has to be switched off for the relay to be asked again.
  chosen.cloud = false;
  // The first key is well formed and is refused by the server with 401. The second has letters
  // above U+00FF, which no header can carry, and fails before any request. The next two reach
  // wrong routes: one reply brings its own message, the other gets the general text with its
  // status. At the last address nothing answers.
  const refusals = [
    [server.url, 'x'.repeat(24), 'Khóa kết nối máy chủ widget không đúng.'],
    [server.url, 'ữ'.repeat(24), 'Khóa kết nối máy chủ widget không đúng.'],
    [`${server.url}/elsewhere`, WIDGET_KEY, 'Endpoint not found.'],
    [`${server.url}/w`, WIDGET_KEY, 'Máy chủ widget trả lỗi 404'],
    ['http://127.0.0.1:1', WIDGET_KEY, 'Mất kết nối.'],
  ] as const;
  for (const [url, key, message] of refusals) {
    chosen.relay = { url, key };
    await assert.rejects(uplinks.pushWidget('mot', { state: {}, ...NOTHING }), { message });
  }
});

test('without a cloud its choice means the company’s server, and on a PC that works alone a refusal', async (t) => {
  const { connections } = await (await startCompany(t)).openPc();
  const profileDir = await makeFolder(t);
  const context = new ConnectionContext({
    profileDir,
    config: { mode: 'local', serverUrl: 'http://127.0.0.1:1' },
    token: '',
  });
  const alone = new Connections(context, new ConnectionFile(profileDir, testSecrets));
  const chosen = { cloud: false };
  const destination = { widgetCloud: () => chosen.cloud, widgetRelayTarget: () => null };
  // Both share one destination and have no cloud, so they differ in their connection alone.
  const [joined, lonely] = [connections, alone].map(
    (given) => new Uplinks({ connections: given, destination, cloud: null }),
  );
  assert.deepEqual([joined?.hasServer(), lonely?.hasServer()], [true, false]);
  chosen.cloud = true;
  const push = { state: {}, ...NOTHING };
  assert.partialDeepStrictEqual(await joined?.pushWidget('mot', push), { missing: [] });
  // A cloud that is wanted but not configured still counts as a server: the push is then tried and
  // fails with a reason, where null would let it pass in silence.
  assert.equal(lonely?.hasServer(), true);
  await assert.rejects(async () => lonely?.pushWidget('mot', push), /chưa được nối với đám mây Tolvrin/);
});

test('the reports stay those of their server, and tell what they have', async (t) => {
  const company = await startCompany(t);
  const { connections, sync, edits, context } = await company.openPc();
  const uplinks = new Uplinks({
    connections,
    destination: { widgetCloud: () => false, widgetRelayTarget: () => null },
    cloud: null,
  });
  // Bound to the first company here, before the connection is replaced further down.
  const reports = uplinks.reports();
  // The library hasn't been fetched yet, which gives an empty list and no error.
  assert.deepEqual(await reports.rooms(), []);
  await sync.state();
  const [roomId = ''] = await reports.rooms();
  // Deleted there, the room goes on here.
  await edits.request('PATCH', `/api/rooms/${roomId}`, { version: 1, name: 'Chưa chia sẻ' });
  await company.admin.request('POST', '/api/rooms', { name: 'Khác' });
  await sync.syncRoom(context);
  await company.admin.request('DELETE', `/api/rooms/${roomId}`);
  await sync.syncRoom(context);
  assert.ok((await reports.rooms()).includes(roomId));
  const times = { startedAt: 1, endedAt: 2 };
  const upload: SessionExport = {
    format: 1,
    session: { id: 'phien', roomId, tiktokAccount: 'studio', source: 'euler-ws', ...times },
    ...{ dancers: [], gifts: [], rounds: [], adjustments: [] },
  };
  // From here on the PC belongs to a second company, while the reports taken above still go to the
  // first.
  await connections.replace((await (await startCompany(t)).openPc()).context);
  const uploadedAt = await reports.upload('phien', Buffer.from(JSON.stringify(upload)));
  assert.deepEqual(await reports.copies(['khac', 'phien']), [{ id: 'phien', endedAt: 2, uploadedAt }]);
  // Reports asked for now belong to the second company, which never got this session.
  assert.deepEqual(await uplinks.reports().copies(['phien']), []);
  await assert.rejects(reports.upload('khac', Buffer.from('{}')), { message: 'Mã phiên không khớp.' });
  // The server refuses this id, and the refusal becomes null, which differs from an empty list: it
  // can't tell what it has.
  assert.equal(await reports.copies(['?']), null, 'as from an older server');
});
