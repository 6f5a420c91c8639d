import { unhurried } from '../../../common/node/unhurried.ts';
import type { LibrarySnapshot } from '../../../common/room/library.ts';
import { validateState } from '../library/library-record.ts';
import type { ByteStream, StreamedAnswer } from './server-client.ts';

/** A member of the library, as a text and as what it says. */
interface Member {
  text: Buffer;
  value: unknown;
}

/**
 * The library as the server tells it again and again. Most answers are the very bytes of the last one, most others differ
 * in one room: only that is read, and whatever stays the same stays the same record.
 */
export class LibraryAnswers {
  #text: Buffer = Buffer.alloc(0);
  #members: readonly Member[] = [];
  #state: LibrarySnapshot | null = null;
  #tag: string | null = null;

  /** Names the last answer to the server. */
  get tag(): string | null {
    return this.#tag;
  }

  /** No answer means that the last one still holds. */
  async read(answer: StreamedAnswer | null): Promise<LibrarySnapshot> {
    const text = answer ? await readChanged(answer.parts, this.#text) : this.#text;
    if (this.#state && text === this.#text) return this.#state;

    const members: Member[] = [];
    const read = (member: Buffer): unknown => {
      const same = this.#members.find((earlier) => earlier.text.equals(member));
      const value: unknown = same ? same.value : JSON.parse(member.toString());
      members.push({ text: member, value });
      return value;
    };
    const fields: [name: string, value: unknown][] = [];
    for (const field of membersOf(text)) {
      const nameEnd = endOfString(field, field.indexOf(QUOTE)) + 1;
      const name = String(JSON.parse(field.toString('utf8', 0, nameEnd)));
      const value = field.subarray(field.indexOf(':', nameEnd) + 1);
      if (name === 'rooms') {
        const rooms: unknown[] = [];
        for await (const room of unhurried(membersOf(value))) rooms.push(read(room));
        fields.push([name, rooms]);
      } else {
        fields.push([name, read(value)]);
      }
    }
    const state: unknown = Object.fromEntries(fields);
    validateState(state);
    this.#text = text;
    this.#members = members;
    this.#state = state;
    this.#tag = answer?.tag ?? null;
    return state;
  }
}

/** The bytes of a stream; the very buffer `known` when they are the same. */
async function readChanged(stream: ByteStream, known: Buffer): Promise<Buffer> {
  const changed: Uint8Array[] = [];
  let same = 0;
  for await (const chunk of stream) {
    const isSame = changed.length === 0 && known.subarray(same, same + chunk.length).equals(chunk);
    if (isSame) same += chunk.length;
    else changed.push(chunk);
  }
  if (changed.length === 0 && same === known.length) return known;
  return Buffer.concat([known.subarray(0, same), ...changed]);
}

const QUOTE = 0x22;
const BACKSLASH = 0x5c;

/** The texts of a JSON object's or list's members. Large strings, such as pictures, are skipped and not looked at. */
function* membersOf(json: Buffer): Generator<Buffer, void> {
  let depth = 0;
  let start = 0;
  for (let at = 0; at < json.length; at++) {
    switch (json[at]) {
      case QUOTE:
        at = endOfString(json, at);
        break;
      case 0x7b: // {
      case 0x5b: // [
        if (++depth === 1) start = at + 1;
        break;
      case 0x2c: // ,
        if (depth !== 1) break;
        yield json.subarray(start, at);
        start = at + 1;
        break;
      case 0x7d: // }
      case 0x5d: // ]
        if (--depth > 0) break;
        if (at > start) yield json.subarray(start, at);
        return;
    }
  }
  throw new Error('Cấu hình thư viện không hợp lệ.');
}

/** The place of the closing quote; the end of the text when there is none. */
function endOfString(json: Buffer, start: number): number {
  for (let end = json.indexOf(QUOTE, start + 1); end > 0; end = json.indexOf(QUOTE, end + 1)) {
    let text = end;
    while (json[text - 1] === BACKSLASH) text--;
    if ((end - text) % 2 === 0) return end;
  }
  return json.length;
}
