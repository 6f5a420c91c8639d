import type { ExtrasSettings, VotingOption } from '../../../../common/live/extras-settings.ts';
import type { ExtrasView } from '../../../../common/live/overlay-state.ts';
import { isRecord } from '../../../../common/record-checks.ts';
import type { Comment } from '../../session/interactions.ts';
import { aText, listOf, recordOf } from '../formats/shapes.ts';
import { percentOf } from './progress.ts';

type VotingSettings = ExtrasSettings['voting'];
type Ballot = Pick<VotingSettings, 'title' | 'options'>;

const isBallot = recordOf<Ballot>({
  title: aText,
  options: listOf(recordOf<VotingOption>({ id: aText, label: aText, keyword: aText })),
});

/** A vote by keywords in the comments. It is counted in place, so that a comment costs the same however many have voted. */
export class Vote {
  readonly startedAt: number;
  /** Null while it is open. */
  endedAt: number | null = null;
  /** What was voted on, once it has ended: the settings may be those of the next vote. */
  ballot?: Ballot;
  /** By the id of the option. */
  #counts = new Map<string, number>();
  /** User id → when her last vote was counted. */
  #voters = new Map<string, number>();

  constructor(startedAt: number) {
    this.startedAt = startedAt;
  }

  /** Null when the file holds none. */
  static saved(stored: unknown): Vote | null {
    const { active, startedAt, endedAt, ballot, counts, voters } = isRecord(stored) ? stored : {};
    if (typeof startedAt !== 'number') return null;
    const vote = new Vote(startedAt);
    if (active !== true) vote.endedAt = typeof endedAt === 'number' ? endedAt : startedAt;
    if (isBallot(ballot)) vote.ballot = ballot;
    vote.#counts = numbersOf(counts);
    vote.#voters = numbersOf(voters);
    return vote;
  }

  get total(): number {
    return [...this.#counts.values()].reduce((sum, votes) => sum + votes, 0);
  }

  votesOf(optionId: string): number {
    return this.#counts.get(optionId) ?? 0;
  }

  /** Answers whether the comment counted. */
  count({ options, cooldownSec }: VotingSettings, { userId, text, at }: Comment): boolean {
    const option = this.endedAt === null && matchVote(options, text);
    if (!option) return false;
    const votedAt = this.#voters.get(userId);
    if (cooldownSec > 0 && votedAt !== undefined && Math.abs(at - votedAt) < cooldownSec * 1000) return false;
    this.#counts.set(option.id, this.votesOf(option.id) + 1);
    this.#voters.set(userId, at);
    return true;
  }

  /** It never opens again, so the file need not carry its voters through every later save. */
  end(now: number, { title, options }: Ballot): void {
    this.endedAt = now;
    this.ballot = { title, options };
    this.#voters.clear();
  }

  toJSON() {
    const { startedAt, endedAt, ballot, total } = this;
    const [counts, voters] = [this.#counts, this.#voters].map((map) => Object.fromEntries(map));
    return { active: endedAt === null, startedAt, endedAt, ballot, counts, voters, total };
  }
}

/** A comment that begins with a keyword is clear. Elsewhere in it, a single character would be found by chance. */
export function matchVote(options: readonly VotingOption[], comment: string): VotingOption | undefined {
  const text = comment.trim().toLowerCase();
  const beginsWith = (keyword: string) => text.startsWith(keyword) && /^([ :]|$)/.test(text.slice(keyword.length));
  return (
    options.find(({ keyword }) => beginsWith(keyword)) ??
    options.find(({ keyword }) => keyword.length >= 2 && text.includes(keyword))
  );
}

export function votingView(vote: Vote | null, settings: VotingSettings): ExtrasView['voting'] {
  const { title, options } = vote?.ballot ?? settings;
  const total = vote?.total ?? 0;
  const counted = options.map((option) => ({ ...option, votes: vote?.votesOf(option.id) ?? 0 }));
  const most = Math.max(1, ...counted.map(({ votes }) => votes));
  return {
    title,
    active: vote?.endedAt === null,
    startedAt: vote?.startedAt ?? null,
    endedAt: vote?.endedAt ?? null,
    total,
    options: counted.map((option) => ({
      ...option,
      percent: percentOf(option.votes, total),
      leading: option.votes === most,
    })),
  };
}

function numbersOf(stored: unknown): Map<string, number> {
  const entries = Object.entries(isRecord(stored) ? stored : {});
  return new Map(entries.filter((entry): entry is [string, number] => typeof entry[1] === 'number'));
}
