import { capitalise, counted } from '../../../../domain/core/text';
import { fadeInOf } from '../../../../domain/cues/cue-timing';
import { programmerCueValues } from '../../../../domain/cues/factories';
import { cueListStepProgress } from '../../../../domain/cues/step-times';
import { storedLevel } from '../../../../domain/cues/stored-level';
import { outputKeys } from '../../../../domain/effects/library';
import { resolveEffectTargets } from '../../../../domain/effects/targets';
import { isLightOrColour } from '../../../../domain/engine/attributes';
import {
  type DrivenAttribute,
  drivenBy,
  drivenInStep,
  isDimming,
  litTargets,
  withEffectColours,
} from '../../../../domain/engine/effect-outputs';
import { trackCueListValues } from '../../../../domain/engine/tracking';
import { isColourMixKey } from '../../../../domain/fixtures/attributes';
import { isHue } from '../../../../domain/fixtures/hue';
import { paletteValuesToRecord } from '../../../../domain/palettes/recording';
import { allStoredCues } from '../../../../domain/patch/transfer-values';
import { isUntouchedLocate } from '../../../../domain/programmer/locate';
import type { Cue, CueList, CueListStep, CueValues } from '../../../../domain/records/cues';
import type { Attribute } from '../../../../domain/records/fixture-types';
import type { ChannelSource } from '../../../../domain/records/light';
import type { PaletteType } from '../../../../domain/records/palettes';
import type { Playback } from '../../../../domain/records/playback';
import type { Show } from '../../../../domain/records/show';
import {
  baseFixtureId,
  byId,
  fixturePersonality,
  targetAttribute,
  targetAttributes,
} from '../../../../domain/show/show-index';
import { whatIsMissing } from '../../../../domain/visualiser/display-colour';
import type { App } from '../../../app/app';
import { latestOutput } from '../../../app/output/latest-output';
import { findMissingParts, listed, type TracksFrom } from '../../playback/missing-parts';
import { tellOnce } from '../../playback/say-once';
import { needsFadeToFader } from '../../playback/thrown-lamps';
import { isSomethingToClear } from '../clear';
import { drivingSource } from '../driving-source';

// Some of what is on stage plays otherwise once it is recorded. That is said together with the recording.

/** Whoever has once chosen Fixture or Stage soon forgets it, and goes on recording whole lamps. */
export function noteRecordMode(app: App): string {
  const { recordMode } = app.modes.getState();
  return recordMode === 'channel' ? '' : ` in ${capitalise(recordMode)} mode`;
}

/** Of a cue on a handle, to be put after what is said about its recording. */
export function noteCueOnHandle(app: App, playbackId: string): string {
  const { show } = app.show.getState();
  const handle = byId(show.playbacks).get(playbackId);
  const cue = byId(show.cues).get(handle?.assignedId ?? '');
  if (!cue) return '';
  const isMixed = mixesColour(show, cue, handle);
  const shows = () => (handle && needsFadeToFader(app, handle, cue) ? ' and Fade To Fader show' : ' shows');
  const noteColour = () =>
    isMixed ? `. Its colour mixes with that of other cues; Replace (LTP)${shows()} it alone` : '';
  const driven = cue.effects.flatMap((effect) => (effect.enabled ? drivenBy(show, effect) : []));
  const notes = firstTwo([
    () => noteDarkLamps(app, cue.values),
    () => noteBlind(app),
    () => noteStill(app, cue, driven),
    () => noteDimmerEffects(show, cue, cue.values, handle, isMixed, shows) || noteColour(),
    () => noteMissingParts(app, cue, cue.values, driven, 'playbacks'),
  ]);
  return noteRecordMode(app) + notes;
}

/** The same of a step. What earlier steps have lit goes on there. */
export function noteStep(app: App, cueList: CueList | undefined, stepId: string): string {
  const { show } = app.show.getState();
  const place = cueList?.steps.findIndex(({ id }) => id === stepId) ?? -1;
  const step = cueList?.steps[place];
  if (!cueList || !step) return '';
  const { values, origins } = trackCueListValues(cueList, place);
  const driven = drivenInStep(show, cueList, place, () => true);
  // Lamps that are on their way may well arrive at what tracks in.
  const isFading = (cueListStepProgress(cueList, app.clock.now()) ?? 1) < 1;
  const tracksFrom: TracksFrom = (targetId, key) => {
    const origin = origins[targetId]?.[key] ?? place;
    return origin < place && !isFading ? cueList.steps[origin]?.cue : undefined;
  };
  const handle = show.playbacks.find(
    ({ assignedType: type, assignedId: id }) => type === 'cue-list' && id === cueList.id,
  );
  const notes = firstTwo([
    () => noteDarkLamps(app, values),
    () => noteBlind(app),
    () => noteStill(app, step.cue, driven),
    () => {
      const words = noteDimmerEffects(show, step.cue, values, handle);
      return tellOnce(app, `${words} in ${cueList.id}`, () => words) ?? '';
    },
    () => noteLampsLeftLit(app, step.cue.values, values, cueList, place),
    () => noteLampsLeftDark(app, step.cue.values, values, driven),
    () => noteMissingParts(app, step.cue, values, driven, cueList.id, tracksFrom),
    () => noteEffectsGoOn(show, cueList, place),
    () => tellOnce(app, `hues of ${cueList.id}`, () => noteHues(show, cueList, place, values) || undefined) ?? '',
    () => noteFade(app, step, cueList.steps[place - 1]),
  ]);
  return noteRecordMode(app) + notes;
}

/** Nobody reads more than two at a time; what matters most goes first. */
function firstTwo(notes: readonly (() => string)[]): string {
  const said: string[] = [];
  for (const note of notes) if (said.length < 2) said.push(...[note()].filter(Boolean));
  return said.join('');
}

/** Between two cues, an effect also runs over the ones that follow, as far as they leave its lamps alone. */
function noteEffectsGoOn(show: Show, cueList: CueList, place: number): string {
  if (place + 1 >= cueList.steps.length) return '';
  const driven = drivenInStep(show, cueList, place + 1, (origin) => origin === place);
  if (driven.length === 0) return '';
  const givesWay = driven.some(({ attribute }) => isLightOrColour(attribute));
  const until = givesWay ? 'until a cue sets the same levels or colours' : 'in the next cues';
  return `. Its effects go on ${until}, unless it is set to Cue Only`;
}

/** What was made out of sight stays in the hand, and cuts into the show when Blind ends. */
export function noteBlind(app: App): string {
  const isHeld = app.programmer.getState().live.blind && isSomethingToClear(app);
  return isHeld ? '. Clear before leaving Blind, or what you set goes on stage' : '';
}

/** In percent. Closer ones have no colour between them that anybody sees. */
const otherHue = 10;

/** Lamps that make their colours from a hue fade that as any other value, and not straight from colour to colour. */
function noteHues(show: Show, cueList: CueList, place: number, values: CueValues): string {
  const before = place > 0 ? trackCueListValues(cueList, place - 1).values : {};
  const turns = Object.entries(values).some(([id, own]) =>
    targetAttributes(show, id).some((attribute) => {
      const [from, to] = [before[id]?.[attribute.key]?.value, own[attribute.key]?.value];
      if (!isHue(attribute) || from === undefined || to === undefined) return false;
      const lamp = baseFixtureId(id);
      const isSeen = [before, values].every((look) => isLit(look, id) || isLit(look, lamp));
      return isSeen && Math.abs(to - from) > otherHue;
    }),
  );
  return turns
    ? '. Its fade shows the colours between on lamps with Hue: their modes with Red, Green and Blue go straight'
    : '';
}

/** The effects in the hand are recorded as such. Of what others move, a cue that copies the stage holds one moment. */
function noteStill(app: App, { values, effects }: Cue, driven: readonly DrivenAttribute[]): string {
  if (app.modes.getState().recordMode === 'channel') return '';
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const own = new Set(driven.map(({ target, attribute }) => `${target.id} ${attribute.key}`));
  const isStopped = (id: string, key: string) => {
    const { valueGenerator, valueSource } = drivingSource(show, output, id, key) ?? {};
    return valueGenerator === 'Effect' && valueSource !== 'Programmer' && !own.has(`${id} ${key}`);
  };
  if (!Object.entries(values).some(([id, inner]) => Object.keys(inner).some((key) => isStopped(id, key)))) return '';
  return `. Effects of other looks aren't copied${effects.length > 0 ? '' : ': it stands still'}`;
}

const isLit = (values: CueValues, targetId: string) => (storedLevel(values, targetId) ?? 0) > 0;

/** Lamps that only Locate has switched on are not recorded. */
export function noteDarkLamps(app: App, recorded: CueValues): string {
  const located = Object.entries(app.programmer.getState().live.values).filter(
    ([targetId, { dimmer }]) => dimmer && isUntouchedLocate(dimmer) && dimmer.value > 0 && !isLit(recorded, targetId),
  );
  const count = new Set(located.map(([targetId]) => baseFixtureId(targetId))).size;
  return noteLocated(count, count === 1 ? ' stays dark' : ' stay dark');
}

const noteLocated = (count: number, fate = '') =>
  count > 0 ? ` (without untouched Locate values: ${counted(count, 'lamp')}${fate})` : '';

/** A palette lacks the lamps that have only Locate's values of its type. */
export function noteLampsLeftOut(app: App, type: PaletteType, recorded: CueValues): string {
  // The other modes take these values too, and an effects palette is about what runs.
  if (app.modes.getState().recordMode !== 'channel' || type === 'effects') return '';
  const located = programmerCueValues(app.programmer.getState().live, isUntouchedLocate);
  const ofType = paletteValuesToRecord(app.show.getState().show, type, located);
  const taken = new Set(Object.keys(recorded).map(baseFixtureId));
  const left = Object.keys(ofType).map(baseFixtureId);
  return noteLocated(new Set(left.filter((id) => !taken.has(id))).size);
}

/** A look that is built on a dark stage leaves the lamps of earlier cues out, and there they shine on. */
function noteLampsLeftLit(app: App, recorded: CueValues, tracked: CueValues, cueList: CueList, place: number): string {
  const output = latestOutput(app);
  const chased = drivenInStep(app.show.getState().show, cueList, place, (origin) => origin < place);
  const lit = [...Object.keys(tracked).filter((id) => isLit(tracked, id)), ...litTargets(chased)];
  const left = lit.filter((id) => storedLevel(recorded, id) === undefined && output.value(id, 'dimmer') === 0);
  const earlier = cueList.steps.slice(0, place);
  const litBy = (id: string) => earlier.findLast(({ cue }) => storedLevel(cue.values, id) !== undefined)?.id;
  // Whoever wants them lit, or knows by now, reads it of no cue after that.
  const subjects = left.map((id) => `${id} left lit by ${litBy(id) ?? cueList.id}`);
  const words = tellOnce(app, subjects, () => {
    const count = new Set(left.map(baseFixtureId)).size;
    const [stays, them] = count === 1 ? ['stays', 'it'] : ['stay', 'them'];
    return `. ${counted(count, 'lamp')} ${stays} lit from earlier cues: record ${them} at 0 to darken ${them}`;
  });
  return words ?? '';
}

/** A colour alone, recorded behind a blackout: what is bright now, by another cue, is dark there. */
function noteLampsLeftDark(
  app: App,
  recorded: CueValues,
  tracked: CueValues,
  driven: readonly DrivenAttribute[],
): string {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  const output = latestOutput(app);
  const isLeft = (id: string) =>
    !isLit(tracked, id) && !recorded[id]?.dimmer && !live.values[id]?.dimmer && (output.value(id, 'dimmer') ?? 0) > 0;
  const left = Object.keys(recorded).filter((id) => targetAttribute(show, id, 'dimmer') && isLeft(id));
  const chased = new Set(litTargets(driven).map(baseFixtureId));
  const count = new Set(left.map(baseFixtureId).filter((id) => !chased.has(id))).size;
  if (count === 0) return '';
  const [is, their] = count === 1 ? ['is', 'its'] : ['are', 'their'];
  return `. ${counted(count, 'lamp')} ${is} dark in it: record ${their} dimmer too`;
}

/**
 * What another look, Locate or an earlier hand gives to its lamps is not recorded, and earlier cues may have something else
 * for them. Says so once of each list, and once of looks on playbacks.
 */
function noteMissingParts(
  app: App,
  cue: Cue,
  tracked: CueValues,
  driven: readonly DrivenAttribute[],
  subject: string,
  tracksFrom?: TracksFrom,
): string {
  const isForeign = ({ fixtureId, attribute: key, valueGenerator }: ChannelSource) =>
    // Pixels are recorded as a look of their own, and a master colours the cue as well.
    valueGenerator !== 'Pixel Mapper' &&
    valueGenerator !== 'Colour Master' &&
    !driven.some(({ target, attribute }) => target.fixture.id === baseFixtureId(fixtureId) && attribute.key === key);
  for (const { parts, fixtures, cues } of findMissingParts(app, cue, tracked, isForeign, tracksFrom)) {
    const subjects = parts.map((part) => `${part} ${cues.size > 0 ? 'replaced' : 'missing'} in ${subject}`);
    const lamps = counted(fixtures.length, 'lamp');
    const [earlier] = cues;
    const from = cues.size > 1 ? 'earlier cues' : `cue ${earlier?.number}`;
    const fate = earlier
      ? `will have the ${listed(parts, 'and')} of ${from}`
      : `${fixtures.length === 1 ? 'has' : 'have'} no ${listed(parts)} in it`;
    const words = `. ${lamps} ${fate}: record in Fixture mode`;
    if (tellOnce(app, subjects, () => words)) return words;
  }
  return '';
}

/** Whoever sets the Fade Time of the top bar may well mean the cue, and between cues that fade a cut is seldom wanted. */
function noteFade(app: App, step: CueListStep, before: CueListStep | undefined): string {
  if (step.followMode === 'timecode' || fadeInOf(step)) return '';
  if (app.timing.getState().fadeTime > 0) return '. It has no fade yet: Fade Time is for palettes';
  return before && fadeInOf(before) ? '. It has no fade yet; the cue before it has one' : '';
}

/** Where colours add up, red over a blue cue is magenta. */
function mixesColour(show: Show, own: Cue, handle: Playback | undefined): boolean {
  if (handle?.colourMode === 'replace') return false;
  const colours = Object.entries(withEffectColours(show, own)).flatMap(([targetId, inner]) =>
    Object.entries(inner).flatMap(([key, { value }]) => (isColourMixKey(key) ? { targetId, key, value } : [])),
  );
  const isOther = (cue: Cue) =>
    cue.id !== own.id &&
    colours.some(({ targetId, key, value }) => (cue.values[targetId]?.[key]?.value ?? value) !== value);
  return [...allStoredCues(show)].some(isOther);
}

/**
 * Where the highest level wins, an effect can't take a lamp below the level that was recorded with it, or that another cue
 * holds. What its lamps shine in may come from that cue as well, and is gone with it.
 */
function noteDimmerEffects(
  show: Show,
  { effects = [] }: Cue,
  recorded: CueValues,
  handle: Playback | undefined,
  isMixed = false,
  shows = () => ' shows',
): string {
  const dimming = effects.filter(isDimming);
  if (dimming.length === 0) return '';
  const targets = dimming.flatMap((effect) => resolveEffectTargets(show, effect));
  const isColoured = effects.some((effect) => outputKeys(effect).some(isColourMixKey));
  const isBlack = !isColoured && targets.length > 0 && targets.every((id) => isLeftBlack(show, recorded, id));
  const colour = isBlack ? ' has no colour of its own' : '';
  const isCovered = targets.some((id) => isLit(recorded, id));
  const level = isCovered ? 'the recorded level' : 'the level of other cues';
  const mixed = isMixed ? ', and its colour mixes' : '';
  // A list that no playback holds can't replace anything.
  const remedy = handle ? `Replace (LTP)${shows()} all of it` : 'record the dimmer at 0 to see all of it';
  const covered =
    handle?.colourMode === 'replace' || !(handle || isCovered) ? '' : ` shows only above ${level}${mixed}; ${remedy}`;
  const said = [colour, covered].filter(Boolean).join(' and');
  return said && `. Its dimmer effect${said}`;
}

function isLeftBlack(show: Show, recorded: CueValues, targetId: string): boolean {
  const fixture = byId(show.fixtures).get(targetId);
  // Cells have colours of their own.
  if (!fixture || Object.keys(recorded).some((id) => id.startsWith(`${targetId}.`))) return false;
  const read = ({ key, homeValue }: Attribute) => recorded[targetId]?.[key]?.value ?? homeValue;
  return whatIsMissing(fixturePersonality(show, fixture), read) === 'colour';
}
