/*
 * Stands between the PCs that push a room's widget state and the pages that show it. A push is
 * checked, laid over the empty state, turned into one event, kept in memory by room and sent to
 * that room's open streams; a page that connects later gets the kept event first. The kept push
 * also decides which pictures count as used and where gift icons come from. Pushes need the Bearer
 * token, while pages under /w/ need the room's own token from the link.
 */
import { mkdir } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { text as textOf } from 'node:stream/consumers';
import { errorMessage } from '../../common/error-message.ts';
import { fail, HttpError } from '../../common/http-error.ts';
import { isRoomId } from '../../common/live/ids.ts';
import { pictureAddress } from '../../common/live/picture-hosts.ts';
import { namedPictures, PICTURE_KINDS, type WidgetPushReply } from '../../common/live/widget-push.ts';
import { readReferenceHashes } from '../../common/node/reference-pictures.ts';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { EventStream, STREAM_HEADERS, stateEvent } from '../../common/node/widgets/event-stream.ts';
import type { FetchImage } from '../../common/node/widgets/fetch-image.ts';
import { GiftIcons, sendIcon } from '../../common/node/widgets/gift-icons.ts';
import { OpenStreams } from '../../common/node/widgets/open-streams.ts';
import { readWidgetAddress, redirectToFolder } from '../../common/node/widgets/widget-address.ts';
import { refuse, sendWidgetFile } from '../../common/node/widgets/widget-files.ts';
import { isRecord } from '../../common/record-checks.ts';
import { bears, type Call, json, readBody } from '../http.ts';
import { OnAir, type Sender } from './on-air.ts';
import { RoomPictures } from './room-pictures.ts';
import { WidgetTokens } from './widget-tokens.ts';

export interface WidgetRelayOptions {
  dataDir: string;
  /** The address that widget links begin with, where the server is reached from outside. */
  publicUrl: string | undefined;
  fetchImage?: FetchImage;
}

/** What the pages of a room get before its first push, and what every pushed state is laid over. */
const EMPTY_STATE = {
  dancers: [],
  viewers: [],
  round: null,
  simulated: false,
  collecting: false,
  sticker: null,
  duel: null,
  solo: null,
  multipk: null,
  extras: null,
};

const MAX_STATE_BYTES = 1024 * 1024;
const MAX_NEW_ICONS = 500;

/**
 * The second group is undefined for a state push and the picture's key for a picture:
 * ".../abc/asset/x/y" gives "abc" and "x/y". An empty key after "/asset/" is still a string, so it
 * counts as a picture.
 */
const PUSH_ROUTE = /^\/api\/live\/widget\/([^/]+)(?:\/asset\/(.*))?$/;

/** What a room shows. */
interface Pushed {
  event: Uint8Array;
  /** The keys of the pictures that the state names. */
  used: ReadonlySet<string>;
  /**
   * Kept as the PC sent them: the values are unchecked until #iconAddress passes one through
   * pictureAddress.
   */
  iconUrls: Record<string, unknown>;
}

const NOTHING_PUSHED: Pushed = { event: stateEvent(JSON.stringify(EMPTY_STATE)), used: new Set(), iconUrls: {} };

export async function createWidgetRelay(options: WidgetRelayOptions): Promise<WidgetRelay> {
  await mkdir(join(options.dataDir, 'widget-icons'), { recursive: true });
  return new WidgetRelay(options);
}

/**
 * Passes the widgets of the PCs on to the pages that show them, and computes nothing. Links and pictures outlive a
 * restart; states don't.
 */
export class WidgetRelay {
  readonly #publicUrl: string | undefined;
  readonly #tokens: WidgetTokens;
  readonly #pictures: RoomPictures;
  readonly #icons: GiftIcons;
  readonly #onAir = new OnAir();
  readonly #pushed = new Map<string, Pushed>();
  readonly #streams: OpenStreams;

  constructor({ dataDir, publicUrl, fetchImage }: WidgetRelayOptions) {
    // The link adds its own "/w/", so slashes at the end would be doubled. If nothing is left,
    // #putState falls back to the address that the request names.
    this.#publicUrl = publicUrl?.replace(/\/+$/, '');
    this.#tokens = new WidgetTokens(join(dataDir, 'widget-tokens.json'));
    this.#pictures = new RoomPictures({
      folder: join(dataDir, 'widget-assets'),
      referenceHashes: loadReferenceHashes(),
      // Looked up at each call rather than copied, so that every admitted push changes at once
      // what counts as used.
      usedBy: (roomId) => this.#shown(roomId).used,
    });
    this.#icons = new GiftIcons({
      folder: join(dataDir, 'widget-icons'),
      addressOf: (giftId, roomId) => this.#iconAddress(giftId, roomId),
      now: Date.now,
      fetchImage,
    });
    this.#streams = new OpenStreams();
  }

  /** Answers a request of the relay. False: the request is not for it, and its answer is untouched. */
  async handle(call: Call, token: string): Promise<boolean> {
    const { request, response, url } = call;
    if (url.pathname.startsWith('/w/')) {
      await this.#answerPage(call);
      return true;
    }
    // A path that doesn't match leaves both undefined, and isRoomId then turns the request away
    // before anything is written.
    const [, roomId, pictureKey] = PUSH_ROUTE.exec(url.pathname) ?? [];
    if (!isRoomId(roomId)) return false;
    if (request.method !== 'PUT') fail(405, 'Method not allowed.');
    if (!bears(request, token)) fail(401, 'A valid Bearer token is required.');

    const isPicture = pictureKey !== undefined;
    try {
      // Not awaited yet: the await below is still inside the try, so a failure of either kind
      // reaches the catch.
      const answer = isPicture ? this.#pictures.put(roomId, pictureKey, request) : this.#putState(roomId, request);
      json(response, 200, await answer);
    } catch (error) {
      // Errors that carry a status go on as they are. Of the rest, one from a state push is
      // answered with 400, and one from storing a picture is logged and answered with 500.
      if (error instanceof HttpError) throw error;
      if (!isPicture) fail(400, errorMessage(error));
      console.error('Máy chủ widget: không lưu được ảnh:', errorMessage(error));
      json(response, 500, { error: 'Không lưu được ảnh trên máy chủ widget.' });
    }
    return true;
  }

  /** Ends every stream to a widget page. */
  close(): void {
    this.#streams.close();
    this.#icons.close();
  }

  async #putState(roomId: string, request: IncomingMessage): Promise<WidgetPushReply> {
    const body = await textOf(readBody(request, MAX_STATE_BYTES, 'Dữ liệu widget quá lớn.'));
    const { state, iconUrls, sender } = readPayload(body);
    // The merge is shallow and starts from the empty state, not from the last push: a key that the
    // PC leaves out goes back to its default.
    const text = JSON.stringify({ ...EMPTY_STATE, ...state });
    const used = namedPictures(text);
    const streams = this.#streams.of(roomId);
    // A sender who isn't admitted changes nothing on the pages, but still gets the full reply with
    // the link and the missing pictures.
    if (this.#onAir.admits(roomId, sender)) {
      const event = stateEvent(text);
      this.#pushed.set(roomId, { event, used, iconUrls });
      for (const stream of streams) stream.sendState(event);
    }

    // Must come after the push is kept, because #iconAddress reads the kept one. For a sender who
    // wasn't admitted, the addresses are thus those of the push on show. Ids beyond the limit wait
    // for a later push, which finds them still lacking.
    const newIcons = Object.keys(iconUrls).filter((id) => this.#icons.lacks(id) && this.#iconAddress(id, roomId));
    this.#icons.ensureIcons(newIcons.slice(0, MAX_NEW_ICONS), roomId);
    return {
      widgetUrl: `${this.#publicUrl || addressAsked(request)}/w/${this.#tokens.tokenFor(roomId)}/${roomId}/`,
      viewers: streams.length,
      missing: this.#pictures.takeStock(roomId, used),
      kinds: PICTURE_KINDS,
    };
  }

  /** Anybody may ask: the room's token in the link is all that guards it. */
  async #answerPage({ request, response }: Call): Promise<void> {
    const address = readWidgetAddress(request);
    if (!address || !this.#tokens.opens(address.token, address.roomId)) return refuse(response, 404);

    const { roomId, file, rest } = address;
    if (file === 'icon' && rest.length === 1) return sendIcon(response, await this.#icons.awaitIcon(rest[0] ?? ''));
    if (file === 'asset') return this.#pictures.send(roomId, rest.join('/'), response);
    // Only icons and assets have deeper paths. An icon address with more than one part after it
    // also ends here.
    if (rest[0]) return refuse(response, 404);
    if (file === undefined) return redirectToFolder(response, address);
    if (file !== 'events') {
      return sendWidgetFile(response, shippedFile('desktop/overlay'), { address: file, range: request.headers.range });
    }
    // Nothing is awaited from here to the end, so no push can slip in between: the page misses
    // none, and its first state is never older than one it already got.
    const stream = new EventStream(response.writeHead(200, STREAM_HEADERS));
    response.on('close', this.#streams.add(roomId, stream));
    stream.sendState(this.#shown(roomId).event);
  }

  #shown(roomId: string): Pushed {
    return this.#pushed.get(roomId) ?? NOTHING_PUSHED;
  }

  #iconAddress(giftId: string, roomId: string): string | null {
    return pictureAddress(this.#shown(roomId).iconUrls[giftId]);
  }
}

function readPayload(body: string): { state: object; iconUrls: Record<string, unknown>; sender: Sender } {
  let payload: unknown;
  try {
    payload = JSON.parse(body);
  } catch {
    fail(400, 'JSON không hợp lệ.');
  }
  if (!isRecord(payload) || !isRecord(payload.state)) fail(400, 'Thiếu trạng thái widget.');
  const { state, iconUrls, pc, hasSession } = payload;
  // Only a literal true counts: 1 or "true" gives false. The PC's own name for itself, pc, goes to
  // OnAir unchecked.
  const sender = { pc, isCollecting: state.collecting === true, hasSession: hasSession === true };
  return { state, iconUrls: isRecord(iconUrls) ? iconUrls : {}, sender };
}

/** The server's address as the PC wrote it, also behind a proxy. */
function addressAsked({ headers }: IncomingMessage): string {
  // Each proxy may add to the list, and the first entry is taken: "https, http" gives "https".
  // Empty values fall through to the next choice, as missing ones do.
  const first = (name: string) => headers[name]?.toString().split(',')[0]?.trim();
  return `${first('x-forwarded-proto') || 'http'}://${first('x-forwarded-host') || first('host') || 'localhost'}`;
}

function loadReferenceHashes(): ReadonlySet<string> {
  return readReferenceHashes(undefined, (file, reason) => {
    console.warn(`Máy chủ widget: không đọc được ${file} (${reason}).`);
    console.warn('Máy chủ widget: thiếu danh sách ảnh tham khảo, nên không từ chối được ảnh tham khảo theo mã băm.');
  });
}
