/*
 * Turns a line of plain words about light into programmer values, and tells what came of it. The
 * line is read, refused as a whole if it is unclear, and worked out as fixed values or as steps
 * from the present ones. Then the lamps are selected, and the values are written after that. The
 * answer tells only whether the words were about light: a refused line gives true as well, so that
 * the caller does not try another reading. Notes on what was left out end up in the same status
 * message.
 */
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { allCellTargetIds } from '../../../domain/patch/attribute-targets';
import { attributeLevels, attributeTargets, carryAttributeValues } from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, fixturePersonality } from '../../../domain/show/show-index';
import { sentTo, whatIsMissing } from '../../../domain/visualiser/display-colour';
import { splitDifference, writeOutLevel } from '../../../domain/words/command-line';
import { parseLightingPhrase, valuesFor } from '../../../domain/words/lighting-phrase';
import { isOtherColour } from '../../../domain/words/phrase-values';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { recordMacroAction } from '../actions/recording';
import { sayMore } from '../playback/say-more';
import { describeHeldLevels } from '../programmer/held-levels';
import { framesOf } from '../programmer/live-light';
import { presentOf } from '../programmer/present';
import { selectFixtures } from '../programmer/selection';
import { setProgrammerValues } from '../programmer/values';

type Phrase = ReturnType<typeof parseLightingPhrase>;

/** "At +10" is read as "at 10", and `way` tells that it is a difference. */
function readPhrase(show: Show, text: string) {
  const difference = splitDifference(text);
  const phrase = difference && parseLightingPhrase(writeOutLevel(difference.line), show);
  // Only one single label that ends in a number with a percent sign can be a difference. Anything
  // else is read again from the whole text, with its signs still in it.
  const isLevel = phrase?.valueLabels.length === 1 && /\d%$/.test(phrase.valueLabels[0] ?? '');
  return isLevel
    ? { ...phrase, way: difference?.way }
    : { ...parseLightingPhrase(writeOutLevel(text), show), way: undefined };
}

/** False for words that say nothing about light. */
export function applyLightingPhrase(app: App, text: string): boolean {
  const { show } = app.show.getState();
  const phrase = readPhrase(show, text);
  const { fixtureIds, values, valueLabels, targetLabel, warnings, notUnderstood, way } = phrase;
  if (valueLabels.length === 0) return false;
  // `$&` puts the number back behind its sign: "dimmer 10%" with a `way` above 0 becomes "dimmer
  // +10%".
  const wanted = way ? valueLabels.join().replace(/\d+%$/, `${way > 0 ? '+' : '-'}$&`) : valueLabels.join(', ');
  if (fixtureIds.length === 0) {
    app.status.say(`AI understood ${wanted}, but no fixtures matched`);
    return true;
  }
  // This has to come before anything is selected or set, as a refused line must leave the desk as
  // it was.
  const refusal = findRefusal(show, text, phrase);
  if (refusal) {
    app.status.say(refusal);
    return true;
  }
  // Lamps come out in the order of the show, whatever order the words or a group gave them, and
  // one that is named twice counts once.
  const meant = new Set(fixtureIds);
  const targets = show.fixtures.filter(({ id }) => meant.has(id));
  const changes = way ? moveLevels(app, targets, values, way) : setLevels(show, targets, phrase);
  if (changes.length === 0) {
    app.status.say(`AI matched ${targets.length} fixture(s), but none support ${wanted}`);
    return true;
  }
  const ids = (phrase.isSelection ? selectedFixturesInOrder(show) : targets).map(({ id }) => id);
  // Selecting them anew would lose their order and their cells.
  if (phrase.isSelection) recordMacroAction(app, 'fixture.select', { fixtureIds: ids, mode: 'replace' });
  else selectFixtures(app, ids);
  setProgrammerValues(app, changes, { label: 'Programmer change' });
  // Compared with undefined because 0 is a level too: "dimmer 0%" is just the line after which
  // another source may still hold a lamp up.
  const held = values.dimmer === undefined ? undefined : describeHeldLevels(app, targets);
  const left = notUnderstood.length > 0 ? [`not understood: ${notUnderstood.join(', ')}`] : [];
  const notes = [...warnings, ...left, ...(held ? [held] : [])];
  const warning = notes.length > 0 ? ` (${notes.join('; ')})` : '';
  // Plain dimmers have no part in "all lights blue".
  const changed = new Set(changes.map(({ fixtureId }) => baseFixtureId(fixtureId)));
  const reached = targets.filter(({ id }) => changed.has(id));
  app.status.say(`AI set ${wanted} on ${reached.length} fixture(s): ${targetLabel}${warning}`);
  // A level above 0 may still lack a colour, and a colour without a level may lack the level.
  // Whoever asks for dimmer 0 wants it dark and gets neither note.
  if (values.dimmer) sayMore(app, () => describeDark(app, reached, 'colour'));
  else if (phrase.colour && values.dimmer === undefined) sayMore(app, () => describeDark(app, reached, 'dimmer'));
  return true;
}

/** Many lamps rest with all their colours out, and no level makes them shine; nor does a colour while their dimmer is at 0. */
function describeDark(app: App, fixtures: readonly Fixture[], missing: 'colour' | 'dimmer'): string | undefined {
  const { show } = app.show.getState();
  // Then it is no fault of their dimmers.
  if (missing === 'dimmer' && (show.blackout || show.grandMaster === 0)) return undefined;
  const frames = framesOf({ engine: latestOutput(app) });
  const lacksIt = (fixture: Fixture) =>
    whatIsMissing(fixturePersonality(show, fixture), sentTo(frames, fixture)) === missing;
  const count = fixtures.filter(lacksIt).length;
  const what = missing === 'colour' ? 'a colour' : 'a level';
  return count > 0 ? `${count === 1 ? '1 lamp stays' : `${count} lamps stay`} dark without ${what}` : undefined;
}

/** Why the line must not change anything: half of it may be the opposite of what was meant. */
function findRefusal(show: Show, text: string, { notUnderstood, isSelection, fixtureIds }: Phrase): string | undefined {
  // Another colour is let through: "blue and red" sets red and mentions blue in the notes.
  if (notUnderstood.length > 0 && !isOtherColour(notUnderstood, text)) {
    return `Nothing set. Not understood: ${notUnderstood.join(', ')}`;
  }
  // "all at 50" names no lamps and would fall on the selection alone. With one of four lamps
  // selected it is refused; "all selected at 50" passes, and so does "all at 50" once the
  // selection holds the whole show.
  const isAll = isSelection && /^all (?!selected|current)/i.test(text) && fixtureIds.length < show.fixtures.length;
  return isAll ? 'Nothing set. Say "all lights" or "selected"' : undefined;
}

/** Colours go to the cells as well: those that a cue has given them would hide the new one. */
function setLevels(show: Show, targets: readonly Fixture[], phrase: Phrase): ValueChange[] {
  // Values are worked out once for each personality and shared by its lamps. The suffix is joined
  // to the id of each lamp below, so a colour on a bar with two cells is written to "bar.a" and
  // "bar.b".
  const wantedOf = new Map(
    [...new Set(targets.map(({ personalityId }) => personalityId))].map((id) => {
      const type = findPersonality(id, show.personalities);
      const wanted = valuesFor(type, phrase).flatMap(([attribute, value]) => {
        const suffixes = isColourMixKey(attribute) ? allCellTargetIds({ id: '' }, type, attribute) : [''];
        return suffixes.map((suffix) => ({ suffix, attribute, value }));
      });
      return [id, wanted];
    }),
  );
  return targets.flatMap(({ id, personalityId }) =>
    (wantedOf.get(personalityId) ?? []).map(({ suffix, attribute, value }) => ({
      fixtureId: id + suffix,
      attribute,
      value,
      source: 'ai' as const,
    })),
  );
}

/** Each lamp goes on from its own level. */
function moveLevels(app: App, fixtures: readonly Fixture[], values: Phrase['values'], way: number): ValueChange[] {
  const present = presentOf(app);
  // The copies drop the chosen cells, so that the step is worked out for whole lamps.
  const whole = fixtures.map((fixture) => ({ ...fixture, selectedSegmentIds: [] }));
  return Object.entries(values).flatMap(([key, by]) => {
    const targets = attributeTargets(present.show, whole, key);
    const starts = attributeLevels(present, targets);
    // The first lamp gives the new value, and the others move by the same step. Levels of 20, 95
    // and 0 with +10 become 30, 100 and 10: the second stops at the top.
    const moved = carryAttributeValues(targets, starts, (starts[0] ?? 0) + way * by);
    return moved.map((change) => ({ ...change, source: 'ai' as const }));
  });
}
