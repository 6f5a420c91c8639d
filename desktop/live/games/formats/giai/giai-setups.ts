import {
  GIAI_LIMITS,
  type GiaiContestant,
  type GiaiSetup,
  type GiaiStage,
} from '../../../../../common/live/game-settings.ts';
import type { GiaiTemplateRow } from '../../../../../common/live/giai.ts';
import { isRecord } from '../../../../../common/record-checks.ts';
import { cut, refuse } from '../../../checks.ts';
import type { LiveCore } from '../../../config/live-core.ts';
import type { RoomConfigs } from '../../../config/room-configs.ts';
import { aFlag, aNumber, aText, listOf, orNull, recordOf } from '../shapes.ts';
import type { Giai } from './giai.ts';
import { contestantsFromText, type PastedContestant } from './pasted-list.ts';

const MOST_TEMPLATES = 30;

/** Without an id until the list is saved, when she is new. */
type PastedOrKnown = PastedContestant & Partial<Omit<GiaiContestant, 'seed'>>;

interface GiaiTemplate extends Pick<GiaiSetup, 'name' | 'rows' | 'showScores' | 'cut'> {
  id: string;
  savedAt: number | null;
  /** Without ids. They are checked when a room takes them. */
  stages: Record<string, unknown>[];
}

const isTemplate = recordOf<GiaiTemplate>({
  id: aText,
  name: aText,
  savedAt: orNull(aNumber),
  rows: aNumber,
  showScores: aFlag,
  cut: aFlag,
  stages: listOf(isRecord),
});

const titled = (name: string, fields: Partial<GiaiStage>) => ({ name, title: name.toUpperCase(), ...fields });

const GIAI_BUILT_IN: readonly GiaiTemplate[] = [
  {
    id: 'mau-thi-cong-hoi',
    name: 'Thi công hội (vòng 1–3)',
    savedAt: null,
    rows: 20,
    showScores: true,
    cut: true,
    stages: [
      titled('Mở màn', { kind: 'nghi' }),
      titled('Vòng 1 · Đội trình diễn', { entrants: 'all', n: 28 }),
      titled('Vòng 2 · Solo', { order: 'low-first', n: 16 }),
      titled('Vòng 3 · Tài năng', { order: 'low-first', n: 12 }),
    ],
  },
  {
    id: 'mau-mot-vong',
    name: 'Một vòng solo, Top 3',
    savedAt: null,
    rows: 10,
    showScores: true,
    cut: true,
    stages: [titled('Solo', { entrants: 'all', order: 'random', turnSec: 180, n: 3 })],
  },
];

/** The quick ways to set a tournament up: the PC's templates for its stages, a pasted list for its contestants. */
export class GiaiSetups {
  readonly #core: LiveCore;
  readonly #rooms: RoomConfigs;
  readonly #giai: Giai;

  constructor(core: LiveCore, rooms: RoomConfigs, giai: Giai) {
    this.#core = core;
    this.#rooms = rooms;
    this.#giai = giai;
  }

  giaiTemplates(): GiaiTemplateRow[] {
    return this.#all().map((template) => {
      const { id, name, stages, savedAt } = template;
      return { id, name, builtIn: GIAI_BUILT_IN.includes(template), stages: stages.length, savedAt };
    });
  }

  /** It takes the place of a saved one of that name. */
  giaiSaveTemplate(roomId: string, given: string): GiaiTemplateRow[] {
    const name = cut(given.trim(), 60) || refuse('Đặt tên cho mẫu.');
    const setup = this.#rooms.roomConfig(roomId).giai;
    if (setup.stages.length === 0) refuse('Giải chưa có chặng nào để lưu thành mẫu.');
    const others = this.#saved().filter((template) => template.name !== name);
    if (others.length >= MOST_TEMPLATES) refuse('Tối đa 30 mẫu. Xóa bớt mẫu cũ trước.');
    let number = 1;
    while (others.some(({ id }) => id === `mau-${number}`)) number++;
    const stages = setup.stages.map(({ id: _, ...stage }) => stage);
    const savedAt = this.#core.timers.now();
    return this.#keep([...others, { id: `mau-${number}`, name, savedAt, ...boardOf(setup), stages }]);
  }

  giaiDeleteTemplate(templateId: string): GiaiTemplateRow[] {
    const saved = this.#saved();
    if (!saved.some(({ id }) => id === templateId)) refuse('Không có mẫu này (mẫu có sẵn của app không xóa được).');
    return this.#keep(saved.filter(({ id }) => id !== templateId));
  }

  /** The tournament keeps its name and its contestants. */
  giaiUseTemplate(roomId: string, templateId: string): GiaiSetup {
    if (this.#giai.isRunning(roomId)) refuse('Giải đang chạy. Đóng giải trước khi đổi chuỗi chặng.');
    const template = this.#all().find(({ id }) => id === templateId) ?? refuse('Không có mẫu này.');
    return this.#rooms.setRoomConfig(roomId, { giai: { ...boardOf(template), stages: template.stages } }).giai;
  }

  /** Whoever is in the list already keeps her id, picture and Dancer. */
  giaiPaste(roomId: string, text: string, replace = false): GiaiSetup {
    return this.#rooms.setRoomConfig(roomId, { giai: { contestants: this.#pasted(roomId, text, replace) } }).giai;
  }

  /**
   * The ids of those who have a turn, a place in the queue or in a published list of the running tournament. `text`: only
   * those who would go if it took the place of the list.
   */
  giaiInvolved(roomId: string, text: string): string[] {
    const staying = new Set(text ? this.#pasted(roomId, text, true).map(({ id }) => id) : []);
    const spent = new Set(this.#giai.spentIds(roomId));
    const { contestants } = this.#rooms.roomConfig(roomId).giai;
    return contestants.flatMap(({ id }) => (spent.has(id) && !staying.has(id) ? id : []));
  }

  #pasted(roomId: string, text: string, replace: boolean): PastedOrKnown[] {
    const rows = withoutRepeats(contestantsFromText(text));
    if (rows.length === 0) refuse('Không đọc được thí sinh nào. Dán các dòng Tên | Mã | Đội | Điểm đầu vào.');
    const { contestants: before } = this.#rooms.roomConfig(roomId).giai;
    const codes = new Set(before.map(({ code }) => code).filter(Boolean));
    // Whoever is added without a code of the list is new, also when she has a namesake there.
    const known = recognised(replace ? rows : rows.filter(({ code }) => codes.has(code)), before);
    const given = new Set(rows.map(({ code }) => code));
    const contestants = rows.map((row) => upToDate(known.get(row), row, given));
    if (replace) return contestants;
    const byId = new Map(contestants.map((contestant) => [contestant.id, contestant]));
    return [
      ...before.map((contestant) => byId.get(contestant.id) ?? contestant),
      ...rows.filter((row) => !known.has(row)),
    ];
  }

  #all(): GiaiTemplate[] {
    return [...GIAI_BUILT_IN, ...this.#saved()];
  }

  #saved(): GiaiTemplate[] {
    const stored = this.#core.config.get('giaiTemplates');
    return Array.isArray(stored) ? stored.filter(isTemplate) : [];
  }

  #keep(templates: readonly GiaiTemplate[]): GiaiTemplateRow[] {
    this.#core.config.set('giaiTemplates', templates);
    return this.giaiTemplates();
  }
}

/** What a row leaves out stays as it was, but for a code that is now among those `given` to others. */
function upToDate(
  known: PastedOrKnown | undefined,
  row: PastedContestant,
  given: ReadonlySet<string> = new Set(),
): PastedOrKnown {
  if (!known) return row;
  return {
    ...known,
    ...row,
    code: row.code || (given.has(known.code) ? '' : known.code),
    team: row.team || known.team,
    seed: row.seed ?? known.seed,
  };
}

/** A code that comes again brings its first row up to date. */
function withoutRepeats(pasted: readonly PastedContestant[]): PastedContestant[] {
  const rows: PastedContestant[] = [];
  for (const row of pasted) {
    const place = rows.findIndex(({ code }) => code !== '' && code === row.code);
    if (place < 0) rows.push(row);
    else rows[place] = upToDate(rows[place], row);
    // It will be refused, and a whole sheet pasted by mistake would hold up the live for seconds.
    if (rows.length > GIAI_LIMITS.contestants) break;
  }
  return rows;
}

/**
 * Whom the rows name: she who has the code and the name, else the name, else the code. Codes may be running numbers, which
 * pass to others as soon as somebody withdraws. Nobody is taken twice.
 */
function recognised(
  rows: readonly PastedContestant[],
  contestants: readonly GiaiContestant[],
): Map<PastedContestant, GiaiContestant> {
  const left = new Set(contestants);
  const found = new Map<PastedContestant, GiaiContestant>();
  const find = (isShe: (row: PastedContestant, known: GiaiContestant) => boolean) => {
    for (const row of rows) {
      const known = found.has(row) ? undefined : [...left].find((contestant) => isShe(row, contestant));
      if (!known) continue;
      found.set(row, known);
      left.delete(known);
    }
  };
  find((row, { code, name }) => code === row.code && name === row.name);
  find((row, { name }) => name === row.name);
  find((row, { code }) => code !== '' && code === row.code);
  return found;
}

function boardOf({ rows, showScores, cut }: GiaiSetup | GiaiTemplate) {
  return { rows, showScores, cut };
}
