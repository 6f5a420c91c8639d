/** Addresses of the services outside. Each stands in one place, and the environment can replace it. */

/** The relay of Euler Stream. Whoever answers there gets the user's key. */
export const eulerAddress = (): string => address('EULER_WS_URL', 'wss://ws.eulerstream.com');

/** Tells the room of a TikTok account. */
export const tiktokWebAddress = (): string => address('TIKTOK_WEB_URL', 'https://www.tiktok.com');

/** Tells the gift list of a TikTok room. */
export const tiktokWebcastAddress = (): string => address('TIKTOK_WEBCAST_URL', 'https://webcast.tiktok.com');

const THIS_PC = ['localhost', '127.0.0.1', '[::1]'];

/** The address to use, without a slash at its end. Only a stand-in on this PC may do without encryption. */
function address(variable: string, standard: string): string {
  const value = process.env[variable]?.trim();
  if (!value) return standard;
  const secure = new URL(standard).protocol;
  const plain = secure.replace('s:', ':');
  const url = URL.parse(value);
  if (url?.protocol === secure || (url?.protocol === plain && THIS_PC.includes(url.hostname))) {
    return url.origin + url.pathname.replace(/\/+$/, '');
  }
  throw new Error(`${variable} phải là địa chỉ ${secure}// (hoặc ${plain}// trên chính máy này).`);
}
