import { collectRecordValues } from '../../../../domain/cues/recording';
import type { CueValues } from '../../../../domain/records/cues';
import type { PixelMapperSnapshot } from '../../../../domain/records/pixel-mapper';
import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import { latestOutput } from '../../../app/output/latest-output';
import { arrivedValues } from '../../../app/programmer-changes';

/**
 * The values that a recording stores in the record mode of the top bar. A palette that is still fading in is recorded as it
 * will look, not half-way.
 */
export function valuesToRecord(app: App): CueValues {
  const { fixtures, personalities } = app.show.getState().show;
  const { activeSources, valuesBeforeOptions, frames } = latestOutput(app);
  const mode = app.modes.getState().recordMode;
  const { live, arriving } = app.programmer.getState();
  const programmer = { ...live, values: arrivedValues(app) };
  const values = collectRecordValues({
    mode,
    fixtures,
    personalities,
    programmer,
    activeSources,
    valuesBeforeOptions,
    frames,
  });
  // A blind programmer is not on stage.
  if (mode === 'stage' && live.blind) return values;
  for (const { targetId, key, to } of arriving) {
    const recorded = values[targetId]?.[key];
    // What a hand has set since then is not on its way anywhere.
    const { source = 'palette' } = programmer.values[targetId]?.[key] ?? {};
    if (recorded && source === 'palette') recorded.value = to;
  }
  return values;
}

/** Whether the pixel mapper shows something to be stored: a look that fades out is as good as gone. */
export function showsPixelMap(app: App): boolean {
  return app.show.getState().show.pixelMapper.enabled && !app.fades.pixelMap?.isLeaving;
}

/** What the pixel mapper shows, to be stored. */
export function pixelMapperSnapshot({ pixelMapper }: Show): PixelMapperSnapshot {
  const { layoutId, bpm, layers } = pixelMapper;
  return { layoutId, bpm, layers };
}
