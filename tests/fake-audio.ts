import { chmodSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { writeWav } from '../domain/audio/test-ltc';
import { findBrowser } from '../host/shell/find-browser.mjs';

/** The environment of an application whose browser has one audio input, on which these samples play again and again. */
export function audioInputPlaying(samples: Float32Array, folder: string): Record<string, string> {
  const sound = path.join(folder, 'input.wav');
  const browser = path.join(folder, 'browser');
  writeFileSync(sound, writeWav(samples));
  const flags = ['device-for-media-stream', 'ui-for-media-stream', `file-for-fake-audio-capture=${sound}`];
  const [device, ui, file] = flags;
  writeFileSync(
    browser,
    `#!/bin/sh\nexec "${findBrowser()}" --use-fake-${device} --use-fake-${ui} --use-${file} "$@"\n`,
  );
  chmodSync(browser, 0o755);
  return { KESTRANE_BROWSER: browser };
}
