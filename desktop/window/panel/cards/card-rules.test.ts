/*
 * Checks what choosing an avatar does to a card, which entries the avatar list offers, and which
 * picture and letter the frame tiles get. The cases run against the same two Dancers, and each
 * names only the card fields that matter to it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProfileCardConfig } from '../../../../common/live/extras-settings.ts';
import { testCard } from '../../../../scripts/testing/frames.ts';
import type { Snapshot } from '../live-feed.ts';
import { avatarChoices, type Person, withAvatar } from './card-rules.ts';
import { tileAvatar } from './tile-avatar.ts';

type Avatar = ProfileCardConfig['avatar'];

/**
 * The second id holds a colon, so `dancer:b:2` must be split at its first colon only. She is also
 * on break and has no picture.
 */
const DANCERS: Person[] = [
  { id: 'a', name: 'An', color: '#112233', avatar: 'data:an', hidden: false },
  { id: 'b:2', name: 'Bình', color: '#445566', avatar: '', hidden: true },
];
const AN: Avatar = { source: 'dancer', ref: 'a' };

test('a chosen avatar brings its name or title, but never over what the MC typed', () => {
  // Each case is the fields before, the choice, and the fields that must differ after. "An" counts
  // as brought by Dancer `a` and may be replaced, while "Bé" is typed and stays. "MVP " equals an
  // automatic title once trimmed.
  const cases: [Partial<ProfileCardConfig>, choice: string, Partial<ProfileCardConfig>][] = [
    [{ name: ' ' }, 'dancer:a', { avatar: AN, name: 'An' }],
    [{ avatar: AN, name: 'An' }, 'dancer:b:2', { avatar: { source: 'dancer', ref: 'b:2' }, name: 'Bình' }],
    [{ name: 'Bé' }, 'dancer:a', { avatar: AN }],
    [{ text: 'MVP ' }, 'auto:week', { avatar: { source: 'auto', ref: 'week' }, text: 'WEEKLY' }],
    [{ text: 'Số 1' }, 'auto:pk', { avatar: { source: 'auto', ref: 'pk' } }],
    [{ avatar: AN, name: 'An' }, 'none', { avatar: { source: 'none', ref: '' } }],
  ];
  for (const [before, choice, after] of cases) {
    assert.deepEqual(withAvatar(testCard(1, before), choice, DANCERS), testCard(1, { ...before, ...after }));
  }
});

test('the avatar list keeps an entry for a Dancer who has left', () => {
  // The first four entries, no picture and the three automatic ones, are the same for any card and
  // are cut off.
  assert.deepEqual(avatarChoices(testCard(1, { avatar: { source: 'dancer', ref: 'x' } }), DANCERS).slice(4), [
    ['dancer:a', 'An'],
    ['dancer:b:2', 'Bình (đang nghỉ)'],
    ['dancer:x', 'Dancer đã gỡ'],
    ['upload', 'Ảnh tải lên…'],
  ]);
});

test("the tiles show the picture that the widget will, also before the card's save", () => {
  const auto: Avatar = { source: 'auto', ref: 'mvp' };
  // In the fourth case the drawn picture belongs to the saved choice, not the edited one, so the
  // Dancer's own is expected.
  const cases: [edited: Avatar, saved: Avatar, drawn: string | null, picture: string | null, letter: string][] = [
    [AN, AN, 'avatar/d/a', 'data:an', 'A'],
    [AN, AN, null, 'data:an', 'A'],
    [AN, AN, 'avatar/i/7', 'http://pc/avatar/i/7', 'A'],
    [AN, auto, 'avatar/i/7', 'data:an', 'A'],
    [auto, auto, 'avatar/d/x', 'http://pc/avatar/d/x', 'X'],
    [{ source: 'upload', ref: 'f0' }, AN, null, 'http://pc/avatar/u/f0', 'É'],
  ];
  for (const [edited, saved, url, picture, letter] of cases) {
    const card = testCard(1, { avatar: saved, name: ' én' });
    // Holds just the three parts that `tileAvatar` reads. The served letter X differs from the
    // Dancer's A, which shows where a letter came from.
    const snapshot = {
      overlayUrl: 'http://pc/',
      config: { extras: { profileBorder: { cards: [card] } } },
      extras: { profileBorder: { cards: [{ id: card.id, avatar: { url, letter: 'X' } }] } },
    } as Snapshot;
    const shown = tileAvatar({ ...card, avatar: edited }, DANCERS, snapshot);
    assert.deepEqual([shown.picture, shown.letter], [picture, letter]);
  }
});
