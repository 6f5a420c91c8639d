import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import type { SpawnHook } from '../hook-process.ts';

/** Speaks the hook process's language, and does what a test tells it by lines of its own. */
const PROGRAM = `
  let isDeaf = false;
  const say = (line) => process.stdout.write(line + '\\r\\n');
  require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
    const [command, ...fields] = line.split('\\t');
    if (command === 'SAY') return say(fields.join('\\t'));
    if (command === 'RAMBLE') return process.stdout.write('x'.repeat(5000));
    if (command === 'BE DEAF') isDeaf = true;
    if (command === 'CRASH') process.stderr.write(fields[0], () => process.exit(1));
    if (isDeaf) return;
    say('HEARD ' + line);
    if (command === 'SET') say('ACK\\t' + fields[0]);
    if (command === 'STOP') process.exit();
  });
  say('READY');`;

export class StandInHook {
  /** The lines that it was sent, as long as it wasn't deaf. */
  readonly heard: string[] = [];
  readonly process: ChildProcessWithoutNullStreams;

  constructor(program = PROGRAM) {
    this.process = spawn(process.execPath, ['-e', program]);
    let text = '';
    this.process.stdout.on('data', (data) => {
      text += data;
      this.heard.splice(0, Infinity, ...Array.from(text.matchAll(/^HEARD (.*)\r\n/gm), ([, line = '']) => line));
    });
  }

  /** Has it write a line, such as "CHORD\t1\tS+3". */
  say(line: string): void {
    this.tell(`SAY\t${line}`);
  }

  tell(order: string): void {
    this.process.stdin.write(`${order}\n`);
  }
}

/** Starts stand-ins in place of the hook process, and lists them. */
export function standInHooks(program?: string): { spawn: SpawnHook; started: StandInHook[] } {
  const started: StandInHook[] = [];
  const spawn = () => {
    const hook = new StandInHook(program);
    started.push(hook);
    return hook.process;
  };
  return { spawn, started };
}
