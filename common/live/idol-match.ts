// An idol is a guest of a live who receives gifts. Her name on TikTok often holds her Dancer's, among ornaments.

/** An idol as the MC sees her, to pair her with a Dancer. */
export interface IdolView {
  memberId: string;
  /** Her account. */
  uniqueId: string | null;
  nickname: string | null;
  /** An address relative to the room's widget page; null while this PC has no copy. */
  picture: string | null;
}

type NamedIdol = Pick<IdolView, 'memberId'> & Partial<Pick<IdolView, 'nickname' | 'uniqueId'>>;

export interface IdolMatches {
  pairs: { dancerId: string; memberId: string }[];
  /** The Dancers who are left to the MC. */
  unsure: string[];
}

/**
 * Pairs a Dancer with an idol only where neither has another match. `taken`: member id → Dancer id of the pairs that
 * stand already; they take no part.
 */
export function matchIdols(
  dancers: readonly { id: string; name: string }[],
  idols: readonly NamedIdol[],
  taken: Readonly<Record<string, string>> = {},
): IdolMatches {
  const paired = new Set(Object.values(taken));
  const free = idols
    .filter(({ memberId }) => !Object.hasOwn(taken, memberId))
    .map(({ memberId, nickname, uniqueId }) => ({ memberId, words: [nickname, uniqueId].flatMap(plainWords) }));
  const candidates = dancers
    .filter(({ id }) => !paired.has(id))
    .map(({ id, name }) => {
      const words = plainWords(name);
      return { id, hits: free.filter((idol) => contains(idol.words, words)) };
    });

  const matches: IdolMatches = { pairs: [], unsure: [] };
  for (const { id, hits } of candidates) {
    const [idol] = hits;
    const isSure = idol && hits.length === 1 && candidates.filter((other) => other.hits.includes(idol)).length === 1;
    if (isSure) matches.pairs.push({ dancerId: id, memberId: idol.memberId });
    else matches.unsure.push(id);
  }
  return matches;
}

/** The words of a name in small Latin letters and digits: without accents, styled letters and ornaments. */
function plainWords(text: string | null | undefined): string[] {
  const plain = (text ?? '')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replaceAll('đ', 'd');
  return plain.match(/[a-z0-9]+/g) ?? [];
}

function contains(words: readonly string[], name: readonly string[]): boolean {
  if (name.length === 0) return false;
  if (words.some((_, start) => name.every((word, offset) => words[start + offset] === word))) return true;
  // Accounts glue words together. A very short name would be found in nearly any of them.
  const glued = name.join('');
  return glued.length >= 3 && words.some((word) => word.startsWith(glued) || word.endsWith(glued));
}
