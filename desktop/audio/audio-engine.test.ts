/*
 * Checks the engine by what comes out of it, sample by sample, and by the answers, states and
 * events it gives. One browser page is opened for all tests; each builds its own studio or engine
 * there, calls operations at set moments of the studio's time and hands back plain values, which
 * are compared in Node. Samples are judged in two ways: no step may be large enough to click, and
 * the level at chosen seconds must be the expected one. What a test replaces in the page's globals
 * or prototypes stays for the tests after it unless it is put back.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../scripts/testing/pages.ts';

declare const page: typeof import('./testing/virtual-studio.page.ts');

const browser = await openTestPage('desktop/audio/testing/virtual-studio.page.ts', {
  args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
});
after(browser.close);

const RATE = 48_000;
/** From an operation to its first frame at the device: a lead of 6 ms and the limiter's 5 ms. */
const DELAY = 528;
/** More than this between two samples is a click: a level of 0.4 rises in 5 ms. */
const CLICK = 0.01;
const CEILING = 10 ** (-1 / 20) + 2e-7;

/**
 * The sample before the first counts as 0, so a sound that sets in at full level is a step too. A
 * rise to 0.4 over 5 ms takes 240 frames, about 0.0017 each, well below `CLICK`.
 */
function largestStep(samples: Float32Array): number {
  return samples.reduce((largest, sample, i) => Math.max(largest, Math.abs(sample - (samples[i - 1] ?? 0))), 0);
}

/** The levels at the device, `DELAY` taken off, so that an operation at a second shows from that second on. */
function levelsAt(samples: Float32Array, seconds: number[]): number[] {
  // Second 0.25 is read at frame 12,000 + 528 = 12,528. Three decimals hide the rounding of 32-bit
  // samples.
  return seconds.map((sec) => Number(samples[Math.round(sec * RATE) + DELAY]!.toFixed(3)));
}

test('a trimmed sound plays its own samples, and starts and ends without a step', async () => {
  const { steady, treble } = await browser.page.evaluate(async () => {
    const play = async (level: (sec: number) => number) => {
      const studio = new page.VirtualStudio({ seconds: 0.4, files: { sound: page.tone(1, level) } });
      // It begins between two samples.
      await studio.engine.playEffect('sound', { trimStart: 0.100009, trimEnd: 0.3 });
      return studio.record();
    };
    // At 16 kHz a cycle lasts three frames, with the samples 0.4, −0.2, −0.2. Reading between two
    // samples would flatten these peaks, so an exact 0.4 shows that the file's own samples came
    // through.
    return { steady: await play(() => 0.4), treble: await play((sec) => 0.4 * Math.cos(2 * Math.PI * 16_000 * sec)) };
  });
  assert.ok(largestStep(steady) < CLICK);
  // Frame `DELAY` itself is still 0, because the fade-in starts from silence. The trimmed part of
  // 0.199991 s fills 9600 frames, and the last of them is still just audible.
  assert.equal(steady.findIndex(Boolean), DELAY + 1);
  assert.equal(steady.findLastIndex(Boolean), DELAY + 9600 - 1);
  assert.equal(Math.max(...treble), Math.fround(0.4));
});

test('an effect that is replaced before its first sample is never heard', async () => {
  const samples = await browser.page.evaluate(async () => {
    const files = { loud: page.tone(1, () => 0.4), silent: page.tone(1, () => 0) };
    const studio = new page.VirtualStudio({ seconds: 0.2, files });
    await studio.engine.playEffect('loud');
    // The studio's time isn't moved on between the two calls, so the loud effect is still within
    // its lead when it is replaced. A single sample that isn't 0 would betray it.
    await studio.engine.playEffect('silent', { exclusive: true });
    return studio.record();
  });
  assert.equal(samples.some(Boolean), false);
});

test('a fade-in goes on where a pause left it, and begins again after a seek', async () => {
  const samples = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ seconds: 3.2, files: { steady: page.tone(5, () => 0.4) } });
    const { engine } = studio;
    // The fade counts in source time: at double speed its 2000 ms pass in one real second. After
    // 0.25 s the level is therefore a quarter of 0.4, which is 0.1.
    await engine.playEffect('steady', { playbackRate: 2, fadeInMs: 2000 });
    await studio.until(0.48);
    engine.pauseEffects();
    await studio.until(0.8);
    await engine.resumeEffects();
    await studio.until(1.6);
    engine.seekEffects(0);
    return studio.record();
  });
  assert.ok(largestStep(samples) < CLICK);
  // The pause at 0.48 s leaves the fade at 0.192. Resumed at 0.8 s, it stands at 0.192 + 0.1 =
  // 0.292 a quarter of a second later and is complete after the missing 0.52 s, at 1.32 s. The
  // seek at 1.6 s starts it from 0, so 1.85 s shows 0.1 again.
  assert.deepEqual(
    levelsAt(samples, [0.25, 0.48, 0.5, 0.799, 0.806, 1.05, 1.32, 1.6, 1.85, 2.6]),
    [0.1, 0.192, 0, 0, 0.194, 0.292, 0.4, 0.4, 0.1, 0.4],
  );
});

test('a loop repeats its exact period without a click', async () => {
  const { ramp, sine } = await browser.page.evaluate(async () => {
    const loop = async (level: (sec: number) => number) => {
      const studio = new page.VirtualStudio({ seconds: 1, files: { music: page.tone(0.4, level) } });
      // Music starts out at a volume of 0.6; at 1 the levels below are those of the file.
      studio.engine.setMusicVolume(1);
      await studio.engine.playMusic('music', { loop: true, trimStart: 0.1, trimEnd: 0.3 });
      return studio.record();
    };
    // Between the trims the ramp climbs from −0.4 to 0.4, so a bare repeat would jump by 0.8 at
    // each seam. The sine has 20 whole cycles in the same 0.2 s and joins up by itself.
    return {
      ramp: await loop((sec) => 4 * (sec - 0.2)),
      sine: await loop((sec) => 0.4 * Math.sin(200 * Math.PI * sec)),
    };
  });
  assert.ok(largestStep(ramp) < CLICK);
  // Second 0.7 is three periods of 0.2 s and another 0.1 s, thus source second 0.2, where the ramp
  // crosses 0.
  assert.deepEqual(levelsAt(ramp, [0.1, 0.15, 0.3, 0.35, 0.7, 0.75]), [0, 0.2, 0, 0.2, 0, 0.2]);
  // A seam that is smooth already stays as it is.
  assert.ok(levelsAt(sine, [0.2025, 0.4025, 0.6025]).every((level) => level === 0.4));
});

test('a loop that began too late to be heard is ended: the browser would keep it and its file for ever', async () => {
  const running = await browser.page.evaluate(async () => {
    const running = new Set<AudioNode>();
    let isLate = false;
    const { engine } = new page.VirtualStudio({ files: { music: page.tone(1, () => 0.4) } });
    // The originals are kept to be called from the replacements and put back afterwards, since
    // later tests use the same page.
    const { start, stop } = AudioBufferSourceNode.prototype;
    Object.assign(AudioBufferSourceNode.prototype, {
      start(this: AudioBufferSourceNode, ...when: Parameters<typeof start>) {
        start.apply(this, when);
        running.add(this);
        // Only the first start is made late; the one that takes its place must find a normal
        // clock.
        if (isLate) return;
        isLate = true;
        // Good for one reading: it removes itself from the context, which uncovers the real clock
        // again, and answers infinity. To the engine the loop that just started seems long
        // overdue.
        const get = () => (Reflect.deleteProperty(this.context, 'currentTime') ? Number.POSITIVE_INFINITY : 0);
        Object.defineProperty(this.context, 'currentTime', { configurable: true, get });
      },
      stop(this: AudioBufferSourceNode, when?: number) {
        stop.call(this, when);
        running.delete(this);
      },
    });
    await engine.playMusic('music', { loop: true });
    Object.assign(AudioBufferSourceNode.prototype, { start, stop });
    return running.size;
  });
  // Two would mean that the late loop was left running beside its replacement, none that no
  // replacement was started.
  assert.equal(running, 1);
});

test('mutes, volumes and every kind of ducking move the level without a step', async () => {
  const samples = await browser.page.evaluate(async () => {
    // The effect is silent, so the samples show the music alone and how far the effect lowers it.
    const files = { music: page.tone(9, () => 0.4), effect: page.tone(0.4, () => 0) };
    const studio = new page.VirtualStudio({ seconds: 8, files });
    const { engine } = studio;
    // Music at 0.4 with volume 0.5 gives 0.2. Speech multiplies that by 0.25, which gives 0.05,
    // while an effect or ducking by hand brings it to 0.02. With speech and hand together it is
    // 0.02, the lower of the two.
    engine.setDuckSettings({ duckLevel: 0.25, attackMs: 50, releaseMs: 400, manualReleaseMs: 400 });
    engine.setMusicVolume(0.5);
    await engine.playMusic('music');
    await studio.until(0.4);
    engine.setManualDucking(true);
    await studio.until(0.8);
    engine.setManualDucking(false);
    await studio.until(1.6);
    await engine.playEffect('effect');
    await studio.until(2.8);
    await engine.startMic();
    studio.speak(0.1);
    await studio.until(3.2);
    engine.setManualDucking(true);
    await studio.until(3.6);
    engine.setManualDucking(false);
    await studio.until(4.4);
    // Ends the effect of speech at once instead of over `releaseMs`: 30 ms later, at 4.43 s, the
    // music is back at 0.2.
    engine.setDucking(false);
    await studio.until(4.8);
    engine.setOutputMuted(true);
    await studio.until(5.2);
    engine.setOutputMuted(false);
    await studio.until(5.6);
    engine.setMusicVolume(2);
    return studio.record();
  });
  assert.ok(largestStep(samples) < CLICK);
  // Under an effect and by hand the music has an output level of its own, under speech a part of its volume. Two reasons
  // together give the lower level, not their product.
  assert.deepEqual(
    levelsAt(samples, [0.39, 0.79, 1.59, 1.99, 2.79, 3.19, 3.59, 4.39, 4.43, 4.79, 5.19, 5.59, 6]),
    [0.2, 0.02, 0.2, 0.02, 0.2, 0.05, 0.02, 0.05, 0.2, 0.2, 0, 0.2, 0.8],
  );
  // Half way down and half way up. The page's clock can lag by a block, so a change may begin that much later.
  assert.deepEqual(
    levelsAt(samples, [0.45, 1]).map((level) => level.toFixed(2)),
    ['0.11', '0.11'],
  );
});

test('a volume that is changed while the last sound ends holds for the next one', async () => {
  const samples = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ seconds: 0.6, files: { steady: page.tone(1, () => 0.4) } });
    const { engine } = studio;
    await engine.playEffect('steady');
    await studio.until(0.1);
    // The volume changes straight after the stop, while the old sound is still fading out. The
    // next effect must then play at 0.4 × 0.25 = 0.1.
    engine.stopEffects();
    engine.setEffectsVolume(0.25);
    await studio.until(0.3);
    await engine.playEffect('steady');
    return studio.record();
  });
  assert.deepEqual(levelsAt(samples, [0.099, 0.2, 0.5]), [0.4, 0, 0.1]);
});

test('nothing leaves above −1 dBFS', async () => {
  const samples = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ seconds: 1, files: { loud: page.tone(1, (sec) => Math.sin(600 * sec)) } });
    studio.engine.setMusicVolume(2);
    await studio.engine.playMusic('loud', { volume: 2 });
    // Twelve is as many effects as sound at once. At volume 3 each they ask for up to 36 times
    // full scale, and the music comes on top.
    for (let i = 0; i < 12; i++) await studio.engine.playEffect('loud', { volume: 3 });
    return studio.record();
  });
  const peak = samples.reduce((largest, sample) => Math.max(largest, Math.abs(sample)), 0);
  // The lower bound matters as well: an output that is merely far too quiet would keep below the
  // ceiling but fail here.
  assert.ok(peak > 0.89 && peak <= CEILING);
});

test('without its limiter the engine is silent, and says so once', async () => {
  const { heard, played, samples, protection } = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({
      seconds: 0.4,
      files: { steady: page.tone(1, () => 0.4) },
      protectorUrl: '/missing',
    });
    const { engine } = studio;
    // Both start together and meet the same failure, yet the user is to hear of it once only.
    const played = await Promise.all([engine.playEffect('steady'), engine.playMusic('steady')]);
    // These are called one after the other, when the failure is already known. Even the microphone
    // is refused.
    played.push(await engine.playTestTone(), await engine.resumeEffects(), await engine.startMic());
    const samples = await studio.record();
    return { heard: studio.heard, played, samples, protection: engine.status.outputDiagnostics.protection };
  });
  assert.equal(samples.some(Boolean), false);
  assert.deepEqual(played, [false, false, false, false, false]);
  assert.equal(protection, 'error');
  assert.equal(heard.length, 1);
  // The reason after the colon is the browser's own wording, so the pattern asks only that there
  // is one.
  assert.match(heard[0]!, /^error Bộ bảo vệ âm thanh không hoạt động; đã dừng đầu ra. Hãy mở lại app: ./);
});

test('when the limiter breaks down all sound stops for good', async () => {
  const { heard, samples, sounding, again } = await browser.page.evaluate(async () => {
    // Stands in under the limiter's registered name: it copies its input unchanged until 0.2 s and
    // then throws, after which the browser has the node give silence.
    const breaking = `registerProcessor('kestrune-output-protector', class extends AudioWorkletProcessor {
      process([input], [output]) {
        if (currentTime > 0.2) throw new Error('Broken.');
        input.forEach((samples, channel) => output[channel].set(samples));
        return true;
      }
    })`;
    const studio = new page.VirtualStudio({
      seconds: 0.8,
      files: { steady: page.tone(1, () => 0.4) },
      protectorUrl: URL.createObjectURL(new Blob([breaking], { type: 'text/javascript' })),
    });
    await studio.engine.playEffect('steady');
    await studio.until(0.4);
    // Read before the second attempt, so the 0 expected here comes from the breakdown itself
    // having stopped the effect.
    const sounding = studio.engine.status.activeEffects;
    const again = await studio.engine.playEffect('steady');
    return { sounding, again, samples: await studio.record(), heard: studio.heard };
  });
  assert.deepEqual([sounding, again], [0, false]);
  // This processor has no lookahead and fails at the start of a block, so the end is looked for
  // near frame 9600, give or take two blocks, without `DELAY`.
  assert.ok(Math.abs(samples.findLastIndex(Boolean) - 0.2 * RATE) < 256);
  assert.deepEqual(heard, [
    'error Bộ bảo vệ âm thanh không hoạt động; đã dừng đầu ra. Hãy mở lại app: Bộ xử lý đầu ra bị gián đoạn. Âm thanh đã dừng; hãy mở lại app.',
  ]);
});

test("the test tone is short and soft, and needs effects that aren't paused", async () => {
  const { answers, samples, heard } = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ seconds: 0.6 });
    const answers = [await studio.engine.playTestTone()];
    await studio.until(0.4);
    studio.engine.pauseEffects();
    answers.push(await studio.engine.playTestTone());
    return { answers, samples: await studio.record(), heard: studio.heard };
  });
  assert.deepEqual(answers, [true, false]);
  assert.ok(Math.abs(Math.max(...samples) - 0.08) < 1e-4);
  assert.ok(largestStep(samples) < CLICK);
  // The tone lasts 0.3 s, 14,400 frames. A few frames of tolerance are needed, as its fade and its
  // wave both come close to 0 at the end.
  assert.ok(Math.abs(samples.findLastIndex(Boolean) - (DELAY + 0.3 * RATE)) < 4);
  // The tone has no file, hence an `effectended` with null. The second attempt, during the pause,
  // is refused with a message.
  assert.deepEqual(heard, ['effectended null', 'error Hiệu ứng đang tạm dừng. Bấm tiếp tục trước khi thử âm']);
});

test('effects: the thirteenth drops the oldest pad, a pause parks them, an exclusive one stands alone', async () => {
  const seen = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({
      seconds: 2,
      files: { a: page.tone(1, () => 0), b: page.tone(0.1, () => 0) },
    });
    const { engine, heard } = studio;
    const seen: unknown[] = [];
    const look = () => {
      const { activeEffects, pausedEffects, effectsPaused, effectAssetId, effectState } = engine.status;
      seen.push(`${activeEffects} ${pausedEffects} ${effectsPaused} ${effectAssetId} ${effectState}`);
    };
    // Only the first is played for gifts. The answers come out as 1011…: the thirteenth effect
    // pushes out the second, which is the oldest pad, and spares the older gift.
    const plays = Array.from({ length: 13 }, (_, i) => engine.playEffect('a', { forGifts: i === 0 }));
    // Nothing is awaited yet, so all thirteen are still loading and none counts as active.
    look();
    seen.push((await Promise.all(plays)).map(Number).join(''));
    look();
    engine.pauseEffects();
    look();
    // What still loads at a pause never starts; what is asked for during the pause waits.
    const waiting = engine.playEffect('b');
    // A second pause, though effects are paused already, calls off the one that is loading:
    // `waiting` answers false. The effect asked for next finds no further pause, gets ready and
    // answers true.
    engine.pauseEffects();
    seen.push(await waiting, await engine.playEffect('b'));
    look();
    // An exclusive effect throws out the twelve that wait and also ends the pause.
    await engine.playEffect('b', { exclusive: true });
    look();
    // The listener starts `a` from within the event, so the status after it must say loading and
    // not stopped.
    engine.on('effectended', () => engine.playEffect('a'));
    engine.on('status', ({ effectState }) => heard.push(effectState));
    heard.length = 0;
    await studio.until(0.2);
    seen.push(heard.slice(heard.indexOf('effectended b'), heard.indexOf('effectended b') + 3).join(', '));
    // `a` lasts 1 s, so this seeks to its very end. The effect stops without an `effectended`;
    // otherwise the listener would have started it once more and the count below would be 2.
    engine.seekEffects(1);
    look();
    seen.push(heard.filter((event) => event.startsWith('effectended')).length);
    return seen;
  });
  assert.deepEqual(seen, [
    '0 0 false a loading',
    '1011111111111',
    '12 0 false a playing',
    '0 12 true a paused',
    false,
    true,
    '0 12 true b paused',
    '1 0 false b playing',
    // The status after the end already knows what the listener started.
    'effectended b, loading, loading',
    '0 0 false null stopped',
    1,
  ]);
});

test('music: ends, waits, repeats and gives way to newer music', async () => {
  const seen = await browser.page.evaluate(async () => {
    const files = { song: page.tone(0.4, () => 0.1), other: page.tone(1, () => 0.1) };
    const studio = new page.VirtualStudio({ seconds: 4, files });
    const { engine, heard } = studio;
    const seen: unknown[] = [];
    const look = () => {
      const { musicAssetId, musicState, currentTime, duration } = engine.status;
      seen.push(`${musicAssetId} ${musicState} ${currentTime.toFixed(2)} ${duration}`);
    };
    const first = engine.playMusic('song');
    look();
    // Overtakes `song` while that still loads, so the first call answers false without an error.
    // Of the 1 s file, 0.5 s remain after the trim.
    const second = engine.playMusic('other', { trimStart: 0.5 });
    // The seek and the pause come before the file is ready and have to hold once it is: it then
    // waits at 0.20.
    engine.seekMusic(0.2);
    engine.pauseMusic();
    seen.push(await first, await second);
    look();
    await engine.resumeMusic();
    await studio.until(0.16);
    look();
    // Beyond the end the position is held at the duration, 0.50, and the music rests there as
    // paused, with no `musicended`.
    engine.seekMusic(9);
    look();
    await engine.playMusic('song', { loop: true });
    // 0.56 s after the start at 0.16 s, less the lead, the loop is in its second round: about 0.55
    // − 0.4 = 0.15.
    await studio.until(0.72);
    look();
    // The round under way still plays to its end, shortly before 0.97 s; only then does
    // `musicended` come, the single one of this test.
    engine.setMusicLoop(false);
    await studio.until(1.2);
    look();
    await engine.resumeMusic();
    look();
    seen.push(await engine.playMusic('song', { playbackRate: 3 }));
    look();
    // The file is 0.4 s long, so nothing is left to play. That shows only after loading, when the
    // former music has already given way.
    seen.push(await engine.playMusic('song', { trimStart: 0.4 }));
    look();
    return [...seen, ...heard];
  });
  assert.deepEqual(seen, [
    'song stopped 0.00 0',
    false,
    true,
    'other paused 0.20 0.5',
    'other playing 0.35 0.5',
    'other paused 0.50 0.5',
    'song playing 0.15 0.4',
    'song stopped 0.00 0.4',
    'song playing 0.00 0.4',
    // Refused options leave the music alone; a refused file ends it.
    false,
    'song playing 0.00 0.4',
    false,
    'null stopped 0.00 0',
    'musicended',
    'error Không phát được nhạc: Tốc độ phát phải từ 0,25 đến 2 lần.',
    'error Không phát được nhạc: Đoạn phát nằm ngoài thời lượng tệp âm thanh.',
  ]);
});

test('music that is lined up begins with the end of the present one, unless that or the plan changes', async () => {
  const samples = await browser.page.evaluate(async () => {
    const files = { first: page.tone(0.5, () => 0.4), second: page.tone(0.5, () => 0.2) };
    const studio = new page.VirtualStudio({ seconds: 9, files });
    const { engine } = studio;
    engine.setMusicVolume(1);
    let goesOn = true;
    let volume = 1;
    engine.on('musicended', () => {
      // During the event the status still names the music that ended. The check keeps the end of
      // `second` from starting it again.
      if (goesOn && engine.status.musicAssetId === 'first') void engine.playMusic('second', { volume });
    });
    const lineUp = async (sec: number) => {
      await studio.until(sec);
      await engine.playMusic('first');
      // There is no such file. Lining it up raises no error, and the next call takes its place.
      engine.lineUpMusic('lost');
      engine.lineUpMusic('second');
      // Leaves 0.1 s of `first` to play, in which each case below changes the music or the plan.
      await studio.until(sec + 0.4);
    };
    await lineUp(0);
    await lineUp(1.5);
    // The pause lasts from 1.9 to 2 s, so `first` ends at about 2.1 s and not at 2 s, and the
    // lined-up music must move with it.
    engine.pauseMusic();
    await studio.until(2);
    await engine.resumeMusic();
    await lineUp(3);
    // From 0.2 another 0.3 s remain: the change moves from 3.5 to about 3.7 s.
    engine.seekMusic(0.2);
    await lineUp(4);
    // As a loop `first` has no end, so `second` must not set in at 4.5 s. The next `playMusic`
    // names no loop and plays once again.
    engine.setMusicLoop(true);
    await lineUp(5);
    volume = 0.5;
    // Lined up anew at half volume, `second` gives 0.2 × 0.5 = 0.1 from its beginning. The
    // listener asks for the same volume, so that its call matches what was lined up.
    engine.lineUpMusic('second', { volume });
    await lineUp(6.5);
    goesOn = false;
    await studio.until(7.4);
    await lineUp(7.5);
    engine.lineUpMusic(undefined);
    return studio.record();
  });
  assert.ok(largestStep(samples) < CLICK);
  assert.deepEqual(levelsAt(samples, [0.49, 0.53, 0.99, 1.04]), [0.4, 0.2, 0.2, 0]);
  assert.deepEqual(levelsAt(samples, [1.89, 1.95, 2.03, 2.09, 2.15, 2.5]), [0.4, 0, 0.4, 0.4, 0.2, 0.2]);
  assert.deepEqual(levelsAt(samples, [3.39, 3.6, 3.8]), [0.4, 0.4, 0.2]);
  assert.deepEqual(levelsAt(samples, [4.39, 4.6, 4.9]), [0.4, 0.4, 0.4]);
  assert.deepEqual(levelsAt(samples, [5.49, 5.51, 5.9]), [0.4, 0.1, 0.1]);
  // What nobody asks for in that moment falls silent, and what was called off is never heard.
  assert.deepEqual(levelsAt(samples, [6.99, 7.1, 7.99, 8.01]), [0.4, 0, 0.4, 0]);
});

test('files are decoded once and the last 24 are kept', async () => {
  const { loaded, peaks } = await browser.page.evaluate(async () => {
    const files = Object.fromEntries(
      Array.from({ length: 25 }, (_, i) => [`file${i}`, page.tone(0.1, (sec) => (sec < 0.05 ? -0.5 : 2))]),
    );
    const { engine, loaded } = new page.VirtualStudio({ files });
    // Three requests at the same time must share one load: `loaded` names `file0` once before the
    // next file.
    await Promise.all([engine.playEffect('file0'), engine.playEffect('file0'), engine.getAudioInfo('file0')]);
    for (const assetId of Object.keys(files)) {
      await engine.getAudioInfo(assetId);
      // Using `file0` after each other file keeps it among the latest. The 25th file therefore
      // pushes out `file1`, the one unused for longest.
      await engine.getAudioInfo('file0');
    }
    // `file2` must still be there; only `file1`, asked for next, appears in `loaded` a second
    // time.
    await engine.getAudioInfo('file2');
    await engine.getAudioInfo('file1');
    const { peaks } = await engine.getAudioInfo('file0', { bins: 4 });
    return { loaded, peaks };
  });
  assert.deepEqual(loaded, [...Array.from({ length: 25 }, (_, i) => `file${i}`), 'file1']);
  // Peaks are sizes without sign, capped at 1: the first half at −0.5 gives 0.5, the second at 2
  // gives 1.
  assert.deepEqual(peaks, [0.5, 0.5, 1, 1]);
});

test('a file that can not be played is refused with its reason', async () => {
  const heard = await browser.page.evaluate(async () => {
    // Frames of an MP3 file that states no duration, all silent.
    const mp3 = (bitRateIndex: number, kbps: number, seconds: number) => {
      // The bytes of one frame, which holds 1152 samples: at 32 kbps, 104. The array is a whole
      // number of frames long, so each step of the loop lands on the start of one.
      const size = Math.floor((144_000 * kbps) / 44_100);
      const bytes = new Uint8Array(size * Math.round((seconds * 44_100) / 1152));
      for (let at = 0; at < bytes.length; at += size) bytes.set([0xff, 0xfb, bitRateIndex << 4, 0xc0], at);
      return bytes;
    };
    // Decoded to 32-bit samples the hour takes over 600 MB even with one channel, far beyond 256
    // MiB. In `song` 20 s at 32 kbps come before 100 s at 320; judged by its opening alone, its
    // size would mean about 1020 s instead of 120.
    const files = {
      empty: new Uint8Array(),
      noise: new Uint8Array(100).fill(7),
      video: new TextEncoder().encode('....ftypisom........'),
      hour: mp3(1, 32, 3600),
      song: new Uint8Array(await new Blob([mp3(1, 32, 20), mp3(14, 320, 100)]).arrayBuffer()),
    };
    const { engine, heard } = new page.VirtualStudio({ files });
    for (const assetId of ['', 'missing', ...Object.keys(files)]) {
      // A failure reaches `heard` through the `error` event. The rejection that comes with it is
      // swallowed, or the first refused file would end the loop.
      await engine.getAudioInfo(assetId).then(
        ({ duration }) => heard.push(`${assetId} ${Math.round(duration)} s`),
        () => {},
      );
    }
    return heard;
  });
  const prefix = 'error Không đọc được thông tin âm thanh: ';
  assert.deepEqual(heard, [
    `${prefix}Chưa chọn tệp âm thanh.`,
    `${prefix}Không có tệp missing.`,
    `${prefix}Tệp âm thanh rỗng.`,
    `${prefix}Không giải mã được tệp âm thanh. Tệp có thể bị hỏng hoặc dùng codec chưa được hỗ trợ.`,
    `${prefix}Không đọc được rãnh âm thanh được hỗ trợ trong MP4/M4A. Tệp có thể không có âm thanh hoặc dùng codec chưa được hỗ trợ.`,
    `${prefix}Tệp quá dài để giải mã: tối đa 256 MiB dữ liệu PCM mỗi tệp.`,
    // Its silent opening lets it look like an hour, too.
    'song 120 s',
  ]);
});

test('only the microphone asked for last is open, and its loss is told', async () => {
  const seen = await browser.page.evaluate(async () => {
    const { engine, heard } = new page.VirtualStudio({});
    const streams: MediaStream[] = [];
    const permission = Promise.withResolvers<void>();
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    // Each stream is opened and noted but held back until `permission` resolves, so both requests
    // are under way before either gets its microphone.
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await getUserMedia(constraints);
      streams.push(stream);
      await permission.promise;
      return stream;
    };
    const asked = async (count: number) => {
      while (streams.length < count) await new Promise((resolve) => setTimeout(resolve));
    };
    const open = () => streams.map((stream) => stream.getAudioTracks()[0]!.readyState).join(' ');

    const older = engine.startMic();
    await asked(1);
    const newer = engine.startMic('default');
    await asked(2);
    permission.resolve();
    const seen: unknown[] = [await older, await newer, open(), engine.status.micActive];
    // An event sent by hand doesn't end the track. That it reads `ended` afterwards shows that the
    // engine closed it.
    streams[1]!.getAudioTracks()[0]!.dispatchEvent(new Event('ended'));
    seen.push(open(), engine.status.micActive);
    seen.push(await engine.startMic('no such device'));
    return [...seen, ...heard];
  });
  assert.deepEqual(seen, [
    false,
    true,
    'ended live',
    true,
    'ended ended',
    false,
    false,
    'error Microphone đã ngắt kết nối. Chọn lại microphone để tiếp tục giảm nhạc tự động',
    'error Không tìm thấy microphone đã chọn',
  ]);
});

test('output devices are chosen one after the other, and nothing is heard after the end', async () => {
  const seen = await browser.page.evaluate(async () => {
    const { engine, heard } = new page.VirtualStudio({ files: { steady: page.tone(1, () => 0.4) } });
    const chosen: string[] = [];
    // Gives the offline context a device choice whose first call takes longest. Were the calls not
    // queued, `gone` and the default would be noted before `slow`.
    Object.assign(OfflineAudioContext.prototype, {
      async setSinkId(deviceId: string) {
        await new Promise((resolve) => setTimeout(resolve, deviceId === 'slow' ? 20 : 0));
        chosen.push(deviceId);
        if (deviceId === 'gone') throw new Error('Unplugged.');
      },
    });
    // The failure in the middle must not hold up the next choice. "default" arrives at the context
    // as ''.
    const answers = await Promise.all(['slow', 'gone', 'default'].map((deviceId) => engine.setOutputDevice(deviceId)));
    const playing = engine.playEffect('steady');
    // Comes while the effect still loads; `playing` then answers false instead of starting sound
    // on a closed engine.
    await engine.destroy();
    engine.on('status', () => heard.push('status'));
    answers.push(await playing, await engine.playMusic('steady'), await engine.resumeEffects());
    // After `destroy` no `error` event is sent any more, so the rejection alone carries the
    // message and it is heard once.
    await engine.getAudioInfo('steady').catch((error: Error) => heard.push(error.message));
    return { chosen, answers, heard };
  });
  assert.deepEqual(seen, {
    chosen: ['slow', 'gone', ''],
    answers: [true, false, true, false, false, false],
    heard: ['error Không đổi được đầu ra âm thanh: Unplugged.', 'Bộ phát đã đóng.'],
  });
});

test('sound goes on after the loss of its device, or the MC is told', async () => {
  const seen = await browser.page.evaluate(async () => {
    const studio = new page.VirtualStudio({ files: { steady: page.tone(1, () => 0.4) } });
    const { engine, heard } = studio;
    const state = () => engine.status.outputDiagnostics.contextState;
    await engine.playMusic('steady');
    studio.loseDevice({ opens: true });
    // Gives the engine a turn to reopen its output by itself; no operation is called before the
    // state is read.
    await new Promise((resolve) => setTimeout(resolve));
    const seen: unknown[] = [state(), heard.length];
    studio.loseDevice({ opens: false });
    // While no device opens, an effect is refused and the context stays suspended. The music isn't
    // stopped by that, and below it still reads as playing once a device is back.
    seen.push(await engine.playEffect('steady'), state());
    studio.loseDevice({ opens: true });
    seen.push(await engine.playEffect('steady'), state(), engine.status.musicState);
    // The same message may come once per attempt, so repeats are dropped.
    return [...seen, ...new Set(heard)];
  });
  assert.deepEqual(seen, [
    'running',
    0,
    false,
    'suspended',
    true,
    'running',
    'playing',
    'error Không mở được thiết bị âm thanh',
  ]);
});

test("files are decoded to the device's rate, or to 48 kHz where that is too low or too high, and one context alone stays open", async () => {
  const seen = await browser.page.evaluate(async () => {
    const seen: number[][] = [];
    for (const deviceRate of [16_000, 44_100, 48_000, 192_000]) {
      let open = 0;
      class Device extends OfflineAudioContext {
        /**
         * Without a rate the context takes that of the pretended device, as a real one would; a
         * rate that is asked for wins. `open` counts the contexts made and not yet closed.
         */
        constructor({ sampleRate = deviceRate }: AudioContextOptions) {
          super(2, 1, sampleRate);
          open++;
        }
        async close() {
          open--;
        }
      }
      Object.assign(globalThis, { AudioContext: Device });
      const engine = new page.AudioEngine({ loadAsset: async () => page.tone(1, () => 0.4), protectorUrl: '' });
      // For 16,000 and 192,000 Hz the expected pair is 48,000 and 1: if a context at the device's
      // own rate was opened to learn it, it must be closed again.
      seen.push([(await engine.getAudioInfo('steady')).sampleRate, open]);
    }
    return seen;
  });
  assert.deepEqual(seen, [
    [48_000, 1],
    [44_100, 1],
    [48_000, 1],
    [48_000, 1],
  ]);
});

test('an engine takes only a latency that it can work with', async () => {
  const accepted = await browser.page.evaluate(() =>
    [0.02, 0.25, 'playback' as const, 0.019, 0.251, Number.NaN].filter((latencyHint) => {
      try {
        // Building an engine opens no device, so this checks the hint alone. Both bounds are
        // allowed, and NaN fails every comparison and is refused like a number out of range.
        return new page.AudioEngine({ loadAsset: async () => new ArrayBuffer(), protectorUrl: '', latencyHint });
      } catch {
        return false;
      }
    }),
  );
  assert.deepEqual(accepted, [0.02, 0.25, 'playback']);
});
