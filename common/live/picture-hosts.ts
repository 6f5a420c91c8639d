/** TikTok serves the pictures of gifts and people from these domains and their subdomains. */
export const PICTURE_DOMAINS: readonly string[] = Object.freeze([
  'tiktokcdn.com',
  'tiktokcdn-us.com',
  'tiktokcdn-eu.com',
  'ibyteimg.com',
  'byteimg.com',
]);

/**
 * The normal form of a picture's address, or null unless it is an HTTPS address on one of TikTok's picture hosts:
 * addresses come in live messages, and none of them may make this system ask any other host.
 */
export function pictureAddress(value: unknown): string | null {
  if (typeof value !== 'string' || value.length > 2000) return null;
  const url = URL.parse(value);
  if (url?.protocol !== 'https:') return null;
  const onList = PICTURE_DOMAINS.some((domain) => url.hostname === domain || url.hostname.endsWith(`.${domain}`));
  return onList ? url.href : null;
}
