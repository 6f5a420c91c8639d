import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startCompany, TOKEN } from '../testing/pc.ts';
import { Uplinks } from './uplinks.ts';

test('widgets go to the chosen server, else to the company, and a refusal says why', async (t) => {
  const company = await startCompany(t);
  const { connections, requests } = await company.openPc();
  const chosen = { cloud: false, relay: null as { url: string; key: string } | null };
  const sent: string[] = [];
  let answer = new Response('{}');
  const uplinks = new Uplinks({
    connections,
    destination: { widgetCloud: () => chosen.cloud, widgetRelayTarget: () => chosen.relay },
    cloud: {
      push: async (roomId) => sent.push(`cloud ${roomId}`),
      upload: async (_roomId, { name }) => sent.push(`cloud ${name}`),
    },
    async fetch(address, options) {
      const headers = new Headers(options?.headers);
      sent.push(`${address} ${headers.get('authorization')} ${headers.get('content-type')}`);
      return answer;
    },
  });
  const picture = { kind: 'frame', name: `${'0'.repeat(64)}.png`, type: 'image/png', data: new Uint8Array(9) };

  await uplinks.pushWidget('mot', { state: {} }).catch(() => {});
  assert.deepEqual(requests, ['PUT /api/live/widget/mot']);
  chosen.relay = { url: 'https://widget.example', key: TOKEN };
  await uplinks.pushWidget('mot', { state: {} });
  answer = new Response('{}');
  await uplinks.pushPicture('mot', picture, chosen.relay);
  chosen.cloud = true;
  await uplinks.pushWidget('mot', { state: {} });
  await uplinks.pushPicture('mot', picture, null);
  assert.deepEqual(sent, [
    `https://widget.example/api/live/widget/mot Bearer ${TOKEN} application/json`,
    `https://widget.example/api/live/widget/mot/asset/frame/${picture.name} Bearer ${TOKEN} image/png`,
    'cloud mot',
    `cloud ${picture.name}`,
  ]);

  chosen.cloud = false;
  const refusals: [Response, string][] = [
    [new Response('', { status: 401 }), 'Khóa kết nối máy chủ widget không đúng.'],
    [new Response('{"error":"Hết chỗ"}', { status: 507 }), 'Hết chỗ'],
    [new Response('<html>', { status: 502 }), 'Máy chủ widget trả lỗi 502'],
  ];
  for (const [refusal, message] of refusals) {
    answer = refusal;
    await assert.rejects(uplinks.pushWidget('mot', {}), { message });
  }
});
