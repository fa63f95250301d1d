/*
 * Finds out which raised looks lose a colour, position or other attribute to a cue list that moves
 * on, and words a warning. It takes two calls around the move: raisedLooks notes what each look
 * shows on top, and describeCoveredLook later compares that with the new output and the values
 * tracked into the step. Intensity is left out of both. The warning names the first look in
 * playback order that has lost something.
 */
import { counted } from '../../../domain/core/text';
import { storedLevel } from '../../../domain/cues/stored-level';
import { mixColourValues } from '../../../domain/engine/attributes';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import type { Cue, CueValues } from '../../../domain/records/cues';
import type { AttributeGroup } from '../../../domain/records/fixture-types';
import type { ChannelSource } from '../../../domain/records/light';
import type { Playback } from '../../../domain/records/playback';
import { baseFixtureId, targetAttribute } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { isLitIn } from './lit-in-look';

/** A value of a raised look, as a lamp shows it. */
interface Shown {
  id: string;
  key: string;
  group: AttributeGroup;
  /**
   * Taken from the output before the move, to be compared with what the list is heading for.
   */
  value: number;
}

interface RaisedLook {
  playback: Playback;
  cue: Cue;
  name: string;
  shown: Shown[];
}

/** The layers of a colour, the one on top last. */
const layersOf = (source: ChannelSource | undefined) => source?.source.split(' + ') ?? [];

/** What raised looks do on stage, to be asked for before the lamps follow a key. */
export function raisedLooks(app: App): RaisedLook[] {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const output = latestOutput(app);
  return show.playbacks.flatMap((playback) => {
    const cue = playbackLevel(playback, levels) > 0 ? playbackCue(show, playback) : undefined;
    if (!cue) return [];
    // Has to match the name under which the output lists this layer, as the two are compared
    // below.
    const name = playback.label || cue.name;
    const shown = Object.entries(cue.values).flatMap(([id, inner]) =>
      Object.keys(inner).flatMap((key) => {
        const { group = 'intensity' } = targetAttribute(show, id, key) ?? {};
        const value = output.value(id, key);
        // An attribute that the lamp does not have counts as intensity here and so drops out too.
        if (group === 'intensity' || value === undefined) return [];
        // With a source of “Main + Busked”, Busked is on top and Main is not.
        const isOnTop = layersOf(drivingSource(show, output, id, key)).at(-1) === name;
        return isOnTop ? [{ id, key, group, value }] : [];
      }),
    );
    return shown.length > 0 ? [{ playback, cue, name, shown }] : [];
  });
}

/**
 * All that tracks into a step counts as new. So it covers looks that were raised before, also on lamps that the cue leaves
 * alone, and nobody expects that.
 */
export function describeCoveredLook(
  app: App,
  before: readonly RaisedLook[],
  cue: Cue,
  tracked: CueValues,
): string | undefined {
  const { show } = app.show.getState();
  const { levels } = app.playback.getState();
  const output = latestOutput(app);

  // One attribute of a group speaks for the whole group: a cue that sets only red has asked for
  // the colour. A value on the base fixture counts for its parts as well.
  const isAskedFor = (id: string, group: AttributeGroup) =>
    [id, baseFixtureId(id)].some((each) =>
      Object.keys(cue.values[each] ?? {}).some((key) => targetAttribute(show, each, key)?.group === group),
    );
  const isCovered = ({ name, cue: look }: RaisedLook, { id, key, group, value }: Shown) => {
    const stored = tracked[id]?.[key];
    const source = drivingSource(show, output, id, key);
    const layers = layersOf(source);
    if (!stored || layers.at(-1) === name || source?.valueGenerator === 'Effect' || isAskedFor(id, group)) return false;
    // It may still be fading.
    const own = resolvePaletteValue(show, id, key, stored);
    // If the look is still one of the layers, the list mixes with it, so the goal is the mix.
    // Otherwise the goal is the list's own value.
    const goal = layers.includes(name) ? mixColourValues(key, value, own) : own;
    // A difference of up to 1 is not told: white over white gives 0. The lamp must also be lit, by
    // the look's own level or by the list, or nobody would see the change.
    return Math.abs(goal - value) > 1 && ((storedLevel(look.values, id) ?? 0) > 0 || isLitIn(app, tracked, id));
  };

  for (const look of before) {
    const covered = playbackLevel(look.playback, levels) > 0 ? look.shown.filter((each) => isCovered(look, each)) : [];
    if (covered.length === 0) continue;
    const groups = new Set(covered.map(({ group }) => group));
    // Colour alone is called “colour”; colour and position together become “look”.
    const [what] = groups.size === 1 ? groups : ['look'];
    const lamps = counted(new Set(covered.map(({ id }) => baseFixtureId(id))).size, 'lamp');
    return `${look.name} lost its ${what} on ${lamps}: raise it from 0 again. A higher priority keeps it`;
  }
  return undefined;
}
