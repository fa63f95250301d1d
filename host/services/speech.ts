import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import type { BridgeResult, SpeechEvent } from '../bridge/channels';
import { explain } from '../files';

const STOP_LIMIT = 5000;

interface Helper {
  process: ChildProcessWithoutNullStreams;
  stopTimer?: NodeJS.Timeout;
}

/**
 * The helper program that turns speech into words: a line of JSON for everything that it hears. At most one runs, and
 * only that one is listened to: what a replaced one still says would end the input of its successor.
 */
export class SpeechRecognition {
  private running: Helper | null = null;

  constructor(
    private readonly program: string,
    private readonly send: (event: SpeechEvent) => void,
    private readonly platform = process.platform,
    private readonly stopLimit = STOP_LIMIT,
  ) {}

  start(): BridgeResult {
    if (this.platform !== 'darwin') {
      return { ok: false, error: 'Native speech recognition is currently available on macOS only' };
    }
    this.kill();
    // macOS itself asks for the microphone when the helper opens it.
    const helper: Helper = { process: spawn(this.program) };
    this.running = helper;
    this.listenTo(helper);
    return { ok: true };
  }

  /** Lets it finish its sentence. */
  stop(): void {
    const helper = this.running;
    if (!helper) return;
    helper.process.stdin.write('\n');
    clearTimeout(helper.stopTimer);
    helper.stopTimer = setTimeout(() => helper.process.kill('SIGKILL'), this.stopLimit);
  }

  /** Ends it at once, without another word. */
  kill(): void {
    clearTimeout(this.running?.stopTimer);
    this.running?.process.kill('SIGKILL');
    this.running = null;
  }

  private listenTo(helper: Helper): void {
    const { stdin, stdout, stderr } = helper.process;
    const tell = (event: SpeechEvent) => {
      if (this.running === helper) this.send(event);
    };
    let line = '';
    let errors = '';
    stdin.on('error', () => {}); // it may have ended
    stdout.setEncoding('utf8').on('data', (text: string) => {
      const lines = (line + text).split('\n');
      line = lines.pop() ?? '';
      for (const complete of lines) if (complete.trim()) tell(readEvent(complete));
    });
    stderr.setEncoding('utf8').on('data', (text: string) => {
      errors += text;
    });
    helper.process.on('error', (error) => {
      tell({ type: 'error', message: `Could not start speech recognition: ${explain(error)}` });
    });
    helper.process.on('close', (code) => {
      clearTimeout(helper.stopTimer);
      if (code !== 0 && errors.trim()) tell({ type: 'error', message: errors.trim() });
      tell({ type: 'ended' });
      if (this.running === helper) this.running = null;
    });
  }
}

function readEvent(line: string): SpeechEvent {
  try {
    return JSON.parse(line);
  } catch {
    return { type: 'error', message: 'The speech recognizer returned an invalid response' };
  }
}
