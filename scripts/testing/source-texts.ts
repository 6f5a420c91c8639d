import { readFile } from 'node:fs/promises';
import { build, transform } from 'esbuild';
import { shippedFile } from '../../common/node/shipped-files.ts';
import { VIEWS } from '../build-pages.ts';

/** A text as it stands in a source file. The values of a template are `{0}`, `{1}`… */
export interface SourceText {
  file: string;
  text: string;
  isTemplate: boolean;
  /** `shown`: it is handed straight to `tr`, or stands in a page's mark-up. `logged`: it begins a line of the log. */
  use: 'shown' | 'logged' | 'unknown';
}

/** The source files that these entries are made of, by their paths in the tree. */
export async function sourcesOf(entries: readonly string[]): Promise<string[]> {
  const { metafile } = await build({
    absWorkingDir: shippedFile('.'),
    entryPoints: [...entries],
    outdir: 'dist',
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    metafile: true,
    write: false,
    ...VIEWS,
  });
  return Object.keys(metafile.inputs);
}

export async function textsOf(file: string): Promise<SourceText[]> {
  const source = await readFile(shippedFile(file), 'utf8');
  const found = file.endsWith('.html') ? markupTexts(source) : await scriptTexts(source, file);
  return found.map((text) => ({ ...text, file, text: text.text.trim() }));
}

type Found = Omit<SourceText, 'file'>;

function markupTexts(markup: string): Found[] {
  const shown = markup.replace(/<!--.*?-->|<(style|script|svg)\b.*?<\/\1>/gs, '<>');
  const texts = shown.matchAll(/>([^<>]+)(?=<)|\s(?:title|placeholder|aria-label|aria-valuetext)="([^"]+)"/g);
  return Array.from(texts, ([, text, label]) => ({
    text: (text ?? label ?? '').replace(/&#?\w+;/g, signOf),
    isTemplate: false,
    use: 'shown',
  }));
}

const SIGNS: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&nbsp;': '\u00a0',
};

function signOf(reference: string): string {
  if (reference.startsWith('&#')) return String.fromCodePoint(Number(`0${reference.slice(2, -1)}`));
  const sign = SIGNS[reference];
  if (!sign) throw new Error(`Write ${reference} as the sign itself.`);
  return sign;
}

/** In minified code: a text, a regular expression (only after a sign or a keyword), or what opens or ends a template's part. */
const TOKEN =
  /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|(?<=[(,=:[!&|?{;>]|\breturn)\/(?:\\.|\[(?:\\.|[^\]\\])*\]|[^/\\[])+\/|[`{}]/gs;
const TEMPLATE_PART = /((?:\\.|\$(?!\{)|[^`\\$])*)(`|\$\{)/sy;

async function scriptTexts(source: string, file: string): Promise<Found[]> {
  // Without comments and types, and with the texts between the tags of a view as plain texts.
  const { code } = await transform(source, {
    loader: file.endsWith('.tsx') ? 'tsx' : 'ts',
    minifyWhitespace: true,
    charset: 'utf8',
    ...VIEWS,
  });
  const found: Found[] = [];
  /** The open braces; one that a template has opened holds its parts so far. */
  const open: ({ parts: string[]; use: Found['use'] } | null)[] = [];
  const tokens = new RegExp(TOKEN);
  for (let match = tokens.exec(code); match; match = tokens.exec(code)) {
    const [token] = match;
    const use = useAfter(code.slice(Math.max(0, match.index - 200), match.index));
    if (/^["']/.test(token)) found.push({ text: unescaped(token.slice(1, -1)), isTemplate: false, use });
    if (token === '{') open.push(null);
    const template = token === '`' ? { parts: [] as string[], use } : token === '}' && open.pop();
    if (!template) continue;
    const { parts } = template;
    TEMPLATE_PART.lastIndex = tokens.lastIndex;
    const [, part = '', end] = TEMPLATE_PART.exec(code) ?? [];
    tokens.lastIndex = TEMPLATE_PART.lastIndex;
    if (!end) throw new Error(`A template in ${file} has no end.`);
    parts.push(unescaped(part));
    if (end !== '`') open.push(template);
    else {
      const text = parts.reduce((whole, next, index) => `${whole}{${index - 1}}${next}`);
      found.push({ text, isTemplate: parts.length > 1, use: template.use });
    }
  }
  return found;
}

/** The use of the text that follows this code. One of several that a condition chooses from is shown as well. */
function useAfter(code: string): Found['use'] {
  if (/\bconsole\.\w+\($/.test(code)) return 'logged';
  return /\btr\((?:(?:"[^"]*"|[^(),"])*(?:[?:]|\|\|))?$/.test(code) ? 'shown' : 'unknown';
}

function unescaped(text: string): string {
  return text.replace(/\\(?:x(\w\w)|u(\w{4})|(.))/gs, (_, short, long, sign) =>
    sign ? (sign === 'n' ? '\n' : sign) : String.fromCharCode(Number.parseInt(short ?? long, 16)),
  );
}
