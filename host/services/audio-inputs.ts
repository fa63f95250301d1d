/*
 * Runs a helper program on macOS and takes the JSON it prints as the list of audio inputs. A
 * failed run is answered with `ok: false` and an empty list. Time and output are limited, and
 * whichever event comes first decides the answer, as a promise keeps its first result.
 */
import { spawn } from 'node:child_process';
import type { AudioInputDeviceInfo, BridgeResult } from '../bridge/channels';
import { explain } from '../files';

const MAX_OUTPUT = 1_000_000;
/**
 * In milliseconds.
 */
const TIME_LIMIT = 8000;

type Inputs = BridgeResult<{ devices: AudioInputDeviceInfo[] }>;

/** How many channels each audio input has, as only a program of the system's own kind can tell. */
export function inspectAudioInputChannels(
  program: string,
  platform = process.platform,
  timeLimit = TIME_LIMIT,
): Promise<Inputs> {
  const failed = (error: string): Inputs => ({ ok: false, devices: [], error });
  return new Promise((resolve) => {
    if (platform !== 'darwin') return resolve(failed('Core Audio device inspection is only available on macOS'));
    const inspector = spawn(program, [], { stdio: ['ignore', 'pipe', 'ignore'] });
    let output = '';
    const give = (answer: Inputs) => {
      clearTimeout(timer);
      resolve(answer);
    };
    // Gives no answer itself: the kill leads to `close` with a null code, which counts as failed.
    // The pipe is destroyed too, since `close` waits for it and a child of the program could hold
    // it open.
    const stop = () => {
      inspector.kill('SIGKILL');
      inspector.stdout.destroy();
    };
    const timer = setTimeout(stop, timeLimit);
    inspector.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text;
      if (output.length > MAX_OUTPUT) stop();
    });
    inspector.on('error', (error) => give(failed(explain(error))));
    inspector.on('close', (code) => {
      if (code !== 0) return give(failed('Core Audio device inspection failed'));
      try {
        const devices: unknown = JSON.parse(output);
        // Valid JSON that is no list counts as no devices, not as a failure.
        give({ ok: true, devices: Array.isArray(devices) ? devices : [] });
      } catch {
        give(failed('Core Audio device inspection returned invalid data'));
      }
    });
  });
}
