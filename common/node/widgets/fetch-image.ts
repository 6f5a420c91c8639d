/** Gets the picture behind an address, and follows no redirect. */
export type FetchImage = (address: string) => Promise<Response>;

export const getImage: FetchImage = (address) =>
  fetch(address, { redirect: 'error', signal: AbortSignal.timeout(8000) });

/** The body of a successful answer. Null for any other, for an empty one, and as soon as it grows too long. */
export async function readImage({ ok, body }: Response, maximum: number): Promise<Buffer | null> {
  if (!ok) {
    await body?.cancel();
    return null;
  }
  const chunks: Uint8Array[] = [];
  let length = 0;
  for await (const chunk of body ?? []) {
    chunks.push(chunk);
    length += chunk.length;
    if (length > maximum) return null;
  }
  return length > 0 ? Buffer.concat(chunks) : null;
}
