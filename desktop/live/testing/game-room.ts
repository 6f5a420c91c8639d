import assert from 'node:assert/strict';
import { randomUUID } from 'node:crypto';
import type { TestContext } from 'node:test';
import { giftPayload } from '../sources/gift-replay.ts';
import { openLive } from './open-live.ts';

export const ROOM = 'phong';
export const DANCERS = ['an', 'binh', 'chi', 'dung', '__proto__'];

/** A room in a test session. Each of its Dancers has a gift of her own, called as she is. */
export function openGameRoom(t: TestContext, settings: Record<string, unknown> = {}) {
  const opened = openLive(t);
  const set = (patch: Record<string, unknown>) => opened.live.rooms.setRoomConfig(ROOM, patch);
  set({
    roster: DANCERS.map((id) => ({ id, name: id.toUpperCase() })),
    giftDancers: Object.fromEntries(DANCERS.map((id) => [`qua-${id}`, id])),
    ...settings,
  });
  const view = () => {
    const snapshot = opened.live.snapshot(ROOM);
    return snapshot.session ? snapshot : assert.fail('no session');
  };
  /** Each at a moment of its own: a round counts the gifts of its first and its last one too. */
  const gift = (owner: string, units = 1) => {
    opened.timers.pass(10);
    // From a new viewer: one who has sent a Dancer's gift is bound to her.
    const message = giftPayload({
      userId: randomUUID(),
      giftId: `qua-${owner}`,
      diamonds: 1,
      repeatCount: units,
      msgId: randomUUID(),
    });
    opened.live.ledger.booking.ingest(view().session.id, message, { receivedAt: opened.timers.now() });
    opened.timers.pass(10);
  };
  opened.live.gifts.simulate(ROOM, { giftId: 'qua-an' });
  opened.timers.pass(10);
  return Object.assign(opened, {
    set,
    view,
    gift,
    formats: () => opened.live.formats,
    star: () => Object(opened.live.config.state(ROOM, 'pkStar')).dancerId,
  });
}
