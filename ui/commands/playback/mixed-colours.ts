import { currentStepIndex } from '../../../domain/cues/cue-timing';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { trackedStepValues } from '../../../domain/engine/tracking';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import type { CueList } from '../../../domain/records/cues';
import type { EngineResult } from '../../../domain/records/light';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, targetAttribute } from '../../../domain/show/show-index';
import { computeFixtureDisplayColour } from '../../../domain/visualiser/display-colour';
import type { App } from '../../app/app';
import { drivingSource } from '../programmer/driving-source';
import { expectedOutput } from '../programmer/held-levels';
import { latestOutput } from '../programmer/latest-output';

/** Seconds after which every fade is over. The steps stay as they are. */
const FADED = 3600;

/** Colours add up. That of a list which stands dark does so too, and nobody suspects it. */
export function describeMixedColour(app: App, cueList: CueList): string | undefined {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const values = trackedStepValues(cueList, currentStepIndex(cueList));
  const isLit = (id: string) => {
    const lamp = baseFixtureId(id);
    const level = values[id]?.dimmer ?? values[lamp]?.dimmer;
    const hasDimmer = targetAttribute(show, id, 'dimmer') ?? targetAttribute(show, lamp, 'dimmer');
    return (level?.value ?? (hasDimmer ? 0 : 100)) > 0;
  };
  const mixed = Object.entries(values).flatMap(([id, inner]) =>
    Object.keys(inner).flatMap((key) => {
      const source = (isColourMixKey(key) && isLit(id) && drivingSource(show, output, id, key)?.source) || '';
      return source.includes(' + ') ? [{ id, key, source }] : [];
    }),
  );
  if (mixed.length === 0) return undefined;

  const sources = [...new Set(mixed.map(({ source }) => source))];
  const others = playingBeside(app, cueList).filter(({ labels }) =>
    labels.some((label) => sources.some((source) => source.includes(label))),
  );
  const all = expectedOutput(app, show, FADED);
  for (const { name, remedy, without } of others) {
    const rest = expectedOutput(app, without, FADED);
    const adds = ({ id, key }: { id: string; key: string }) => differs(all, rest, id, key);
    if (!mixed.some(adds)) continue;
    const mixes = `Its colour mixes with that of ${name}`;
    // Where it lights something, that would go out.
    return isSameLight(show, all, rest) ? `${mixes}: ${remedy}` : mixes;
  }
  return undefined;
}

interface Other {
  name: string;
  remedy: string;
  /** By which the output's sources call it. */
  labels: string[];
  without: Show;
}

function playingBeside(app: App, { id: ownId }: CueList): Other[] {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const withoutHandles = (ids: readonly string[]) =>
    show.playbacks.map((each) => (ids.includes(each.id) ? { ...each, assignedType: 'empty' as const } : each));

  const lists = show.cueLists.filter(({ id, active }) => active && id !== ownId);
  const cues = show.playbacks.filter((each) => playbackCue(show, each) && playbackLevel(each, levels) > 0);
  return [
    ...lists.map((list) => {
      const handles = show.playbacks.filter((each) => each.assignedType === 'cue-list' && each.assignedId === list.id);
      const cueLists = show.cueLists.map((each) => (each === list ? { ...list, active: false } : each));
      const playbacks = withoutHandles(handles.map(({ id }) => id));
      const labels = [list.name, ...handles.map(({ label }) => label).filter(Boolean)];
      return { name: list.name, remedy: 'release that', labels, without: { ...show, cueLists, playbacks } };
    }),
    ...cues.map((playback) => {
      const name = playback.label || playbackCue(show, playback)?.name || '';
      const without = { ...show, playbacks: withoutHandles([playback.id]) };
      return { name, remedy: 'pull its fader down', labels: [name], without };
    }),
  ];
}

const differs = (first: EngineResult, second: EngineResult, id: string, key: string) =>
  Math.abs((first.value(id, key) ?? 0) - (second.value(id, key) ?? 0)) > 1;

function isSameLight(show: Show, first: EngineResult, second: EngineResult): boolean {
  const levels = ({ frames }: EngineResult) => {
    const sent = new Map(frames.map((frame) => [frame.universe, frame]));
    return show.fixtures.map((fixture) => computeFixtureDisplayColour(show, sent, fixture).intensity);
  };
  const others = levels(second);
  return levels(first).every((level, index) => Math.abs(level - (others[index] ?? 0)) <= 1);
}
