/*
 * Runs the audio input inspector and the speech recognizer against shell scripts written into a
 * temporary folder for each test. The inspector is judged by the one answer it returns, the
 * recognizer by the events it sends while its script runs. The platform is passed in as 'darwin',
 * so the code for macOS runs wherever a shell is available.
 */
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { SpeechEvent } from '../bridge/channels';
import { inspectAudioInputChannels } from './audio-inputs';
import { SpeechRecognition } from './speech';

// The helpers exist on macOS only. Here small scripts that speak the same lines stand in for them.

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestrane-helpers-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

/**
 * The random name lets one test have several helpers. The file must be executable, because it is
 * started as a program of its own.
 */
async function helper(script: string): Promise<string> {
  const program = join(folder, `helper-${Math.random()}`);
  await writeFile(program, `#!/bin/sh\n${script}`);
  await chmod(program, 0o755);
  return program;
}

describe('the inspector of audio inputs', () => {
  const failed = (error: string) => ({ ok: false, devices: [], error });

  // Valid JSON that is not a list means no devices, not a failure. Output that can not be parsed
  // has its own message, while a bad exit code, a program that hangs and one that never stops
  // writing share another.
  it.each([
    [
      `echo '[{"uid":"a","name":"Desk",'; echo '"inputChannels":32}]'`,
      { ok: true, devices: [{ uid: 'a', name: 'Desk', inputChannels: 32 }] },
    ],
    [`echo '{"uid":"a"}'`, { ok: true, devices: [] }],
    ['echo nothing', failed('Core Audio device inspection returned invalid data')],
    ['echo []; exit 3', failed('Core Audio device inspection failed')],
    ['exec sleep 30', failed('Core Audio device inspection failed')],
    ['exec yes', failed('Core Audio device inspection failed')],
  ])('understands "%s"', async (script, answer) => {
    // Only the sleeping script is meant to run into the limit. The others get 5 seconds, so that a
    // slow machine does not fail them.
    const timeLimit = script.includes('sleep') ? 100 : 5000;
    expect(await inspectAudioInputChannels(await helper(script), 'darwin', timeLimit)).toEqual(answer);
  });

  it('may be missing', async () => {
    expect(await inspectAudioInputChannels(join(folder, 'none'), 'darwin')).toMatchObject({ ok: false, devices: [] });
    // This helper would answer properly, so the refusal is due to the platform alone.
    expect(await inspectAudioInputChannels(await helper('echo []'), 'linux')).toEqual(
      failed('Core Audio device inspection is only available on macOS'),
    );
  });
});

describe('the speech helper', () => {
  let events: SpeechEvent[];
  let speech: SpeechRecognition;
  afterEach(() => speech.kill());

  async function start(script: string, stopLimit?: number) {
    events = [];
    speech = new SpeechRecognition(await helper(script), (event) => events.push(event), 'darwin', stopLimit);
    expect(speech.start()).toEqual({ ok: true });
  }
  const types = () => events.map(({ type }) => type);

  it('is heard line by line until it has finished its sentence', async () => {
    // The first event arrives in two pieces, 50 ms apart, and must become one. The blank line
    // gives no event, and the nonsense gives an error without ending the reading. `read stop` then
    // holds the script until stop() lets it go on. The last output has no line end and is not
    // reported.
    await start(`
      printf '{"type":"rea'; sleep 0.05; printf 'dy"}\\n\\n'; echo nonsense
      read stop
      echo '{"type":"final","transcript":"go"}'; printf '{"type":"partial"}'`);
    await vi.waitFor(() => expect(types()).toEqual(['ready', 'error']));
    speech.stop();
    await vi.waitFor(() => expect(types()).toEqual(['ready', 'error', 'final', 'ended']));
    expect(events[1]?.message).toBe('The speech recognizer returned an invalid response');
    expect(events[2]).toEqual({ type: 'final', transcript: 'go' });
  });

  it('tells why it failed', async () => {
    // The text from the error output is trimmed and becomes the message, and 'ended' still
    // follows.
    await start('echo " no microphone " >&2; exit 1');
    await vi.waitFor(() => expect(events).toEqual([{ type: 'error', message: 'no microphone' }, { type: 'ended' }]));
  });

  it('is ended when it does not end by itself', async () => {
    // `exec` puts sleep in the place of the shell, so no child is left behind when the process is
    // ended. It never reads its input, so only the limit of 50 ms can end it, and that is not told
    // as an error.
    await start(`echo '{"type":"ready"}'; exec sleep 30`, 50);
    await vi.waitFor(() => expect(types()).toEqual(['ready']));
    speech.stop();
    await vi.waitFor(() => expect(types()).toEqual(['ready', 'ended']));
  });

  it('is not heard any more once another one runs', async () => {
    // The first one leaves a child behind that speaks on after its end.
    const speaksOn = `(sleep 0.1; echo '{"type":"final"}'; echo late >&2) &`;
    // The same script runs twice, and mkdir tells the runs apart: it succeeds the first time and
    // fails once the folder exists.
    await start(
      `if mkdir ${folder}/first; then ${speaksOn} echo '{"type":"ready"}'; else echo '{"type":"partial"}'; fi; exec sleep 30`,
    );
    await vi.waitFor(() => expect(types()).toEqual(['ready']));
    speech.start();
    // Longer than the 0.1 seconds after which the child left behind speaks, so its 'final' would
    // have shown up by now.
    await new Promise((resolve) => setTimeout(resolve, 250));
    expect(types()).toEqual(['ready', 'partial']);
  });

  it('may be missing, and exists on macOS only', async () => {
    events = [];
    speech = new SpeechRecognition(join(folder, 'none'), (event) => events.push(event), 'darwin');
    speech.start();
    // A missing program is told through events, after start() has returned. The wrong platform is
    // told by the answer of start() itself.
    await vi.waitFor(() => expect(types()).toEqual(['error', 'ended']));
    expect(events[0]?.message).toMatch(/^Could not start speech recognition: /);
    expect(new SpeechRecognition('', () => {}, 'win32').start()).toEqual({
      ok: false,
      error: 'Native speech recognition is currently available on macOS only',
    });
  });
});
