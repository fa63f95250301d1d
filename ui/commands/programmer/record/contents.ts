import { collectRecordValues } from '../../../../domain/cues/recording';
import type { CueValues } from '../../../../domain/cues/records';
import type { PixelMapperSnapshot } from '../../../../domain/pixel-mapper/records';
import type { Show } from '../../../../domain/show/records';
import type { App } from '../../../app/app';
import { latestOutput } from '../latest-output';

/** The values that a recording stores in the record mode of the top bar. */
export function valuesToRecord(app: App): CueValues {
  const { fixtures, personalities } = app.show.getState().show;
  const { activeSources, valuesBeforeOptions, frames } = latestOutput(app);
  return collectRecordValues({
    mode: app.modes.getState().recordMode,
    fixtures,
    personalities,
    programmer: app.programmer.getState().live,
    activeSources,
    valuesBeforeOptions,
    frames,
  });
}

/** What the pixel mapper shows, to be stored. */
export function pixelMapperSnapshot({ pixelMapper }: Show): PixelMapperSnapshot {
  const { layoutId, bpm, layers } = pixelMapper;
  return { layoutId, bpm, layers };
}
