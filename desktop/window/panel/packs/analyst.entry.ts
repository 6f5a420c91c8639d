/*
 * Answers each picture question posted to this thread under its own id, with an analysis or the
 * error's text.
 */
import { errorMessage } from '../../../../common/error-message.ts';
import { analyse } from './analysis.ts';
import type { Answer, Question } from './analyst.ts';

addEventListener('message', async ({ data: { id, picture, wanted } }: MessageEvent<Question>) => {
  try {
    const analysis = await analyse(picture, wanted);
    // Transferring hands the preview over without a copy; this thread can't use it afterwards.
    postMessage({ id, analysis } satisfies Answer, { transfer: analysis.thumb ? [analysis.thumb] : [] });
  } catch (error) {
    postMessage({ id, failure: errorMessage(error) } satisfies Answer);
  }
});
