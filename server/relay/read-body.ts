import type { IncomingMessage } from 'node:http';
import { HttpError } from '../../common/http-error.ts';

/**
 * The bytes of a request, `limit` at most. A longer one is refused at once, and its rest is dropped so that the refusal
 * gets through; whoever sends four times the limit is cut off.
 */
export function readBody(request: IncomingMessage, limit: number, tooLarge: string): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    let chunks: Buffer[] | null = [];
    let size = 0;
    const refuse = () => {
      chunks = null;
      reject(new HttpError(413, tooLarge));
    };
    if (Number(request.headers['content-length']) > limit) refuse();
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size > 4 * limit) request.destroy();
      if (chunks && size > limit) refuse();
      chunks?.push(chunk);
    });
    request.on('end', () => resolve(Buffer.concat(chunks ?? [])));
    request.on('error', () => reject(new HttpError(400, 'Tải ảnh lên bị gián đoạn.')));
  });
}
