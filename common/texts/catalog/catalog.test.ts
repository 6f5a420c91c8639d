import assert from 'node:assert/strict';
import { test } from 'node:test';
import { LOCALES } from '../i18n.ts';
import { catalog, entries } from './catalog.ts';

test('every text is there once, complete, in every language', () => {
  const sources = entries.map(([source]) => source);
  assert.deepEqual(
    sources.filter((source, index) => sources.indexOf(source) < index),
    [],
  );
  assert.deepEqual(differing(placeholders), []);
  for (const [key, texts] of catalog) {
    assert.equal(key, key.trim().normalize());
    // Brackets would break `markup`, which the pattern of a frame's file names never goes through.
    if (key.includes('<khung>')) continue;
    for (const language of LOCALES) assert.match(texts[language], /^[^\s<>][^<>\t\r\n]*$/, key);
  }
});

test('no translation is left in another language', () => {
  const wrong = [...catalog].filter(
    ([key, { en, 'zh-CN': zh }]) =>
      !/Tiếng Việt|语言/.test(key) && (/[À-ÖØ-öø-ưẠ-ỹ]/.test(en + zh) || /[，。：]/.test(en)),
  );
  assert.deepEqual(wrong, []);
});

// A button whose sign or "…" is lost in one language looks like another button there.
test('symbols and endings agree in every language', () => {
  assert.deepEqual(differing(symbols), []);
  assert.deepEqual(differing(ending), []);
});

/** The translations in which a trait of the text isn't that of its source. */
function differing(trait: (text: string) => string): string[] {
  return [...catalog].flatMap(([key, texts]) =>
    LOCALES.map((language) => texts[language]).filter((text) => trait(text) !== trait(key)),
  );
}

function placeholders(text: string): string {
  return (text.match(/\{\d+\}/g) ?? []).sort().join();
}

function symbols(text: string): string {
  return (text.match(/[▶■▷↻⊕✎←→★♫♥ϟ✿⋯×·@#]|\p{Extended_Pictographic}|^[+−?—]/gu) ?? []).sort().join('');
}

function ending(text: string): string {
  return (
    text
      .match(/(?:\.\.\.|[.:;?!…。：；？！])$/)?.[0]
      .normalize('NFKC')
      .replace('。', '.') ?? ''
  );
}
