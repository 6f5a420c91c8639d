import type { StudioLive } from '../../../common/bridge.ts';
import type { GiftInfo } from '../../../common/live/live.ts';
import { ownGifts, type RoomLiveConfig } from '../../../common/live/live-config.ts';
import { tr } from '../../../common/texts/i18n.ts';
import { type Addresses, btn, el, giftIcon, setName } from '../kit/elements.ts';
import { giftOwners, giveGifts } from '../model/own-gifts.ts';

type RoomGifts = Pick<RoomLiveConfig, 'giftDancers' | 'gameplayGifts'>;

/** What the live panel knows of the open room's gifts. */
export interface GiftContext {
  snap(): { config: RoomGifts };
  giftInfo(giftId: string): Pick<GiftInfo, 'name'> | null;
  /** Where the gift's picture may be found, best first. */
  iconUrl(giftId: string): Addresses;
  live: Pick<StudioLive, 'setRoom'>;
}

export interface GiftPickerOptions {
  title: string;
  selected: readonly string[];
  multiple: boolean;
  /** Gift id → who has it already. */
  owners: ReadonlyMap<string, string>;
  hint: string;
  onList(gifts: readonly GiftInfo[]): void;
}

/** What the live panel lends to whoever gives Dancers their gifts. */
export interface LiveGifts<Context extends GiftContext = GiftContext> {
  /** Null while the room has no live settings. */
  context(): Promise<Context | null>;
  /** Lets the MC choose gifts; null when cancelled. */
  pick(context: Context, options: GiftPickerOptions): Promise<string[] | null>;
}

type Named = { id: string; name: string };

const SHOWN_GIFTS = 2;

/** The Dancers' own gifts, which start their 15-second music: a draft until it is saved. Each gift belongs to one Dancer. */
export class DancerGifts {
  readonly #source: LiveGifts | undefined;
  #loaded = false;
  #context: GiftContext | null = null;
  #draft: RoomGifts = { giftDancers: {}, gameplayGifts: [] };
  #before = '';
  /** TikTok's list, once the picker has shown it. The live panel knows a new gift only after the save. */
  #offered: readonly GiftInfo[] = [];

  constructor(source: LiveGifts | undefined) {
    this.#source = source;
  }

  /** Without an answer of the live panel there are no gifts to choose. */
  async load(): Promise<void> {
    this.#context = (await this.#source?.context().catch(() => null)) ?? null;
    this.#loaded = true;
    if (this.#context) this.#draft = this.#context.snap().config;
    this.#before = this.#asText();
  }

  /** What the manager shows of a Dancer's gifts. */
  cell({ id, name }: Named, onPick: () => void): HTMLElement {
    if (this.#source && !this.#loaded) return el('span', 'hint', tr('Đang tải…'));
    const context = this.#context;
    if (!context) return el('span', 'hint', '—');
    const gifts = ownGifts(this.#draft, id);
    const button = btn(gifts.length > 0 ? '' : tr('+ Chọn'), 'gifts', onPick);
    setName(button, tr('Chọn quà 15s cho {0}', [name]));
    if (gifts.length > 0) button.title = tr('Bấm để đổi quà 15s của {0}', [name]);
    for (const giftId of gifts.slice(0, SHOWN_GIFTS)) {
      const offered = this.#offered.find((gift) => gift.giftId === giftId);
      const giftName = context.giftInfo(giftId)?.name ?? offered?.name;
      const picture = giftIcon([context.iconUrl(giftId), offered?.imageUrl], giftName ?? '');
      picture.title = giftName ?? `#${giftId}`;
      button.append(picture);
    }
    if (gifts.length > SHOWN_GIFTS) button.append(`+${gifts.length - SHOWN_GIFTS}`);
    return button;
  }

  /** Lets the MC choose a Dancer's gifts. `dancers`: those of the draft. */
  async pick({ id, name }: Named, dancers: readonly Named[]): Promise<void> {
    const context = this.#context;
    if (!this.#source || !context) return;
    const nameOf = (dancerId: string) => dancers.find((dancer) => dancer.id === dancerId)?.name ?? tr('Dancer khác');
    const hint =
      'Quà 15s là quà riêng của Dancer: người xem tặng quà này thì tính cho {0} và phát nhạc 15s của {0}. Chọn một hoặc vài quà. Lưu ở nút Lưu thay đổi.';
    const chosen = await this.#source.pick(context, {
      title: tr('Quà 15s của {0}', [name]),
      selected: ownGifts(this.#draft, id),
      multiple: true,
      owners: giftOwners(this.#draft, id, nameOf),
      hint: tr(hint, [name]),
      onList: (gifts) => {
        this.#offered = gifts;
      },
    });
    if (chosen) this.#draft = { ...this.#draft, ...giveGifts(this.#draft, id, chosen) };
  }

  /** Saves what was picked, for the Dancers who stay. */
  async save(roomId: string, dancers: readonly Named[]): Promise<void> {
    if (!this.#context || this.#asText() === this.#before) return;
    const stays = (dancerId: string) => dancers.some(({ id }) => id === dancerId);
    const giftDancers = Object.fromEntries(Object.entries(this.#draft.giftDancers).filter(([, id]) => stays(id)));
    await this.#context.live.setRoom(roomId, { giftDancers });
  }

  #asText(): string {
    return Object.entries(this.#draft.giftDancers).sort().join();
  }
}
