/** Addresses of the services outside. Each stands in one place, and the environment can replace it. */

/** The relay of Euler Stream. Whoever answers there gets the user's key. */
export const eulerAddress = (): string => address('EULER_WS_URL', 'wss://ws.eulerstream.com');

/** Tells the room of a TikTok account. */
export const tiktokWebAddress = (): string => address('TIKTOK_WEB_URL', 'https://www.tiktok.com');

/** Tells the gift list of a TikTok room. */
export const tiktokWebcastAddress = (): string => address('TIKTOK_WEBCAST_URL', 'https://webcast.tiktok.com');

/** The cloud widget service. There is none unless the environment names one. */
export const cloudWidgetAddress = (): string | null => givenAddress('CLOUD_WIDGET_URL', 'https:');

export const THIS_PC = ['localhost', '127.0.0.1', '[::1]'];

function address(variable: string, standard: string): string {
  return givenAddress(variable, new URL(standard).protocol) ?? standard;
}

/** Without a slash at its end. Only a stand-in on this PC may do without encryption. */
function givenAddress(variable: string, secure: string): string | null {
  const value = process.env[variable]?.trim();
  if (!value) return null;
  const plain = secure.replace('s:', ':');
  const url = URL.parse(value);
  if (url?.protocol === secure || (url?.protocol === plain && THIS_PC.includes(url.hostname))) {
    return url.origin + url.pathname.replace(/\/+$/, '');
  }
  throw new Error(`${variable} phải là địa chỉ ${secure}// (hoặc ${plain}// trên chính máy này).`);
}
