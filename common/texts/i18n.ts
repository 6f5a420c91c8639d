import type { Language } from '../bridge.ts';
import { catalog } from './catalog/catalog.ts';
import { composedMessages, messageParts } from './catalog/composed-messages.ts';

/** In the order in which the language selectors offer them. */
export const LOCALES: readonly Language[] = ['vi', 'zh-CN', 'en'];

let locale: Language = 'vi';

export function getLocale(): Language {
  return locale;
}

/** Makes a language the current one; whatever isn't one of `LOCALES` gives Vietnamese. */
export function setLocale(value: unknown): Language {
  locale = LOCALES.find((code) => code === value) ?? 'vi';
  return locale;
}

/**
 * A source text in the chosen language, its `{0}`, `{1}`… replaced by the arguments. Arguments are never translated:
 * pass user data as it is, and one of our own texts through `tr` first.
 */
export function tr(source: string, args: readonly unknown[] = [], language: Language = locale): string {
  const key = source.trim();
  if (key === '') return source;
  const text = fill(catalog.get(key)?.[language] ?? key, args);
  if (key.length === source.length) return text;
  const start = source.indexOf(key);
  return source.slice(0, start) + text + source.slice(start + key.length);
}

/**
 * The same for a block of fixed mark-up: its text and its `title`, `placeholder`, `aria-label` and `aria-valuetext` are
 * translated. Arguments always show as text, whatever they hold.
 */
export function markup(source: string, args: readonly unknown[] = []): string {
  const translated = source
    .replace(/(?<=^|>)[^<>]+(?=<|$)/g, (text) => tr(text))
    .replace(
      /(?<=\s)(title|placeholder|aria-label|aria-valuetext)="([^"]+)"/g,
      (_, name: string, value: string) => `${name}="${tr(value).replaceAll('"', '&quot;')}"`,
    );
  return fill(translated, args.map(escapeMarkup));
}

/** A translated sentence as it follows another one: in Chinese without a blank. */
export function nextSentence(sentence: string): string {
  return locale === 'zh-CN' ? sentence : ` ${sentence}`;
}

/**
 * The message of a failure, from whatever part of the system it comes, in the chosen language. A message that carries
 * values is recognised by the source text it was made from. Never pass user content: it may look like a message.
 */
export function errorText(message: string | undefined, language: Language = locale): string {
  patterns ??= buildPatterns();
  return message ? recognise(message, patterns.failures, language) : '';
}

/**
 * The same for a text that is known to be ours and reaches a page with its values filled in, as a line of a stored log
 * does, or the name of a field inside a message.
 */
export function ownText(text: string, language: Language = locale): string {
  patterns ??= buildPatterns();
  return recognise(text, patterns.all, language);
}

function recognise(message: string, candidates: readonly ErrorPattern[], language: Language): string {
  const text = message.trim();
  if (catalog.has(text)) return tr(message, [], language);
  for (const { key, literals, numbers } of candidates) {
    const runs = matchRuns(literals, text);
    if (!runs) continue;
    const args: string[] = [];
    numbers.forEach((number, index) => {
      args[number] = runs[index] ?? '';
    });
    for (const number of ownValues(key)) args[number] = ownText(args[number] ?? '', language);
    return tr(key, args, language);
  }
  return message;
}

/** Which values of a message are texts of our own, such as the name of a field, and not something of the user's. */
function ownValues(key: string): readonly number[] {
  if (key.startsWith('{0} must ') || key === 'Invalid {0}.' || key === '{0} không hợp lệ.') return [0];
  return composedMessages.find(([source]) => source === key)?.[3] ?? [];
}

interface ErrorPattern {
  key: string;
  /** The fixed texts around the placeholders, one more than there are placeholders. */
  literals: readonly string[];
  numbers: readonly number[];
  fixedLength: number;
}

/** Shorter fixed texts would recognise messages that only look alike. */
const MIN_FIXED_LENGTH = 6;

let patterns: ReturnType<typeof buildPatterns> | undefined;

/** The most telling first, so that a general pattern never takes the message of a special one. */
function buildPatterns(): Record<'all' | 'failures', readonly ErrorPattern[]> {
  const parts = new Set(messageParts.map(([source]) => source));
  const all = [...catalog.keys()]
    .filter((key) => /\{\d+\}/.test(key))
    .map((key) => {
      const literals = key.split(/\{\d+\}/);
      const numbers = Array.from(key.matchAll(/\{(\d+)\}/g), (match) => Number(match[1]));
      return { key, literals, numbers, fixedLength: literals.join('').length };
    })
    .filter((pattern) => pattern.fixedLength >= MIN_FIXED_LENGTH || parts.has(pattern.key))
    .sort((a, b) => b.fixedLength - a.fixedLength);
  return { all, failures: all.filter(({ key }) => !parts.has(key)) };
}

/**
 * What stands between the literals when they cover the whole text, each run as short as possible from left to right.
 * Taking each literal where it first occurs finds that without ever going back, however long the message is.
 */
function matchRuns(literals: readonly string[], text: string): string[] | null {
  const first = literals[0] ?? '';
  const last = literals.at(-1) ?? '';
  if (!text.startsWith(first) || !text.endsWith(last)) return null;
  const runs: string[] = [];
  let position = first.length;
  for (const literal of literals.slice(1, -1)) {
    const found = text.indexOf(literal, position);
    if (found < 0) return null;
    runs.push(text.slice(position, found));
    position = found + literal.length;
  }
  const end = text.length - last.length;
  if (end < position) return null;
  runs.push(text.slice(position, end));
  return runs;
}

function fill(text: string, args: readonly unknown[]): string {
  if (args.length === 0) return text;
  return text.replace(/\{(\d+)\}/g, (placeholder, digits: string) => {
    const number = Number(digits);
    return number < args.length ? String(args[number]) : placeholder;
  });
}

function escapeMarkup(value: unknown): string {
  return String(value)
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}
