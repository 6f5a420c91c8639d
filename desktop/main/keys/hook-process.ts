import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { win32 } from 'node:path';
import { shippedFile } from '../../../common/node/shipped-files.ts';
import type { Timers } from '../../live/timers.ts';

const ACKNOWLEDGE_LIMIT_MS = 5000;
const STOP_LIMIT_MS = 1000;
const MAX_UNREAD_LENGTH = 4096;
const KEPT_ERROR_LENGTH = 2048;

export type SpawnHook = (
  command: string,
  args: readonly string[],
  options: { windowsHide: boolean },
) => ChildProcessWithoutNullStreams;

export interface HookProcessOptions {
  spawn: SpawnHook;
  timers: Timers;
  startupTimeoutMs: number;
  /** A chord of the configuration with this number was completed. */
  onChord(generation: number, chord: string): void;
  /** It failed or has ended, and is of no use any more. Comes once, and never after `stop`. */
  onFailure(error: Error): void;
}

/** The process that watches the keyboard of the whole desktop, from its start to its end. */
export class HookProcess {
  readonly #options: HookProcessOptions;
  readonly #process: ChildProcessWithoutNullStreams;
  readonly #ready = Promise.withResolvers<void>();
  readonly #closed = Promise.withResolvers<void>();
  #acknowledgement: { generation: string; resolve(): void; reject(error: Error): void } | null = null;
  /** Why nothing more is asked of it. */
  #end: Error | null = null;
  #unread = '';
  #errorText = '';

  constructor(options: HookProcessOptions) {
    const { spawn, timers, startupTimeoutMs } = options;
    this.#options = options;
    this.#process = spawn(powershellPath(), hookArguments(), { windowsHide: true });
    this.#listen();
    const timer = timers.setTimer(
      () => this.#fail(new Error('Không khởi động được phím tắt Windows trong thời gian cho phép.')),
      startupTimeoutMs,
    );
    this.#ready.promise.catch(() => {}).finally(() => timers.clearTimer(timer));
  }

  /** Replaces the chords that are watched, and ends once they are. One configuration at a time. */
  async configure(generation: number, chords: readonly string[]): Promise<void> {
    await this.#ready.promise;
    if (this.#end) throw this.#end;
    const { timers } = this.#options;
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    this.#acknowledgement = { generation: String(generation), resolve, reject };
    const timer = timers.setTimer(() => {
      reject(new Error('Windows chưa xác nhận cấu hình phím tắt.'));
      this.#process.kill('SIGKILL');
    }, ACKNOWLEDGE_LIMIT_MS);
    try {
      this.#process.stdin.write(`SET\t${generation}\t${chords.join(',')}\n`);
      await promise;
    } finally {
      timers.clearTimer(timer);
      // The next request starts another one only when this one is gone.
      if (this.#process.killed) await this.#closed.promise;
    }
  }

  /** Whoever still waits for it fails with `reason`. */
  async stop(reason: Error): Promise<void> {
    if (this.#end) return;
    this.#giveUp(reason);
    this.#process.stdin.end('STOP\n');
    const { timers } = this.#options;
    const timer = timers.setTimer(() => this.#process.kill('SIGKILL'), STOP_LIMIT_MS);
    await this.#closed.promise;
    timers.clearTimer(timer);
  }

  #listen(): void {
    const { stdin, stdout, stderr } = this.#process;
    stdout.setEncoding('utf8').on('data', (text: string) => this.#read(text));
    stderr.setEncoding('utf8').on('data', (text: string) => {
      this.#errorText = (this.#errorText + text).slice(-KEPT_ERROR_LENGTH);
    });
    stdin.on('error', (error) => this.#fail(error));
    this.#process.on('error', (error) => this.#fail(error));
    this.#process.on('close', (code, signal) => {
      this.#closed.resolve();
      const errorText = this.#errorText.trim();
      this.#fail(new Error(`Bộ phím tắt Windows đã dừng${errorText ? `: ${errorText}` : ` (${code ?? signal}).`}`));
    });
  }

  #read(text: string): void {
    const lines = (this.#unread + text).split('\n');
    this.#unread = lines.pop() ?? '';
    for (const line of lines) this.#hear(line.trim());
    if (this.#unread.length > MAX_UNREAD_LENGTH) this.#fail(new Error('Phản hồi phím tắt Windows không hợp lệ.'));
  }

  #hear(line: string): void {
    const [kind, generation = '', chord = ''] = line.split('\t');
    switch (kind) {
      case 'READY':
        this.#ready.resolve();
        break;
      case 'ACK':
        if (generation === this.#acknowledgement?.generation) this.#acknowledgement.resolve();
        break;
      case 'CHORD':
        this.#options.onChord(Number(generation), chord);
        break;
      case 'ERROR':
        this.#fail(new Error(`Phím tắt Windows không hoạt động: ${line.slice('ERROR\t'.length)}`));
        break;
    }
  }

  #fail(error: Error): void {
    if (this.#end) return;
    this.#giveUp(error);
    this.#process.kill('SIGKILL');
    this.#options.onFailure(error);
  }

  #giveUp(reason: Error): void {
    this.#end = reason;
    this.#ready.reject(reason);
    this.#acknowledgement?.reject(reason);
  }
}

function powershellPath(): string {
  const windows = process.env.SystemRoot || 'C:\\Windows';
  return win32.join(windows, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
}

/** Nothing from outside may ever get in here: chords go in by the standard input. */
function hookArguments(): string[] {
  const source = readFileSync(shippedFile('desktop/main/keys/dancer-hook.cs'), 'utf8');
  const script = `$ErrorActionPreference = 'Stop'
Add-Type -IgnoreWarnings -TypeDefinition @'
${source}
'@
[KestruneDancerHook]::Run()`;
  // PowerShell would otherwise take the lines of the standard input for itself.
  const ownInput = ['-InputFormat', 'None'];
  return ['-NoProfile', '-NonInteractive', ...ownInput, '-WindowStyle', 'Hidden', '-Command', script];
}
