/*
 * Starts the test app as a separate process and checks the shell from both ends of its bridge.
 * run() executes a function in the app's main process and inPage() in the page of one window; both
 * send the function's source text, so it can't see variables of this module, and data has to go in
 * as the extra argument. The first test shares one app among its subtests, the second launches
 * three processes in turn on one profile, and the third closes the windows one by one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { TestApp } from './testing/app.ts';
import { launchApp, makeProfile } from './testing/launch.ts';

/*
 * What every shell promises the main process and the pages. Runs on Chromium with `npm test`, on Electron with
 * `npm run test:electron`.
 */

const MAIN = 'pages/main.html';
/**
 * These paths are also the keys of the app's window map, by which inPage() finds a window and
 * 'whoami' names it.
 */
const OTHER = 'pages/other.html';

/** Opens both windows; the first may use the microphone. */
async function openWindows({ open }: TestApp): Promise<string[]> {
  // The paths are written out because this function runs in the app's process, where MAIN and
  // OTHER don't exist.
  const main = await open({ path: 'pages/main.html', microphone: true });
  const other = await open({ path: 'pages/other.html' });
  return [main.address, other.address];
}

test('pages call the main process and are told things, and nothing else reaches them', async (t) => {
  // The subtests use this app's two windows one after another, so each has to leave the pages in
  // place for the next.
  const app = await launchApp(await makeProfile(t));
  const [mainAddress = '', otherAddress = ''] = await app.run(openWindows);

  await t.test('a call carries its window and address, a failure its message', async () => {
    const whoami = () => port.call('whoami', []);
    assert.deepEqual(await app.inPage(MAIN, whoami), { ok: true, value: [MAIN, mainAddress] });
    assert.deepEqual(await app.inPage(OTHER, whoami), { ok: true, value: [OTHER, otherAddress] });
    // The app throws an Error with this text; the page should get the bare message, with its
    // accents whole.
    const fail = () => port.call('fail', ['Phòng đang khóa.']);
    assert.deepEqual(await app.inPage(MAIN, fail), { ok: false, error: 'Phòng đang khóa.' });
  });

  await t.test('plain data arrives as it was sent', async () => {
    // A closing script tag, a line separator, a surrogate pair and a NUL would suffer if the data
    // were pasted into script text or badly encoded. 'echo' answers its list of arguments, hence
    // the extra brackets around the value below.
    const value = { text: '"</script>\u2028\ud83c\udfb5\0', list: [1.5, null, true, []], __proto: { nested: {} } };
    assert.deepEqual(await app.inPage(MAIN, (sent) => port.call('echo', [sent]), value), { ok: true, value: [value] });
  });

  await t.test('pushes keep their order', async () => {
    const numbers = await app.inPage(MAIN, () => {
      const received: unknown[] = [];
      return new Promise<unknown[]>((resolve) => {
        // Subscribed before 'count' is called, since a push is lost while nobody listens. The app
        // sends 0 to 1999, so 1999 is the last one.
        const end = port.on('number', (number) => {
          received.push(number);
          if (number !== 1999) return;
          end();
          resolve(received);
        });
        port.call('count', [2000]);
      });
    });
    assert.deepEqual(numbers, [...Array(2000).keys()]);
  });

  await t.test('50 MiB of bytes go there and back', async () => {
    const seen = await app.inPage(MAIN, async () => {
      // 251 has no factor in common with powers of two, so a lost or swapped block shows: without
      // the first 65536 bytes the data would begin with 25 instead of 0.
      const bytes = new Uint8Array(50 * 1024 * 1024).map((_byte, index) => index % 251);
      const reply = await port.call('echo', [new Uint8Array([7, 8]), { bytes }]);
      const [small, { bytes: back }] = (reply as unknown as { value: [Uint8Array, { bytes: Uint8Array }] }).value;
      // Compared in the page, so that a short summary and not the 50 MiB goes back to the test; -1
      // means that no byte differs.
      return [small.join(), back.length, back.findIndex((byte, index) => byte !== index % 251)];
    });
    assert.deepEqual(seen, ['7,8', 50 * 1024 * 1024, -1]);
  });

  await t.test('frames have no bridge, and pages no Node', async () => {
    const found = await app.inPage(MAIN, async () => {
      // One frame of the app's own origin, one blank and one with an origin of its own.
      const frames = ['other.html', 'about:blank', 'data:text/html,'].map((address) => {
        const frame = document.createElement('iframe');
        frame.src = address;
        document.body.append(frame);
        return frame;
      });
      const names = () =>
        frames.flatMap(({ contentWindow }) => {
          try {
            return Object.getOwnPropertyNames(contentWindow).filter((name) => /^(port|__.*)$/.test(name));
          } catch {
            return []; // a frame of another origin
          }
        });
      // Looked at twice, because a frame first holds an empty document and gets its real one
      // later; a bridge could turn up in either.
      const atOnce = names();
      await new Promise((resolve) => frames[0]?.addEventListener('load', resolve));
      const later = names();
      for (const frame of frames) frame.remove();
      return [
        ...atOnce,
        ...later,
        typeof Reflect.get(globalThis, 'require'),
        typeof Reflect.get(globalThis, 'process'),
      ];
    });
    // With no names found in the frames, what remains is the two typeof answers.
    assert.deepEqual(found, ['undefined', 'undefined']);
  });

  await t.test('the top document stays where it is and opens no windows', async () => {
    const stayed = await app.inPage(MAIN, async () => {
      const link = document.createElement('a');
      link.href = 'other.html';
      link.target = '_blank';
      document.body.append(link);
      link.click();
      link.dispatchEvent(new MouseEvent('click', { ctrlKey: true, bubbles: true, cancelable: true }));
      const opened = open('other.html');
      // Changes the address without any request, so it has to be refused inside the page.
      history.pushState(null, '', 'other.html');
      const frame = document.createElement('iframe');
      frame.srcdoc = '<script>top.location = "other.html"</script>';
      document.body.append(frame);
      const page = URL.createObjectURL(new Blob(['gone'], { type: 'text/html' }));
      // The pause gives each navigation time to take effect. If one got through, this script would
      // go with its document, or the address read at the end would differ.
      for (const address of ['other.html', 'https://example.com/', 'about:blank', 'data:text/html,gone', page, '#x']) {
        location.href = address;
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
      return [opened === null, location.href];
    });
    assert.deepEqual(stayed, [true, mainAddress]);
  });

  await t.test('only the window that asked for it may use the microphone, and none anything else', async () => {
    const refused = async () => {
      const uses = {
        // A missing device rejects just like a missing permission, so this needs a microphone; the
        // launcher has Electron fake one.
        microphone: () => navigator.mediaDevices.getUserMedia({ audio: true }),
        camera: () => navigator.mediaDevices.getUserMedia({ video: true }),
        screen: () => navigator.mediaDevices.getDisplayMedia(),
        clipboard: () => navigator.clipboard.readText(),
      };
      const names: string[] = [];
      for (const [name, use] of Object.entries(uses)) {
        await use().catch(() => names.push(name));
      }
      return names;
    };
    assert.deepEqual(await app.inPage(MAIN, refused), ['camera', 'screen', 'clipboard']);
    assert.deepEqual(await app.inPage(OTHER, refused), ['microphone', 'camera', 'screen', 'clipboard']);
  });

  await t.test('sound starts without a click, through an audio worklet', async () => {
    const state = await app.inPage(MAIN, async () => {
      const audio = new AudioContext();
      await audio.audioWorklet.addModule('/worklet.js');
      new AudioWorkletNode(audio, 'still').connect(audio.destination);
      // Under a browser's usual autoplay rule this would stay pending until the user clicks.
      await audio.resume();
      return audio.state;
    });
    assert.equal(state, 'running');
  });
});

test('a second launch is refused and told; quitting waits for the app, whose page storage and secrets last', async (t) => {
  const profile = await makeProfile(t);
  const first = await launchApp(profile);
  await first.run(openWindows);
  // The first app still runs and holds the profile. launchApp() returns at the first message,
  // which here is the refusal.
  const second = await launchApp(profile);
  assert.deepEqual(second.events, ['refused']);
  assert.equal(await second.ended, 0);
  assert.deepEqual(await first.run(({ log }) => log), ['other launch']);

  await first.inPage(MAIN, () => localStorage.setItem('volume', '0.5'));
  // Messages between the processes are JSON, which has no bytes; latin1 maps each byte to one
  // character and back.
  const secret = await first.run(({ shell }) => Buffer.from(shell.secrets.encrypt('khóa bí mật')).toString('latin1'));
  assert.ok(!secret.includes('khóa'));
  // Not awaited, and its failure is ignored: the process may end before it answers, which rejects
  // the pending run.
  first.run(({ shell }) => shell.quit()).catch(() => {});
  assert.equal(await first.ended, 0);
  // The app sends 'ready to quit' after a pause of 100 ms in onQuit, so its arrival shows that
  // quitting waited.
  assert.deepEqual(first.events, ['started', 'ready to quit']);

  const third = await launchApp(profile);
  await third.run(openWindows);
  // Written by the main page and read by the other one: both have the same origin and so the same
  // storage.
  assert.equal(await third.inPage(OTHER, () => localStorage.getItem('volume')), '0.5');
  const decrypt = ({ shell }: TestApp, bytes: string) => shell.secrets.decrypt(Buffer.from(bytes, 'latin1'));
  assert.equal(await third.run(decrypt, secret), 'khóa bí mật');
});

test('closed windows are told of, and the last one too', async (t) => {
  const app = await launchApp(await makeProfile(t));
  await app.run(openWindows);
  const log = await app.run(async ({ windows, log }) => {
    for (const [path, window] of windows) {
      const closed = new Promise<void>((resolve) => {
        // Listens before close() is called, so the event can't be missed. Waiting for each window
        // keeps the log in the order of opening.
        window.on('closed', () => {
          log.push(path);
          resolve();
        });
      });
      window.close();
      await closed;
    }
    // The third entry comes from onAllWindowsClosed, which may run after the last window's own
    // event. The process must outlive its windows to answer.
    while (log.length < 3) await new Promise((resolve) => setTimeout(resolve, 20));
    return log;
  });
  assert.deepEqual(log, [MAIN, OTHER, 'all windows closed']);
});
