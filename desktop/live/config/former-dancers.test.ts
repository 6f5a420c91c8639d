/*
 * Checks what a room keeps of Dancers who are no longer in its roster: their names in duel
 * results, a bounded list of former Dancers, and the gifts bound to them. Each test changes the
 * roster through the room's settings and reads the outcome from its view.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { everyDancer } from '../../../common/live/live-config.ts';
import { EXPORTED_DANCERS } from '../../../common/live/session-export.ts';
import { DANCERS, openGameRoom, ROOM } from '../testing/game-room.ts';

test('a Dancer who rests or is gone keeps her name and her points in results', (t) => {
  const room = openGameRoom(t, { duel: { order: DANCERS } });
  const { duel } = room.formats();
  duel.duelReady(ROOM);
  duel.duelStart(ROOM);
  room.gift('binh', 3);
  room.timers.pass(61_000);

  const others = ['an', 'chi'].map((id) => ({ id, name: id.toUpperCase() }));
  room.set({ roster: others });
  // This change names only Nga as a former Dancer, yet those who left the roster one step earlier
  // must still be listed beside her.
  room.set({ roster: others, formerDancers: [{ id: 'nga', name: 'Nga' }] });
  const { duel: view, config } = room.view();
  assert.deepEqual([view?.challenger?.name, view?.points.map(({ name }) => name)], ['BINH', ['BINH', 'AN']]);
  assert.deepEqual(config.formerDancers.map(({ name }) => name).sort(), ['BINH', 'DUNG', 'Nga', '__PROTO__'].sort());

  // Once she is back, the roster's spelling of her name wins over the remembered one.
  room.set({ roster: [...others, { id: 'binh', name: 'Bình' }] });
  assert.equal(room.view().duel?.challenger?.name, 'Bình');

  // Each pass replaces the only Dancer, so 200 leave one after another. The list has to stay
  // within its bound and still end with the latest, d199.
  for (let id = 0; id < 200; id++) room.set({ roster: [{ id: `d${id}`, name: `D${id}` }] });
  const left = everyDancer(room.set({ roster: [] })).map(({ id }) => id);
  assert.deepEqual([left.length <= EXPORTED_DANCERS - 24, left.at(-1)], [true, 'd199']);
});

test('the own gift of a Dancer who has left waits for the MC until she comes back', (t) => {
  const room = openGameRoom(t, { giftDancers: { 'qua-binh': 'binh', 'qua-chi': 'chi', 'qua-bang': 'bang' } });
  const there = (...ids: string[]) => ids.map((id) => ({ id, name: id }));
  /** Whose each gift is when a new viewer sends it. The last one plays a shared board. */
  const owners = () =>
    ['binh', 'chi', 'bang'].map((owner) => {
      // Each call sends a real gift, so its owner is read from the newest entry before the next
      // one goes out.
      room.gift(owner);
      return room.view().recent[0]?.allocation?.parts[0]?.dancerId;
    });
  room.set({ roster: there('an'), onBreak: ['chi'] });
  // Binh is neither in the roster nor on a break, so her gift gets no owner; Chi's break keeps
  // hers.
  assert.deepEqual(owners(), [undefined, 'chi', 'bang']);
  room.set({ roster: there('an', 'binh') });
  assert.deepEqual(owners(), ['binh', 'chi', 'bang']);
  room.set({ roster: [], onBreak: [] });
  assert.deepEqual(owners(), ['binh', 'chi', 'bang'], 'a room may not be loaded yet');
});
