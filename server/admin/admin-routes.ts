/*
 * Serves the owner's page and the API behind it, by which the owner lists rooms and resets their
 * passwords. `handleAdmin` first decides whether a request is its own, then whether owner pages
 * are enabled, then lets the page itself out, and only after that demands the owner key. The reset
 * shares `replacePassword` with the room routes, so the version check and the ending of sessions
 * work alike in both.
 */
import { fail } from '../../common/http-error.ts';
import { checkObject } from '../../common/record-checks.ts';
import { isAccessVersion, replacePassword } from '../access-routes.ts';
import { bears, body, type Call, json } from '../http.ts';
import type { Library } from '../library.ts';
import { assertOwnerPages, sendPageFile } from '../owner-pages.ts';
import { validatePassword } from '../passwords.ts';
import { roomAccess } from '../room-access.ts';

const PAGE_FILES: ReadonlyMap<string, string> = new Map([
  ['/admin', 'server/admin/admin.html'],
  ['/admin/', 'server/admin/admin.html'],
  ['/admin.js', 'server/admin/admin.js'],
]);

/**
 * The owner's page, where any room gets a new password without the old one. Only the owner key opens it, never the
 * connection token. Answers false, and leaves the answer untouched, when the request is not for it.
 */
export async function handleAdmin(call: Call, library: Library, ownerKey: string | undefined): Promise<boolean> {
  const { request, response, url } = call;
  const page = PAGE_FILES.get(url.pathname);
  if (!page && !url.pathname.startsWith('/api/admin/')) return false;
  // Stands before the key check, so a server without an owner key gives one and the same answer on
  // all these paths.
  assertOwnerPages(ownerKey);

  // The page needs no key, since the key is typed into it. It carries no room data; that comes
  // from the API below.
  if (page && request.method === 'GET') {
    await sendPageFile(response, page, { images: "'self'", forms: "'self'" });
    return true;
  }

  if (!bears(request, ownerKey)) {
    fail(401, 'Cần khóa chủ quản trị. Khóa kết nối phòng không có quyền cấp lại mật khẩu.');
  }
  // Takes an id of 1 to 80 letters, digits, _ or -. Anything else leaves `roomId` undefined and
  // ends in the 404.
  const roomId = /^\/api\/admin\/rooms\/([A-Za-z0-9_-]{1,80})\/password$/.exec(url.pathname)?.[1];
  if (request.method === 'GET' && url.pathname === '/api/admin/rooms') {
    const rooms = library.store.current.rooms.map((room) => ({
      id: room.id,
      name: room.name,
      access: roomAccess(room),
    }));
    json(response, 200, { rooms });
  } else if (request.method === 'PUT' && roomId) {
    await resetPassword(call, library, roomId);
  } else {
    fail(404, 'Không tìm thấy chức năng quản trị.');
  }
  return true;
}

async function resetPassword({ request, response }: Call, library: Library, roomId: string): Promise<void> {
  const { password, version } = checkObject(await body(request), ['password', 'version']);
  validatePassword(password);
  if (!isAccessVersion(version)) fail(400, 'Phiên bản quyền không hợp lệ.');
  // Only the version is checked here, not a session as in the room's own password change: the
  // owner key has already been demanded. Without this check, the later of two resets would
  // silently replace the earlier one.
  const { room, recoveryCode } = await replacePassword(library, roomId, { password, version }, (current) => {
    if (roomAccess(current).version !== version) fail(409, 'Mật khẩu vừa thay đổi. Hãy tải lại danh sách phòng.');
  });
  json(response, 200, { roomId, name: room.name, access: roomAccess(room), recoveryCode });
}
