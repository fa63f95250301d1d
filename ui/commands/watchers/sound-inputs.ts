import type { App } from '../../app/app';
import { listenToClocks } from '../audio/clocks';
import { followPixelMapperInput } from '../audio/pixel-mapper';
import { followTempoSetting } from '../audio/tempo';
import { handleTimecodeFrame } from '../audio/timecode';

/** What comes in from outside while a show runs: timecode, and the sound of the room. */
export function followSoundInputs(app: App): () => void {
  const stops = [
    app.bridge?.onArtTimeCode((frame) => handleTimecodeFrame(app, { ...frame, source: 'artnet' })),
    listenToClocks(app),
    followTempoSetting(app),
    followPixelMapperInput(app),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };
}
