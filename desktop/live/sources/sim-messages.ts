import { GIFT_MESSAGE, type LiveMessage } from './live-source.ts';

/** A virtual viewer, with the fields that live messages tell of a person. */
export interface SimViewer {
  userId: string;
  uniqueId: string;
  nickname: string;
}

/** A gift that the simulator can send. */
export interface PoolGift {
  giftId: string;
  name: string;
  /** Price of one piece. */
  diamonds: number;
  imageUrl: string | null;
  /** Sent as a combo, whose messages carry a running total. */
  combo: boolean;
}

/** What sets a message apart from all others. */
export interface MessageHead {
  msgId: string;
  /** Milliseconds since the epoch. */
  at: number;
}

const DISPLAY = {
  gift: { displayType: 'webcast_aweme_gift_send_messageNew', defaultPattern: '{0:user} sent {1:gift} × {2:string}' },
  like: { displayType: 'pm_mt_msg_viewer', defaultPattern: '{0:user} liked the LIVE' },
  follow: { displayType: 'pm_main_follow_message_viewer_2', defaultPattern: '{0:user} followed the LIVE creator' },
  share: { displayType: 'pm_mt_guidance_share', defaultPattern: '{0:user} shared the LIVE' },
  join: { displayType: 'live_room_enter_toast', defaultPattern: '{0:user} joined' },
};

function common(method: string, { msgId, at }: MessageHead, displayText?: (typeof DISPLAY)[keyof typeof DISPLAY]) {
  return { method, msgId, roomId: 'thu', createTime: String(at), ...(displayText && { displayText }) };
}

/** One step of a combo with its running total, or a single gift with the total 1. */
export function giftMessage(
  head: MessageHead,
  viewer: SimViewer,
  { giftId, name, diamonds, imageUrl, combo }: PoolGift,
  { groupId, total, isEnd }: { groupId: string; total: number; isEnd: boolean },
): LiveMessage {
  return {
    type: GIFT_MESSAGE,
    data: {
      common: {
        ...common(GIFT_MESSAGE, head, DISPLAY.gift),
        describe: `${viewer.nickname}: gifted the host ${total} ${name}`,
      },
      giftId: /^\d{1,15}$/.test(giftId) ? Number(giftId) : giftId,
      user: { ...viewer },
      repeatEnd: isEnd ? 1 : 0,
      groupId,
      repeatCount: total,
      comboCount: total,
      groupCount: 1,
      giftDetails: {
        ...(imageUrl && { giftImage: { url: [imageUrl] } }),
        describe: `Sent ${name}`,
        id: giftId,
        combo,
        giftType: combo ? 1 : 2,
        diamondCount: diamonds,
        giftName: name,
      },
      // The host of the room received it.
      toMemberId: '',
      toMemberIdInt: '0',
      toMemberNickname: '',
    },
  };
}

export function chatMessage(head: MessageHead, viewer: SimViewer, comment: string): LiveMessage {
  const type = 'WebcastChatMessage';
  return {
    type,
    data: { common: common(type, head), user: { ...viewer }, comment, contentLanguage: 'vi', emotes: [] },
  };
}

/** `total` counts the taps of the whole live, these included. */
export function likeMessage(head: MessageHead, viewer: SimViewer, taps: number, total: number): LiveMessage {
  const type = 'WebcastLikeMessage';
  return {
    type,
    data: {
      common: common(type, head, DISPLAY.like),
      likeCount: taps,
      totalLikeCount: total,
      user: { ...viewer },
    },
  };
}

/** `count`: how many of the kind the live has had, this one included. */
export function socialMessage(
  head: MessageHead,
  viewer: SimViewer,
  kind: 'follow' | 'share',
  count: number,
): LiveMessage {
  const type = 'WebcastSocialMessage';
  return {
    type,
    data: {
      common: common(type, head, DISPLAY[kind]),
      user: { ...viewer },
      action: kind === 'follow' ? 1 : 3,
      shareType: 0,
      shareTarget: '',
      followCount: kind === 'follow' ? count : 0,
      shareDisplayStyle: '',
      shareCount: kind === 'share' ? count : 0,
    },
  };
}

export function joinMessage(head: MessageHead, viewer: SimViewer, memberCount: number): LiveMessage {
  const type = 'WebcastMemberMessage';
  return {
    type,
    data: {
      common: common(type, head, DISPLAY.join),
      user: { ...viewer },
      action: 1,
      memberCount,
      anchorDisplayText: DISPLAY.join,
    },
  };
}
