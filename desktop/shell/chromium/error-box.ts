/*
 * Runs a separate browser with a throwaway profile to show one message page, and holds its caller
 * until that browser has ended. The listeners that close it are set up before the window opens;
 * the page arrives as a data URL, and its button calls a binding that each attached page is given.
 * The profile is removed afterwards, even when a step in between has thrown.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Chromium, launchChromium } from './launch.ts';

const SIZE = { width: 480, height: 220 };

function messagePage(title: string, text: string): string {
  // The ampersand goes first: in the other order < would become &lt; and then &amp;lt;, and show
  // as that text.
  const html = (raw: string) => raw.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return `<!doctype html><title>${html(title)}</title>
    <style>
      body { display: grid; grid-template-rows: 1fr auto; gap: 16px; margin: 0; padding: 20px; height: 100vh;
        box-sizing: border-box; font: 15px/1.5 system-ui; color-scheme: light dark; }
      p { margin: 0; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; }
      button { justify-self: end; font: inherit; padding: 6px 24px; }
    </style>
    <p>${html(text)}</p><button autofocus onclick="closeBox('')">OK</button>`;
}

/** Shows a message in a browser of its own, and waits until the user has closed it. */
export async function showErrorBox(program: string, title: string, text: string): Promise<void> {
  const profile = await mkdtemp(join(tmpdir(), 'error-box-'));
  try {
    const chromium = launchChromium(program, profile, tmpdir());
    await closeWithButton(chromium);
    // Encoded, since a bare # in the text would cut the page off there.
    await chromium.openWindow(`data:text/html;charset=utf-8,${encodeURIComponent(messagePage(title, text))}`);
    await chromium.ended;
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** The browser ends with its one window, or when the button in there is pressed. */
async function closeWithButton({ devtools, close }: Chromium): Promise<void> {
  const { browser } = devtools;
  browser.on('Target.detachedFromTarget', close);
  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId } }) => {
    const page = devtools.session(sessionId);
    page.on('Runtime.bindingCalled', close);
    Promise.all([
      page.send('Runtime.enable'),
      page.send('Runtime.addBinding', { name: 'closeBox' }),
      browser
        .send('Browser.getWindowForTarget', { targetId })
        .then(({ windowId }) => browser.send('Browser.setWindowBounds', { windowId, bounds: SIZE })),
    ]).catch(() => {}); // closed already
  });
  // Flattened, the events of a page carry its sessionId at the top level, by which DevTools finds
  // the session.
  await browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  });
}
