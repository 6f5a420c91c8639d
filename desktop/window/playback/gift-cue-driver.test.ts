/*
 * Plays gifts on a test stage inside a browser page and compares what started, and at which
 * second, with a worked-out list. An entry such as 'an 4' names the sound and its start. The lists
 * show the lengths to reckon with: 4 seconds for a Dancer's ordinary track, 6 for a song, 2 for
 * big, 1 for cut and clap, 12 for long. The strings in lines are what the MC reads about the queue
 * at that moment.
 */
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { openTestPage } from '../../../scripts/testing/pages.ts';

/**
 * Declared for its types alone. Functions given to run execute in the browser and can't see
 * variables of this file, so values go in as the argument and come back as the result.
 */
declare const page: typeof import('../testing/gift-stage.page.ts');

const browser = await openTestPage('desktop/window/testing/gift-stage.page.ts');
after(browser.close);
/**
 * Bound because evaluate needs its page as this.
 */
const run = browser.page.evaluate.bind(browser.page);

test("a Dancer's gifts queue without a gap, and another's cuts in once the track has been heard", async () => {
  const { started, lines, startedByEnd } = await run(async () => {
    const stage = await page.GiftStage.open({ music: { cutAfterSec: 3 } });
    const startedByEnd: number[] = [];
    // Counts the starts at the moment an end is reported, which shows whether the next sound was
    // already under way.
    stage.engine.on('effectended', () => startedByEnd.push(stage.started.length));
    const lines: string[] = [];
    // The line is read right after the gift, before any time passes, so it shows the immediate
    // reaction.
    const gift = async (sec: number, dancerId: string, units = 1) => {
      await stage.until(sec);
      stage.gift(dancerId, { units });
      lines.push(stage.line);
    };
    await gift(0, 'an', 2);
    await gift(1, 'binh');
    await gift(2, 'an');
    await gift(5, 'binh');
    await gift(6, 'chi');
    await stage.until(7.5);
    lines.push(stage.line);
    await stage.until(13);
    return { started: stage.started, lines: [...lines, stage.line], startedByEnd };
  });
  assert.deepEqual(lines, [
    'Hàng chờ: An còn 1 bài',
    'An · sắp chuyển sang Bình',
    'Hàng chờ: An còn 2 bài',
    'An · sắp chuyển sang Bình',
    'An · sắp chuyển sang Chi',
    'Tiếng ngắt → Chi',
    '',
  ]);
  // Bình's first cut, due at 3, is dropped because An gets another gift at 2. An's second track
  // starts at 4 and may be cut 3 seconds later, at 7; the cut sound takes one second, so Chi
  // starts at 8.
  assert.deepEqual(started, ['an 0', 'an 4', 'cut 7', 'chi 8']);
  // What follows a sound has started before the engine's event of its end is over.
  assert.deepEqual(startedByEnd, [2, 4, 4]);
});

test('an interrupt sound is cut after 8 seconds, and one that is lost is passed over', async () => {
  const cutWith = (cutPadId: string) =>
    run(async (id) => {
      const stage = await page.GiftStage.open({ music: { cutPadId: id } });
      stage.gift('an');
      await stage.until(1);
      stage.gift('binh');
      await stage.until(10);
      return stage.started;
    }, cutPadId);
  // The long sound would last until 13 but is cut at 1 + 8 = 9.
  assert.deepEqual(await cutWith('long'), ['an 0', 'long 1', 'binh 9']);
  // A sound that fails still shows as a start, and Bình follows within the same second. With an id
  // that isn't found, nothing is tried at all.
  assert.deepEqual(await cutWith('lost'), ['an 0', 'lost 1', 'binh 1']);
  assert.deepEqual(await cutWith('gone'), ['an 0', 'binh 1']);
});

test('a big gift repeats its sound until the MC picks the song; who was gifted meanwhile dances after it', async () => {
  const stage = await run(async () => {
    const stage = await page.GiftStage.open({ music: { catchUp: true } });
    const lines: string[] = [];
    // Reads the line after each wait, so the four lines belong to the seconds 3.5, 4, 10 and 11.
    const until = async (sec: number) => {
      await stage.until(sec);
      lines.push(stage.line);
    };
    stage.gift('an');
    await stage.until(1);
    stage.gift('an', { diamondsEach: 5000, giftName: 'Sư tử' });
    stage.gift('binh', { units: 2 });
    await until(3.5);
    await stage.driver.playDancerTrack('an-s30');
    stage.gift('chi', { diamondsEach: 500, giftName: '' });
    await until(4);
    await until(10);
    await until(11);
    return { lines, started: stage.started, told: stage.told, notices: stage.notices, waiting: stage.requests.length };
  });
  // The big sound cuts An's track at 1 and repeats at 3 until the song is picked at 3.5. The song
  // ends at 9.5, the applause takes a second, and Bình follows at 10.5.
  assert.deepEqual(stage.started, ['an 0', 'big 1', 'big 3', 'an-song 3.5', 'clap 9.5', 'binh 10.5']);
  assert.deepEqual(stage.lines, [
    'Tiếng quà lớn (lặp) · chờ MC chọn bài · sau bài: Bình',
    'Đang biểu diễn: An · khóa · sau bài: Bình',
    'Vỗ tay → Bình · còn 1 bài chờ',
    'Hàng chờ: Bình còn 1 bài',
  ]);
  // A gift without a name is called by its id. Chi's big gift makes no sound during a performance
  // but still waits, and An's counts too although her song has been played: hence 2.
  assert.deepEqual(stage.notices, [
    'Quà lớn Sư tử (5.000 kim cương) cho An: MC chọn bài biểu diễn.',
    'Quà lớn #5655 (500 kim cương) cho Chi: MC chọn bài biểu diễn. Đang biểu diễn nên không phát tiếng hiệu ứng.',
    'Hết bài. Còn 2 quà lớn chờ biểu diễn: bấm “Chờ biểu diễn” ở thanh dưới để chọn bài.',
  ]);
  // A new state is reported when the big sound starts, when the song takes over and when the song
  // is done.
  assert.deepEqual(stage.told, [
    { full: false, big: false },
    { full: false, big: true },
    { full: true, big: false },
    { full: false, big: false },
  ]);
});

test("a big gift's sound gives up after three minutes", async () => {
  const started = await run(async () => {
    const stage = await page.GiftStage.open({ seconds: 190, music: { bigPads: ['long', '', ''] } });
    stage.gift('an', { diamondsEach: 500 });
    await stage.until(189);
    return stage.started;
  });
  // Starts 12 seconds apart from 0 to 168 make 15. The next would fall on 180, which is the
  // three-minute limit.
  assert.equal(started.length, 15);
  // Each start comes a moment after the end before it.
  assert.match(started.at(-1) ?? '', /^long 168/);
});

test('a repetition cuts off no pad that the MC plays beside it, and is one, whatever the pad plays', async () => {
  // Plays a pad one second into the big sound, then counts what sounds in the middle of the later
  // repetitions.
  const repeatBeside = (pad: string) =>
    run(async (padId) => {
      const stage = await page.GiftStage.open({ overlap: true });
      const sounding: number[] = [];
      stage.gift('an', { diamondsEach: 500 });
      await stage.until(1);
      void stage.play(padId);
      for (const sec of [2.5, 3.5, 4.5, 5.5, 6.5]) {
        await stage.until(sec);
        sounding.push(stage.engine.status.activeEffects);
      }
      return { started: stage.started, sounding };
    }, pad);
  // The pad's song lasts from 1 to 7, so every reading finds two sounds: the song and the current
  // repetition.
  assert.deepEqual(await repeatBeside('beside'), {
    started: ['big 0', 'an-song 1', 'big 2', 'big 4', 'big 6'],
    sounding: [2, 2, 2, 2, 2],
  });
  // Here the pad plays the same sound as the repetition. It ends at 3, so two sounds are heard at
  // 2.5 and one from then on; the repetitions keep their own rhythm of 2, 4 and 6.
  assert.deepEqual(await repeatBeside('same'), {
    started: ['big 0', 'big 1', 'big 2', 'big 4', 'big 6'],
    sounding: [2, 1, 1, 1, 1],
  });
});

test("no timer ends the MC's pause", async () => {
  const started = await run(async () => {
    const stage = await page.GiftStage.open({ music: { cutAfterSec: 2, cutPadId: 'long' } });
    const pause = async (from: number, to: number) => {
      await stage.until(from);
      stage.engine.pauseEffects();
      await stage.until(to);
      await stage.engine.resumeEffects();
    };
    stage.gift('an');
    stage.gift('binh');
    await pause(1, 11);
    await pause(15, 25);
    await stage.until(31);
    return stage.started;
  });
  // Just the time heard counts. An has played 1 of 2 seconds when the pause begins, so the cut
  // comes at 12, one second after the resume. The long sound has 3 of its 8 seconds by 15 and gets
  // the other 5 from 25 to 30.
  assert.deepEqual(started, ['an 0', 'long 12', 'binh 30']);
});

test("no gift ends the MC's pause: what it starts comes with the resume", async () => {
  const { started, lines, counts } = await run(async () => {
    const stage = await page.GiftStage.open({ seconds: 60, music: { cutAfterSec: 2, catchUp: true } });
    const lines: string[] = [];
    // The gifts arrive after the pause has begun and the line is read while it lasts; the resume
    // follows 5 seconds after the start.
    const pauseAt = async (sec: number, gifts: () => void) => {
      await stage.until(sec);
      stage.engine.pauseEffects();
      gifts();
      lines.push(stage.line);
      await stage.until(sec + 5);
      await stage.engine.resumeEffects();
    };
    stage.gift('an', { units: 2 });
    await pauseAt(3, () => stage.gift('binh'));
    // A pad is none of the gift music, and a big gift asks for its song at once.
    await stage.until(15);
    void stage.play('pad');
    await pauseAt(15.5, () => {
      stage.gift('an', { units: 2 });
      stage.gift('chi');
    });
    await stage.until(30);
    stage.gift('an');
    let counts: number[] = [];
    await pauseAt(31, () => {
      stage.gift('an', { diamondsEach: 500 });
      stage.gift('binh');
      // Taken during the pause, before the resume could add anything.
      counts = [stage.requests.length, stage.told.length];
    });
    await stage.until(37);
    stage.driver.endBigSound();
    // With nothing there that is paused, the track itself shows that it waits.
    await stage.until(45);
    stage.engine.pauseEffects();
    stage.gift('lost');
    stage.gift('an');
    await stage.until(50);
    lines.push(stage.engine.status.effectState);
    return { started: stage.started, lines, counts };
  });
  // One row per pause. An had already been heard for 3 seconds, more than the 2 required, so the
  // cut follows at the resume itself, at 8. In the second row her track starts fresh at 20.5 and
  // is cut 2 seconds later.
  assert.deepEqual(started, [
    ...['an 0', 'cut 8', 'binh 9'],
    ...['pad 15', 'an 20.5', 'cut 22.5', 'chi 23.5'],
    ...['an 30', 'big 36', 'binh 37'],
    ...['lost 45', 'an 45'],
  ]);
  assert.deepEqual(lines, [
    'Hàng chờ: An còn 1 bài · Sau tạm dừng: Bình',
    'Sau tạm dừng: An, Chi',
    'Sau tạm dừng: Tiếng quà lớn, Bình',
    'paused',
  ]);
  // Nothing of the big gift was heard yet that widgets could hide for.
  assert.deepEqual(counts, [1, 1]);
});

test('a pause at the very end of a track, or a big gift that is dropped in one, takes no paid track along', async () => {
  const started = await run(async () => {
    const stage = await page.GiftStage.open({ music: { catchUp: true } });
    const pauseAt = async (sec: number, act: () => void) => {
      await stage.until(sec);
      stage.engine.pauseEffects();
      act();
      await stage.until(sec + 2);
      await stage.engine.resumeEffects();
    };
    stage.gift('an', { units: 3 });
    // Four seconds is exactly the length of the first track, so the pause meets its end and the
    // next one must wait for the resume at 6.
    await pauseAt(4, () => {});
    // The big gift comes and is dropped within the same pause. The track that was paused must go
    // on with its remaining 3 seconds, from 9 to 12.
    await pauseAt(7, () => {
      stage.gift('chi', { diamondsEach: 500 });
      stage.driver.endBigSound();
    });
    await stage.until(13);
    stage.gift('an', { diamondsEach: 500 });
    stage.gift('binh', { units: 2 });
    await pauseAt(14, () => stage.driver.endBigSound());
    await stage.until(21);
    return stage.started;
  });
  // The third track is cut at 13 by a big sound that did start. Once that is dropped, both of
  // Bình's tracks follow after the resume, at 16 and 20.
  assert.deepEqual(started, ['an 0', 'an 6', 'an 12', 'big 13', 'binh 16', 'binh 20']);
});

test('gifts that come in a pause go the way of the dance with whatever the MC does then', async () => {
  // Each run has one track of An's paused, two more of hers queued and Bình waiting; with 'song' a
  // big gift for An is added. The act then decides who of them still plays.
  const pausedUntil = (act: 'stop' | 'pad' | 'own' | 'song') =>
    run(async (what) => {
      const stage = await page.GiftStage.open({ music: { catchUp: true } });
      stage.gift('an', { units: 2 });
      await stage.until(1);
      stage.engine.pauseEffects();
      stage.gift('an');
      if (what === 'song') stage.gift('an', { diamondsEach: 500 });
      stage.gift('binh');
      await stage.until(2);
      if (what === 'stop') stage.engine.stopAll();
      else if (what === 'pad') void stage.play('pad');
      else void stage.driver.playDancerTrack(what === 'own' ? 'an-s15' : 'an-s30');
      await stage.until(16);
      return stage.started;
    }, act);
  assert.deepEqual(await pausedUntil('stop'), ['an 0']);
  assert.deepEqual(await pausedUntil('pad'), ['an 0', 'pad 2']);
  // An ordinary track of her own keeps An's queue, so her two queued tracks follow at 6 and 10,
  // and Bình does not get in.
  assert.deepEqual(await pausedUntil('own'), ['an 0', 'an 2', 'an 6', 'an 10']);
  // A song is a performance: applause and Bình come after it, and An's queued tracks are dropped.
  assert.deepEqual(await pausedUntil('song'), ['an 0', 'an-song 2', 'clap 8', 'binh 9']);
});

test('a track that can’t be played uses up one gift alone, and a song that can’t leads to who waited behind it', async () => {
  const { started, notices } = await run(async () => {
    const stage = await page.GiftStage.open({ music: { catchUp: true } });
    stage.gift('lost', { units: 3 });
    await stage.until(1);
    stage.gift('an', { diamondsEach: 500 });
    stage.gift('binh');
    await stage.driver.playDancerTrack('lost-s30');
    await stage.until(8);
    return { started: stage.started, notices: stage.notices.length };
  });
  // Three gifts give three attempts in the same second, one for each. The song that fails at 1
  // gets no applause, and Bình starts at once.
  assert.deepEqual(started, ['lost 0', 'lost 0', 'lost 0', 'big 1', 'lost 1', 'binh 1']);
  assert.equal(notices, 1);
});

test('the Dancer’s next track stands in for one that can’t be played, also for who cuts in on it', async () => {
  const started = await run(async () => {
    // An has two tracks here. With this stored bag the draw brings up the one that can't be played
    // first, which the expected list relies on.
    localStorage.setItem('dancer-random:room:an', JSON.stringify({ bag: ['an-s15'] }));
    const stage = await page.GiftStage.open({ music: { cutAfterSec: 2 }, tracks: ['lost', 'an'] });
    stage.gift('an');
    stage.gift('binh');
    await stage.until(4);
    return stage.started;
  });
  // The 2 seconds before the cut are counted from the track that stands in, so Bình still gets her
  // turn.
  assert.deepEqual(started, ['lost 0', 'an 0', 'cut 2', 'binh 3']);
});

test('a pause while a gift’s track still loads keeps the queue', async () => {
  const { paused, started } = await run(async () => {
    const stage = await page.GiftStage.open();
    stage.gift('an', { units: 2 });
    // Pauses in the same step as the gift, before its track has had time to load.
    stage.engine.pauseEffects();
    await stage.until(3);
    const paused = [stage.engine.status.effectState, stage.line];
    await stage.engine.resumeEffects();
    await stage.until(8);
    return { paused, started: stage.started };
  });
  assert.deepEqual(paused, ['paused', 'Hàng chờ: An còn 1 bài']);
  // The first track is listed at 0 but is silent until 3, so it ends at 7 and the queued one
  // follows then.
  assert.deepEqual(started, ['an 0', 'an 7']);
});

test('the gift sounds and every Dancer’s next track are prepared, hers first whose turn it is', async () => {
  const prepared = await run(async () => {
    const stage = await page.GiftStage.open();
    const prepared: string[] = [];
    // Replaced by a recorder that writes each request as one string, which makes the order easy to
    // compare.
    stage.engine.prepare = (assetIds) => prepared.push(assetIds.join(' '));
    stage.driver.draw?.(undefined);
    stage.driver.draw?.(undefined);
    stage.gift('chi');
    return prepared;
  });
  // Two draws with nothing changed give a single request. The gift causes the second one by
  // itself: the gift sounds now come first, then Chi, whose turn it is, then the others in their
  // usual order.
  assert.deepEqual(prepared, ['an binh chi lost', 'cut big big clap chi an binh lost']);
});

test('what the MC starts or stops ends the dance, an effect beside the track does not', async () => {
  const danceAnd = (act: 'pad' | 'beside' | 'part' | 'stop' | 'own') =>
    run(async (what) => {
      // Sounds may overlap just in the two cases where the pad is to play beside the track;
      // otherwise the pad replaces it.
      const stage = await page.GiftStage.open({ overlap: what === 'beside' || what === 'part' });
      stage.gift('an', { units: 2 });
      await stage.until(1);
      if (what === 'stop') stage.engine.stopAll();
      else if (what === 'own') void stage.driver.playDancerTrack('an-s15');
      else void stage.play(what === 'part' ? what : 'pad');
      // Read before any time passes, so it tells whether the queue was given up by the act itself.
      const { line } = stage;
      await stage.until(6);
      return { line, started: stage.started };
    }, act);
  assert.deepEqual(await danceAnd('pad'), { line: '', started: ['an 0', 'pad 1'] });
  assert.deepEqual(await danceAnd('stop'), { line: '', started: ['an 0'] });
  const line = 'Hàng chờ: An còn 1 bài';
  assert.deepEqual(await danceAnd('beside'), { line, started: ['an 0', 'pad 1', 'an 4'] });
  // This pad plays a part of her track.
  assert.deepEqual(await danceAnd('part'), { line, started: ['an 0', 'an 1', 'an 4'] });
  // Her own track, started by the MC, restarts the 4 seconds at 1. The queued one therefore moves
  // from 4 to 5 but is not lost.
  assert.deepEqual(await danceAnd('own'), { line, started: ['an 0', 'an 1', 'an 5'] });
});

test('the playback bar tells a pad from the gift music beside it', async () => {
  const shown = await run(async () => {
    const stage = await page.GiftStage.open({ overlap: true });
    const shown: unknown[] = [];
    const withPad = async (sec: number) => {
      // Looks twice at the same second, first with the gift music alone and then with a pad beside
      // it.
      for (const play of [() => {}, () => stage.play('pad')]) {
        await stage.until(sec);
        await play();
        const { locked, leftSec = 0, sound } = stage.driver.show();
        shown.push([locked, Math.round(leftSec), sound]);
      }
    };
    stage.gift('an', { diamondsEach: 500 });
    await withPad(1);
    await stage.driver.playDancerTrack('an-s30');
    await withPad(3);
    return shown;
  });
  // With a pad beside it the big sound is no longer named, but the remaining seconds stay those of
  // the gift music: 1 of the big sound, 4 of the song that began at 1.
  assert.deepEqual(shown, [
    [false, 1, 'Tiếng quà lớn'],
    [false, 1, ''],
    [true, 4, ''],
    [true, 4, ''],
  ]);
});

test('gifts that play nothing: too cheap, for several, for nobody who can dance, or asking for a song', async () => {
  const { started, requests } = await run(async () => {
    const stage = await page.GiftStage.open();
    stage.gift('an', { diamondsEach: 9 });
    stage.gift('an', { dancerIds: ['an', 'binh'] });
    stage.gift('an', { dancerIds: [] });
    stage.gift('an', { roomId: 'other' });
    stage.gift('an', { special: 'Nhảy theo yêu cầu', rule: 'receiver' });
    // Three ids for which no track starts; none of them appears in the list below.
    for (const id of ['hidden', 'empty', 'gone']) stage.gift(id);
    // The highest level has no sound here.
    stage.gift('hidden', { diamondsEach: 10_001 });
    stage.gift('lost');
    await stage.until(1);
    // Her file was lost: the next gift finds nobody dancing.
    stage.gift('binh');
    return { started: stage.started, requests: stage.requests.map(({ dancerId }) => dancerId) };
  });
  // Bình starts at 1 without a cut sound before her, because the lost track has left nobody to
  // interrupt.
  assert.deepEqual(started, ['lost 0', 'binh 1']);
  // Of all these gifts just one leaves a request, and it names no Dancer.
  assert.deepEqual(requests, [null]);
});
