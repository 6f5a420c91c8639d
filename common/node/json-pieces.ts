/**
 * The text of `JSON.stringify(value, null, 2)`. Records of the upper `levels` are put together from those within them, and
 * what was made of a record is kept for the next time: a change of one room doesn't cost the text of all, which takes a
 * second for a hundred full rooms. Records must therefore never be changed in place.
 */
export function* jsonPieces(value: object, levels: number): Generator<Buffer> {
  for (const piece of piecesOf(value, levels, '')) yield typeof piece === 'string' ? Buffer.from(piece) : piece;
}

/** Large pieces are bytes, ready to be written; short texts grow together. */
type Piece = string | Buffer;

const LARGE_TEXT = 16_384;

/** What was made of each record, and how far it was indented. */
const knownPieces = new WeakMap<object, { indent: string; pieces: readonly Piece[] }>();

function* piecesOf(value: unknown, levels: number, indent: string): Generator<Piece> {
  const record = typeof value === 'object' && value !== null ? value : undefined;
  const known = record && knownPieces.get(record);
  if (known?.indent === indent) {
    yield* known.pieces;
    return;
  }
  const pieces: Piece[] = [];
  for (const piece of makePieces(value, levels, indent)) {
    pieces.push(piece);
    yield piece;
  }
  if (record) knownPieces.set(record, { indent, pieces });
}

function* makePieces(value: unknown, levels: number, indent: string): Generator<Piece> {
  const members = typeof value === 'object' && value !== null ? Object.entries(value) : [];
  const written = members.filter(([, member]) => member !== undefined);
  if (levels === 0 || written.length === 0) {
    const text = JSON.stringify(value, null, 2).replaceAll('\n', `\n${indent}`);
    yield text.length < LARGE_TEXT ? text : Buffer.from(text);
    return;
  }
  const isList = Array.isArray(value);
  let text = isList ? '[' : '{';
  let comma = '';
  for (const [name, member] of written) {
    text += `${comma}\n${indent}  ${isList ? '' : `${JSON.stringify(name)}: `}`;
    comma = ',';
    for (const piece of piecesOf(member, levels - 1, `${indent}  `)) {
      if (typeof piece === 'string') text += piece;
      if (typeof piece === 'string' && text.length < LARGE_TEXT) continue;
      yield Buffer.from(text);
      text = '';
      if (typeof piece !== 'string') yield piece;
    }
  }
  yield `${text}\n${indent}${isList ? ']' : '}'}`;
}
