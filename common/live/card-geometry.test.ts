/*
 * Runs `cardGeometry` over a table of partial cards, each laid over the same base card, and
 * compares the card's size, name pill and text box in one assertion.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type CardContent, cardGeometry } from './card-geometry.ts';

/**
 * The circle ends at 90 + 120 / 2 = 150, so a pill 30 high, centred there, starts at y 135.
 */
const frame = { size: [200, 200], avatar: [100, 90, 120] } as const;

test('lays out a card: its size, its name pill and its text', () => {
  const gifts = (count: number) => Array.from({ length: count });
  // Pill numbers are x, y, width, gift icons and room for the name. With six gifts and twenty
  // letters, 184 - 24 - 68 leaves 92, which fits three icons of 26.
  const cases: [Partial<CardContent>, size: number[], pill?: number[] | undefined, text?: number[]][] = [
    [{}, [172, 172], [51.5, 142, 69, 0, 45]],
    [{ name: '🌸🌸🌸🌸' }, [172, 172], [51.5, 142, 69, 0, 45]],
    [{ frame, gifts: gifts(2), text: 'MVP tuần' }, [512, 200], [39.5, 135, 121, 2, 45], [212, 70.2, 300, 59.6]],
    [{ frame, gifts: gifts(6), name: 'a'.repeat(20) }, [200, 200], [8, 135, 184, 3, 82]],
    [{ layout: 'doc', text: 'Top\n1' }, [172, 269.2], [51.5, 142, 69, 0, 45], [0, 176, 172, 93.2]],
    [
      { layout: 'doc', name: '', text: 'Top', frame: { ...frame, plate: { size: [300, 100] } } },
      [300, 288],
      undefined,
      [0, 188, 300, 100],
    ],
    // A pill that would stand out on the left moves the whole card.
    [{ frame: { ...frame, avatar: [20, 90, 40] } }, [214.5, 200], [0, 95, 69, 0, 45]],
  ];
  // A null pill or text becomes undefined here, which matches an entry left out of the row.
  const tenths = (values: number[] | null) => values?.map((value) => Math.round(value * 10) / 10);
  for (const [part, ...expected] of cases) {
    const { w, h, pill, P } = cardGeometry({
      layout: 'ngang',
      name: 'Uyên',
      text: '',
      gifts: [],
      frame: null,
      ...part,
    });
    const found = [[w, h], pill && [pill.x, pill.y, pill.w, pill.icons, pill.room], P && [P.x, P.y, P.w, P.h]];
    assert.deepEqual(found.map(tenths), [expected[0], expected[1], expected[2]], JSON.stringify(part));
  }
});
