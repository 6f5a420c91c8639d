/*
 * Checks the arithmetic of a tournament stage on plain data, without a ledger, and then the
 * reading of a pasted list. Scores feed the ranking, the ranking feeds the choice of who goes on,
 * and the tie check takes both, so a wrong score spoils the later results too. The first two tests
 * share five entrants, whose carried points serve once to line them up and once as a head start.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type GiaiStage, STAGE_DEFAULTS } from '../../../../../common/live/game-settings.ts';
import { LOCALES, tr } from '../../../../../common/texts/i18n.ts';
import type { Turn } from '../turn-rules.ts';
import { contestantsFromText } from './pasted-list.ts';
import { advancers, rankStage, stageOrder, stageScores, tiedAtCut } from './stage-rules.ts';

const stage = (fields: Partial<GiaiStage>): GiaiStage => ({ id: 's', name: 'S', ...STAGE_DEFAULTS, ...fields });
const entrants = [3, 1, 3, 0, 9].map((carried, index) => ({ id: `c${index + 1}`, carried }));

test('a stage lines its entrants up by their points or by lot', () => {
  // Equal points keep the order of the list, as the sort is stable: c1 and c3 both carry 3 and
  // stay in that sequence in either direction. The random rows pin the exact draw for a seed.
  const cases: [GiaiStage['order'], seed: number, string][] = [
    ['manual', 1, 'c1 c2 c3 c4 c5'],
    ['low-first', 1, 'c4 c2 c1 c3 c5'],
    ['high-first', 1, 'c5 c1 c3 c2 c4'],
    ['random', 1, 'c5 c3 c2 c1 c4'],
    ['random', 42, 'c1 c5 c3 c2 c4'],
  ];
  for (const [order, seed, queue] of cases) assert.equal(stageOrder(stage({ order }), entrants, seed).join(' '), queue);
});

test('a stage ranks them, and tells who goes on and who is level at the cut', () => {
  const turn = (performer: string, total: number, endedAt: number | null) => ({ performer, total, endedAt }) as Turn;
  // Oldest first, as stageScores needs them. Of c4's two turns the later one, with 1, counts by
  // default although it still runs; under 'best' the earlier one, with 4, does.
  const turns = [turn('c3', 3, 10), turn('c1', 5, 20), turn('c2', 3, 30), turn('c4', 4, 40), turn('c4', 1, null)];
  const teamOf = (id: string) => (id === 'c1' || id === 'c3' ? 'A' : '');
  // With 'part', c1 gets 5 plus half of her 3, so 6.5. c3 and c5 are then level at 4.5 but in
  // different teams, so there is no tie.
  const cases: [Partial<GiaiStage>, ranking: string, going: string, tied: string][] = [
    [{ n: 2 }, 'c1=5 c3=3 c2=3 c4=1 c5=0', 'c1 c3', 'c3 c2'],
    [{ n: 3, tie: 'list' }, 'c1=5 c2=3 c3=3 c4=1 c5=0', 'c1 c2 c3', ''],
    [{ advance: 'min', min: 4, retake: 'best' }, 'c1=5 c4=4 c3=3 c2=3 c5=0', 'c1 c4', ''],
    [{ advance: 'top-team', n: 1, start: 'part' }, 'c1=6.5 c3=4.5 c5=4.5 c2=3.5 c4=1', 'c1 c5', ''],
    [{ advance: 'all', start: 'carry' }, 'c5=9 c1=8 c3=6 c2=4 c4=1', 'c5 c1 c3 c2 c4', ''],
  ];
  for (const [fields, ...expected] of cases) {
    const rules = stage(fields);
    const ranking = rankStage(rules, stageScores(rules, entrants, turns));
    const going = advancers(rules, ranking, teamOf);
    const found = [ranking.map(({ id, score }) => `${id}=${score}`), going, tiedAtCut(rules, ranking, going, teamOf)];
    assert.deepEqual(
      found.map((list) => list.join(' ')),
      expected,
    );
  }
});

test('with a cut in each team, only members of one team are level at it', () => {
  const rules = stage({ advance: 'top-team', n: 1 });
  // Neither advancers nor tiedAtCut sorts, so the scores must be written best first.
  const ranked = (scores: Record<string, number>) =>
    Object.entries(scores).map(([id, score]) => ({ id, score, turns: 1, at: 1 }));
  const tied = (scores: Record<string, number>) => {
    // The first letter of an id is its team, here r or b.
    const teamOf = ([team = '']: string) => team;
    return tiedAtCut(rules, ranked(scores), advancers(rules, ranked(scores), teamOf), teamOf);
  };
  assert.deepEqual(tied({ red1: 10, red2: 10, blue1: 5, blue2: 2 }), ['red1', 'red2']);
  // red2 and blue1 both have 5, but the red cut is at 10.
  assert.deepEqual(tied({ red1: 10, red2: 5, blue1: 5, blue2: 2 }), []);
});

test('a pasted list is read as spreadsheets write it', () => {
  const cases: [text: string, rows: string[]][] = [
    [' \r\n\n', []],
    ['Tên\tMã\tĐội\tĐiểm đầu vào\r\nLan\t01\tA, B\t1.000\r\n\t02\n"Mai"', ['Lan|01|A, B|1000', 'Mai|||']],
    ...LOCALES.map((language): [string, string[]] => {
      // The columns stand in reverse, so a row comes out right only if they are found by their
      // translated headings.
      const headings = ['Điểm đầu vào', 'Đội', 'Mã', 'Tên'].map((heading) => tr(heading, [], language));
      return [`${headings.join('\t')}\n9\tA\t7\tLan`, ['Lan|7|A|9']];
    }),
    ['Họ và tên\tĐiểm\nLan\t9', ['Lan|||9']],
    ['MÃ,Ghi chú,Họ tên\n7,x,Lan', ['Lan|7||']],
    ['Lan, Mai;1;;2,5;thừa', ['Lan, Mai|1||2.5']],
    ['"Lan, ""Bé"", Út",1,A,"1,200,000"', ['Lan, "Bé", Út|1|A|1200000']],
  ];
  for (const [text, rows] of cases) {
    assert.deepEqual(
      contestantsFromText(text).map((row) => Object.values(row).join('|')),
      rows,
    );
  }
  // The row counts as 1 although a heading and a blank line precede it.
  assert.throws(() => contestantsFromText('Tên;Điểm\n\nLan;1.000,5'), {
    message: 'Dòng 1: điểm "1.000,5" không phải số.',
  });
});
