import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { launchChromium } from './launch.ts';

function messagePage(title: string, text: string): string {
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
  const chromium = launchChromium(program, profile, tmpdir());
  const { devtools, close } = chromium;
  devtools.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const page = devtools.session(sessionId);
    page.on('Runtime.bindingCalled', close); // by its button
    Promise.all([
      page.send('Runtime.enable'),
      page.send('Runtime.addBinding', { name: 'closeBox' }),
      devtools.browser.send('Browser.getWindowForTarget', { targetId: targetInfo.targetId }).then(({ windowId }) => {
        return devtools.browser.send('Browser.setWindowBounds', { windowId, bounds: { width: 480, height: 220 } });
      }),
    ]).catch(() => {}); // closed already
  });
  devtools.browser.on('Target.detachedFromTarget', close);
  await devtools.browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: [{ type: 'page' }],
  });
  await chromium.openWindow(`data:text/html;charset=utf-8,${encodeURIComponent(messagePage(title, text))}`);
  await chromium.ended;
  await rm(profile, { recursive: true, force: true, maxRetries: 5 });
}
