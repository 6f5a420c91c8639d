// Starts the company server for an administrator at its console: keeps its keys, and shows what the PCs need.
import { mkdir, readFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join, resolve } from 'node:path';
import { errorMessage } from '../common/error-message.ts';
import { isMissing } from '../common/node/missing-file.ts';
import { isRecord } from '../common/record-checks.ts';
import { parseDataFile } from './damaged-file.ts';
import { connectionToken, ownerKey } from './key-file.ts';
import { startServer } from './start-server.ts';
import { stopOnSignal } from './stop-on-signal.ts';

const { KESTRUNE_SERVER_DATA, HOST, PORT, KESTRUNE_TOKEN, TOLVRIN_ADMIN_TOKEN, TOLVRIN_PUBLIC_URL } = process.env;
const dataDir = resolve(KESTRUNE_SERVER_DATA || join(import.meta.dirname, 'data'));
const host = HOST || '0.0.0.0';

try {
  await mkdir(dataDir, { recursive: true });
  const token = KESTRUNE_TOKEN || (await connectionToken(dataDir));
  const adminToken = TOLVRIN_ADMIN_TOKEN || (await ownerKey(dataDir));
  const publicUrl = TOLVRIN_PUBLIC_URL || (await configuredPublicUrl());
  const running = await startServer({ host, port: Number(PORT || 8787), dataDir, token, adminToken, publicUrl });
  stopOnSignal(running, () => console.log('\nĐang dừng máy chủ...'));

  const { port } = running.server.address() as AddressInfo;
  const addresses = connectionAddresses(port, running.url);
  console.log(`
TOLVRIN — MÁY CHỦ CÔNG TY
Dữ liệu: ${dataDir}
Đang lắng nghe: ${host}:${port}
Địa chỉ kết nối (chọn IP cùng mạng với máy phòng live):
${addresses.map((address) => `  ${address}`).join('\n')}

Khóa truy cập: ${token}
Khóa này có toàn quyền quản trị thư viện và tất cả phòng. Chỉ cấp cho người được phép.
${KESTRUNE_TOKEN ? 'Đang dùng khóa từ KESTRUNE_TOKEN; không thay đổi khóa đã lưu.' : `Khóa được giữ tại: ${join(dataDir, 'connection.json')}`}
Trang chủ quản trị: ${addresses.map((address) => `${address}/admin`).join(' · ')}
KHÓA CHỦ QUẢN TRỊ — giữ riêng, không cấp cho nhân viên: ${adminToken}
Nhập địa chỉ và khóa ở mục Máy chủ của ứng dụng phòng live.
Giữ cửa sổ này mở trong khi sử dụng. Nhấn Ctrl+C để dừng.
`);
} catch (error) {
  console.error(`Không thể khởi động máy chủ: ${errorMessage(error)}`);
  process.exitCode = 1;
}

/** The address for widget links that the administrator has written down, if it is one. */
async function configuredPublicUrl(): Promise<string | undefined> {
  const file = join(dataDir, 'server-config.json');
  try {
    const config = parseDataFile(await readFile(file, 'utf8'), file);
    const publicUrl = isRecord(config) && config.publicUrl;
    return typeof publicUrl === 'string' && /^https?:\/\//.test(publicUrl) ? publicUrl : undefined;
  } catch (error) {
    // The PCs can work without it, but the links for LIVE Studio may lead nowhere.
    if (!isMissing(error)) console.warn(errorMessage(error));
    return undefined;
  }
}

/** Where PCs reach the server: this machine first, then each of its addresses on the network. */
function connectionAddresses(port: number, url: string): string[] {
  if (host !== '0.0.0.0' && host !== '::') return [url];
  const network = Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address);
  return [...new Set(['127.0.0.1', ...network])].map((address) => `http://${address}:${port}`);
}
