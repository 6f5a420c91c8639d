import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { shippedFile } from '../common/node/shipped-files.ts';
import { openTestPage } from './testing/pages.ts';

/*
 * Films the widgets' two clips with transparency. Only needed after a change of their artwork, since the clips are
 * committed; it needs `ffmpeg` on the path.
 */

/** A page that plays two clips or more is drawn no oftener than they are, with all else that moves on it. */
const FRAMES_A_SECOND = 60;
const FRAMES = 3 * FRAMES_A_SECOND;

const { page, close } = await openTestPage('desktop/overlay/clips.page.ts');
for (const look of ['khoi', 'phale'] as const) {
  const film = spawn(
    'ffmpeg',
    [
      ...['-y', '-loglevel', 'error', '-f', 'image2pipe', '-framerate', String(FRAMES_A_SECOND), '-i', '-'],
      // Every gift decodes its own clip, and none is shown larger than 144 px at scale 1.
      ...['-vf', 'scale=216:216'],
      ...['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', '-crf', '36', '-b:v', '0', '-deadline', 'good', '-an'],
      shippedFile(`desktop/overlay/fx-${look}.webm`),
    ],
    { stdio: ['pipe', 'inherit', 'inherit'] },
  );
  for (let frame = 0; frame < FRAMES; frame++) {
    const address = String(await page.evaluate(`page.drawFrame('${look}', ${frame / FRAMES})`));
    film.stdin.write(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'));
  }
  film.stdin.end();
  await once(film, 'exit');
}
await close();
