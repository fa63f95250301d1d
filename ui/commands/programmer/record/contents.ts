import { currentStepIndex } from '../../../../domain/cues/cue-timing';
import { createCueValue } from '../../../../domain/cues/factories';
import { collectRecordValues } from '../../../../domain/cues/recording';
import { isEffectOn } from '../../../../domain/effects/run';
import { drivenBy } from '../../../../domain/engine/effect-outputs';
import { playbackCue } from '../../../../domain/engine/playbacks';
import { trackedStepValues } from '../../../../domain/engine/tracking';
import type { CueValues } from '../../../../domain/records/cues';
import type { PixelMapperSnapshot } from '../../../../domain/records/pixel-mapper';
import type { Show } from '../../../../domain/records/show';
import type { App } from '../../../app/app';
import { latestOutput } from '../../../app/output/latest-output';
import { arrivedValues } from '../../../app/programmer-changes';
import type { RecordConflict } from '../../../app/stores/dialogs';
import { isCueOnStage } from '../../modes/record-conflict';

/** The cue that a recording joins or replaces. */
export type RecordedOver = Pick<RecordConflict, 'kind' | 'targetId'>;

/** A blind programmer is not on stage. */
const isHandLeftOut = (app: App) => app.modes.getState().recordMode === 'stage' && app.programmer.getState().live.blind;

/**
 * The values that a recording stores in the record mode of the top bar. A palette that is still fading in is recorded as it
 * will look, not half-way.
 */
export function valuesToRecord(app: App, given?: CueValues): CueValues {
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
    given,
    frames,
  });
  if (isHandLeftOut(app)) return values;
  for (const { targetId, key, to } of arriving) {
    const recorded = values[targetId]?.[key];
    // What a hand has set since then is not on its way anywhere.
    const { source = 'palette' } = programmer.values[targetId]?.[key] ?? {};
    if (recorded && source === 'palette') recorded.value = to;
  }
  return values;
}

/**
 * The same for a cue, which runs the effects itself. Of what these drive it holds what the hand has set, not the levels and
 * colours of one moment; movements are recorded without their effects anyway.
 */
export function cueValuesToRecord(app: App, over?: RecordedOver): CueValues {
  const values = valuesToRecord(app, over && givenOnStage(app, over));
  if (isHandLeftOut(app)) return values;
  const { show } = app.show.getState();
  const hand = arrivedValues(app);
  for (const effect of show.effects.filter(isEffectOn)) {
    for (const { target, attribute } of drivenBy(show, effect)) {
      const recorded = values[target.id];
      if (!recorded?.[attribute.key] || attribute.group === 'position') continue;
      const held = hand[target.id]?.[attribute.key];
      if (held) recorded[attribute.key] = createCueValue(held.value, held.paletteId);
      else delete recorded[attribute.key];
      if (Object.keys(recorded).length === 0) delete values[target.id];
    }
  }
  return values;
}

/** What a cue that is recorded over gives its lamps at the moment. */
function givenOnStage(app: App, over: RecordedOver): CueValues | undefined {
  const { show } = app.show.getState();
  if (!isCueOnStage(show, app.playback.getState().levels, over)) return undefined;
  const playback = show.playbacks.find(({ id }) => id === over.targetId);
  if (playback) return playbackCue(show, playback)?.values;
  const cueList = show.cueLists.find(({ steps }) => steps.some(({ id }) => id === over.targetId));
  return cueList && trackedStepValues(cueList, currentStepIndex(cueList));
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
