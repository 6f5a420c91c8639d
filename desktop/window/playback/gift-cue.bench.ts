/*
 * Measures how long a gift cue takes to become sound in a test window that runs on fake studio
 * data. The room is cut down to at most eight Dancers of twenty tracks each, and every one of
 * those tracks gets the same MP3 bytes. Each round emits a live gift event, waits until a patched
 * audio start reports back, and keeps the difference. The median is held against the limit, and
 * the slowest round goes along as a note.
 */
import { GIFT_MUSIC_DEFAULTS } from '../../../common/live/gift-music.ts';
import { figure, median } from '../../../scripts/testing/figures.ts';
import { noiseMp3 } from '../../../scripts/testing/noise-mp3.ts';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

const { page: window, close } = await openTestWindow({ rooms: ['full'] });

const timesMs = await window.evaluate(
  async ({ mp3, music }) => {
    const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
    const { fake } = page;
    const room = fake.data.rooms[0]!;
    const bytes = Uint8Array.from(atob(mp3), (letter) => letter.charCodeAt(0));
    room.dancers = room.dancers.slice(0, 8).map((dancer) => {
      const s15 = dancer.lists.s15.slice(0, 20).map((track) => ({ ...track, assetId: `file-${track.id}` }));
      for (const { assetId } of s15) fake.files.set(assetId, bytes);
      return { ...dancer, lists: { ...dancer.lists, s15 } };
    });
    fake.push();
    await sleep(5000);

    let onStart = (_firstSampleAt: number) => {};
    const { start } = AudioBufferSourceNode.prototype;
    // Turns the start into page time: `when` counts in seconds on the context's clock, so 0.02 s
    // ahead adds 20 ms, and a moment already past adds nothing.
    AudioBufferSourceNode.prototype.start = function (this: AudioBufferSourceNode, when = 0, ...rest) {
      start.call(this, when, ...rest);
      onStart(performance.now() + Math.max(0, when - this.context.currentTime) * 1000);
    };
    const gift = { giftId: '5655', giftName: 'Hoa hồng', units: 1, diamondsEach: 10, from: 'Khách', special: null };
    const cue = { ...gift, roomId: room.id, simulated: false, rule: 'gift-map', music, at: 0, giftRef: 1 } as const;
    const times: number[] = [];
    for (let round = 0; round < 40; round++) {
      // The listener is in place before the gift is emitted, so no start is missed. Later starts
      // in the same round change nothing, as a promise settles once.
      const started = new Promise<number>((resolve) => {
        onStart = resolve;
      });
      const cuedAt = performance.now();
      // Rounds 0, 8 and 16 name dancer-0, so two gifts in a row never go to the same Dancer.
      fake.emit('live', { kind: 'gift', ...cue, dancerIds: [`dancer-${round % 8}`] });
      times.push((await started) - cuedAt);
      await sleep(500);
    }
    return times;
  },
  { mp3: noiseMp3(15).toString('base64'), music: { ...GIFT_MUSIC_DEFAULTS, cutAfterSec: 0 } },
);
figure(
  'gift cue to first sample, 8 Dancers of 20 MP3s',
  median(timesMs),
  'ms',
  { under: 30 },
  `at worst ${Math.max(...timesMs).toFixed(1)} ms`,
);
await close();
