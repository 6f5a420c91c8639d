/*
 * Measures the silence between two songs of a playlist, using four long files in a test window.
 * Audio starts and decodes are patched to log when each song sounds and how many files are ready.
 * Each round pauses the music, waits for the next file to be decoded, resumes, and reads the gap
 * from the two starts that follow.
 */
import { figure, median } from '../../../scripts/testing/figures.ts';
import { noiseMp3 } from '../../../scripts/testing/noise-mp3.ts';
import { openTestWindow } from '../../../scripts/testing/pages.ts';

declare const page: typeof import('../testing/fake-studio.page.ts');

const { page: window, close } = await openTestWindow({ rooms: ['sample'] });

const gapsMs = await window.evaluate(async (mp3) => {
  const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  const { fake } = page;
  const room = fake.data.rooms[0]!;
  const bytes = Uint8Array.from(atob(mp3), (letter) => letter.charCodeAt(0));
  room.playlist = Array.from({ length: 4 }, (_, index) => `song-${index}`);
  for (const id of room.playlist) {
    fake.files.set(id, bytes);
    fake.data.assets.push({ ...fake.data.assets.at(-1)!, id, name: `${id}.mp3` });
    // All of the file is decoded, and its end is played.
    room.trackSettings[id] = { playbackRate: 1, trimStart: 235, trimEnd: null, fadeInMs: 0, volume: 1, label: id };
  }
  fake.push();
  await sleep(500);

  /** When each song is heard, in seconds of the output's clock. */
  const heard: { from: number; to: number }[] = [];
  const { start } = AudioBufferSourceNode.prototype;
  // At playback rate 1 the length in the file equals the time on the clock, so `to` is where the
  // song ends. A start in the past counts from now.
  AudioBufferSourceNode.prototype.start = function (this: AudioBufferSourceNode, when = 0, offset = 0, length = 0) {
    start.call(this, when, offset, length);
    const from = Math.max(when, this.context.currentTime);
    heard.push({ from, to: from + length });
  };
  let decoded = 0;
  const { decodeAudioData } = BaseAudioContext.prototype;
  BaseAudioContext.prototype.decodeAudioData = async function (this: BaseAudioContext, file: ArrayBuffer) {
    const buffer = await decodeAudioData.call(this, file);
    // Counted after the wait, so only finished decodes are in it.
    decoded += 1;
    return buffer;
  };

  const play = document.querySelector<HTMLElement>('#music-play')!;
  // The playlist lines up a next song only while this box is unchecked.
  document.querySelector<HTMLElement>('#music-loop')!.click();
  play.click();
  const gaps: number[] = [];
  while (heard.length === 0) await sleep(50);
  for (let song = 1; song < room.playlist.length; song++) {
    // A pause stands for the four minutes in which the next song can be made ready.
    await sleep(1000);
    play.click();
    // Song 1 needs two finished decodes, its own and that of song 0. The wait gives up after about
    // a minute.
    for (let waitedMs = 0; decoded <= song && waitedMs < 60_000; waitedMs += 50) await sleep(50);
    const { length } = heard;
    play.click();
    // Resuming starts the present song again and lines up the next behind it, as the five seconds
    // left by the trim are within the playlist's lead time. An end at 10 s and a start at 10.02 s
    // make a gap of 20 ms.
    while (heard.length < length + 2) await sleep(50);
    const [present, next] = heard.slice(length);
    gaps.push((next!.from - present!.to) * 1000);
    // Lets the present song run out, so that the next round pauses its successor.
    await sleep((present!.to - present!.from) * 1000);
  }
  return gaps;
}, noiseMp3(240).toString('base64'));
figure(
  'end of a 4-minute MP3 to the first sample of the next',
  median(gapsMs),
  'ms',
  { under: 50 },
  `at worst ${Math.max(...gapsMs).toFixed(1)} ms`,
);
await close();
