import { readFileSync } from 'node:fs';
import { errorMessage } from '../common/error-message.ts';
import type { GiftLedger } from '../desktop/live/ledger/gift-ledger.ts';

/** Ends a tool with a message for the user in place of a stack trace. */
export class ToolError extends Error {
  readonly exitCode: number;

  constructor(message: string, exitCode: number) {
    super(message);
    this.exitCode = exitCode;
  }
}

/** Runs a tool. 2 is the exit status of wrong arguments, 1 that of everything else that fails. */
export function runTool(tool: (args: string[]) => void): void {
  try {
    tool(process.argv.slice(2));
  } catch (error) {
    console.error(printable(errorMessage(error)));
    process.exitCode = error instanceof ToolError ? error.exitCode : 1;
  }
}

/** Takes an option and the word after it out of the arguments. */
export function takeOption(args: string[], name: string): string | undefined {
  const place = args.indexOf(name);
  return place < 0 ? undefined : args.splice(place, 2)[1];
}

/** The one argument that is left after the options. */
export function onlyArgument([argument, ...others]: string[], usage: string): string {
  if (argument === undefined || others.length > 0) throw new ToolError(`Cách dùng: ${usage}`, 2);
  return argument;
}

/** The rules in a JSON file; without a file those that a ledger starts with. */
export function readRules(file: string | undefined): unknown {
  return file === undefined ? undefined : JSON.parse(readFileSync(file, 'utf8'));
}

/** Opens a session, after ending the one that a run before this left open. */
export function openFreshSession(
  ledger: GiftLedger,
  options: Parameters<GiftLedger['sessions']['openSession']>[0],
): string {
  const { teamId, actor } = options;
  const left = ledger.sessions.openSessionOf(teamId);
  if (left) ledger.sessions.endSession(left.id, { actor });
  return ledger.sessions.openSession(options);
}

/** Prints one line. Viewers choose their names, so nothing in it may steer the terminal. */
export function say(line = ''): void {
  console.log(printable(line));
}

function printable(text: string): string {
  return text.replace(/[\p{Cc}\p{Bidi_Control}]/gu, '');
}

/** Prints rows in columns under their names. Columns of numbers are aligned to the right. */
export function sayTable(columns: readonly string[], rows: readonly (string | number | null)[][]): void {
  const lines = [columns, ...rows].map((row) => row.map((cell) => printable(String(cell ?? ''))));
  const widths = columns.map((_, column) => Math.max(...lines.map((line) => width(line[column] ?? ''))));
  for (const line of lines) {
    const cells = line.map((cell, column) => {
      const padding = ' '.repeat((widths[column] ?? 0) - width(cell));
      return typeof rows[0]?.[column] === 'number' ? padding + cell : cell + padding;
    });
    say(`  ${cells.join('  ').trimEnd()}`);
  }
}

const characters = new Intl.Segmenter();

/** How many columns of a terminal a text takes: emoji and East Asian letters take two. */
function width(text: string): number {
  const wide = /\ufe0f|[\p{Emoji_Presentation}\p{Script=Han}\p{Script=Hangul}\p{Script=Hiragana}\p{Script=Katakana}]/u;
  return [...characters.segment(text)].reduce((sum, { segment }) => sum + (wide.test(segment) ? 2 : 1), 0);
}
