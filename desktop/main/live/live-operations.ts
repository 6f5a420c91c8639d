import { join } from 'node:path';
import type { Language } from '../../../common/bridge.ts';
import { clamp } from '../../../common/clamp.ts';
import { isRecord } from '../../../common/record-checks.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { PATCH_KEYS } from '../../live/config/room-configs.ts';
import { roomOfTeam } from '../../live/config/room-sessions.ts';
import type { LiveService } from '../../live/live-service.ts';
import { localStamp } from '../../live/local-stamp.ts';
import type { ShellWindow } from '../../shell/shell.ts';
import type { LiveOperations } from '../operations.ts';
import { asText, fieldsOf, liveMembers, numberOr } from './arguments.ts';
import type { PublicLinks } from './public-widgets.ts';

/** The PC's own server of widget pages. */
export interface WidgetPages {
  /** How many pages of a room are open outside the app. */
  sources(roomId: string): number;
  urlFor(roomId: string): string | null;
}

export interface LiveOperationParts {
  live: LiveService;
  /** Null when it could not start. */
  widgetPages: WidgetPages | null;
  /** Answers the id of a room that exists on this PC and is open; refuses any other. */
  liveTarget(roomId: unknown): Promise<string>;
  publicLinks(roomId: string): PublicLinks;
  language: Language;
  saveFile: ShellWindow['saveFile'];
  documentsDir: string;
  /** What this PC has lost or is about to lose, in sentences for the MC. */
  losses: () => readonly string[];
}

/** What the live pages can ask for: captures, sessions, rounds, settings and reports. */
export function liveOperations({
  live,
  widgetPages,
  liveTarget,
  publicLinks,
  language,
  saveFile,
  documentsDir,
  losses,
}: LiveOperationParts) {
  const told = new Set<string>();
  return {
    async snapshot(id) {
      const roomId = await liveTarget(id);
      const snapshot = live.snapshot(roomId);
      const faults = [...losses(), ...snapshot.faults];
      // The live pages may not be in view, and only a window that asks is sure to listen. The last notice stays longest.
      for (const fault of faults.toReversed()) if (!told.has(fault)) live.emit('warning', fault);
      for (const fault of faults) told.add(fault);
      return {
        ...snapshot,
        faults,
        widgetSources: widgetPages?.sources(roomId) ?? null,
        overlayUrl: widgetPages?.urlFor(roomId) ?? null,
        ...publicLinks(roomId),
      };
    },
    status: () => live.capture.status(),
    setKey: (key) => live.capture.setKey(key),
    async setRoom(id, patch) {
      if (!isRecord(patch) || !Object.keys(patch).every((key) => PATCH_KEYS.includes(key))) {
        throw new Error('Cấu hình thu quà không hợp lệ.');
      }
      return live.rooms.setRoomConfig(await liveTarget(id), patch);
    },

    async start(id, members) {
      const roomId = await liveTarget(id);
      return live.capture.start(roomId, { members: liveMembers(members) });
    },
    stop: () => live.capture.stop(),
    async end(id) {
      // Its room may have been deleted on the server, and its live must not go on for ever.
      const { roomId } = live.capture.status();
      return live.capture.endSession(roomId !== null && id === roomId ? roomId : await liveTarget(id));
    },

    async simulate(id, giftId, members, to) {
      const roomId = await liveTarget(id);
      return live.gifts.simulate(roomId, { giftId, members: liveMembers(members), to: readReceiver(to) });
    },
    async assign(id, giftRef, dancerId) {
      const dancerIds = dancerId === null || dancerId === undefined ? [] : [dancerId].flat().map(asText);
      live.gifts.assign(await liveTarget(id), giftRef, dancerIds);
    },
    async earlierGifts(id, memberId, move) {
      return live.gifts.earlierGifts(await liveTarget(id), asText(memberId), { move: move === true });
    },
    async splitPending(id, members) {
      const roomId = await liveTarget(id);
      return live.rounds.splitPending(roomId, liveMembers(members));
    },

    startRound: async (id, durationSec) => live.rounds.startRound(await liveTarget(id), { durationSec }),
    endRound: async (id) => live.rounds.endRound(await liveTarget(id)),
    async continueRound(id, durationSec) {
      return live.rounds.continueRound(await liveTarget(id), { durationSec: numberOr(0, durationSec) });
    },

    async reports(id, options) {
      const { days, includeSimulated } = fieldsOf(options);
      return live.reports.sessionsSummary({
        roomId: id === null ? null : await liveTarget(id),
        days: clamp(numberOr(60, days), 1, 3650),
        includeSimulated: Boolean(includeSimulated),
      });
    },
    async exportExcel(sessionId) {
      if (typeof sessionId !== 'string' || !/^[A-Za-z0-9_-]{1,80}$/.test(sessionId)) {
        throw new Error('Phiên không hợp lệ.');
      }
      const { teamId, tiktokAccount, startedAt } = live.ledger.sessions.session(sessionId);
      await liveTarget(roomOfTeam(teamId));
      const [day, time = ''] = localStamp(startedAt).split('-');
      return saveFile(
        {
          title: tr('Lưu báo cáo phiên (Excel)'),
          filters: [{ name: tr('Excel'), extensions: ['xlsx'] }],
          defaultPath: join(documentsDir, `bao-cao-${tiktokAccount}-${day}-${time.slice(0, 4)}.xlsx`),
        },
        await live.reports.sessionXlsx(sessionId),
      );
    },
    async gifts(id, options) {
      const { account } = live.rooms.roomConfig(await liveTarget(id));
      const force = fieldsOf(options).refresh === true;
      const { giftTypes } = live;
      const refreshed = giftTypes.refreshGiftList({ account, force, lang: giftListLanguage(language) });
      // TikTok may be silent for half a minute. Unless the MC asks for its news, they are for the next time.
      const state = force || giftTypes.giftList().length === 0 ? await refreshed : giftTypes.giftListState();
      return { ...state, gifts: giftTypes.giftList() };
    },
    async setAvatars(id, list) {
      const roomId = await liveTarget(id);
      return live.avatars.setDancerAvatars(list, () => live.emit('changed', { roomId }));
    },
  } satisfies Partial<LiveOperations>;
}

export function giftListLanguage(language: Language): string {
  return { vi: 'vi-VN', en: 'en-US', 'zh-CN': 'zh-CN' }[language];
}

function readReceiver(value: unknown) {
  if (!isRecord(value)) return null;
  const { id, nickname, uniqueId } = value;
  return { id: asText(id), nickname: asText(nickname), uniqueId: asText(uniqueId) || null };
}
