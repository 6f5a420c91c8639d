import { createHash } from 'node:crypto';
import type { SessionExport, UploadedGift } from '../../../common/live/session-export.ts';
import { unhurried } from '../../../common/node/unhurried.ts';

const PIECE_LENGTH = 65_536;

export interface ExportText {
  /** A `SessionExport`. */
  json: Uint8Array;
  /** Of the same text with no `device`: another host name is no change. */
  hash: string;
}

/** Writes a session gift by gift: in one go, the text of a long live would hold up gifts and widgets. */
export async function exportText(
  { format, device, session, dancers, rounds, adjustments }: Omit<SessionExport, 'gifts'>,
  gifts: Iterable<UploadedGift>,
): Promise<ExportText> {
  const opening = (from: typeof device) =>
    `${JSON.stringify({ format, device: from, session, dancers }).slice(0, -1)},"gifts":[`;
  const pieces = [Buffer.from(opening(device))];
  const hash = createHash('sha1').update(opening(null));
  const add = (text: string) => {
    const piece = Buffer.from(text);
    pieces.push(piece);
    hash.update(piece);
  };

  let text = '';
  let comma = '';
  for await (const gift of unhurried(gifts)) {
    text += comma + JSON.stringify(gift);
    comma = ',';
    if (text.length < PIECE_LENGTH) continue;
    add(text);
    text = '';
  }
  add(`${text}],${JSON.stringify({ rounds, adjustments }).slice(1)}`);
  return { json: Buffer.concat(pieces), hash: hash.digest('hex') };
}
