import { isRecord } from '../core/maps';
import { isFiniteNumber, isWholeNumber, toNumber } from '../core/numbers';
import { asList, asObject, asText, type Fields, isMissing } from '../core/read';
import { finish, type Steps } from '../core/steps';
import { messageOf } from '../core/text';
import { timecodeFrameRates } from '../core/timecode';
import { fadeCurves, timecodeSources } from '../cues/choices';
import { areNormalValues } from '../cues/normalise';
import { isCompleteCellLayout } from '../gdtf/cell-layout';
import { actionCatalogById } from '../macros/catalogue';
import { normaliseMacro } from '../macros/normalise';
import { validateMacro } from '../macros/validation';
import type { CellLayoutCell } from '../records/fixture-types';
import { newestShowVersion, unpackInSteps } from './storage';

/** Errors make a document unusable; warnings only tell. */
interface ShowValidation {
  valid: boolean;
  errors: string[];
  warnings: string[];
}

const requiredCollections = [
  'fixtures',
  'personalities',
  'groups',
  'palettes',
  'cues',
  'chases',
  'cueLists',
  'playbackPages',
  'playbacks',
] as const;
const timingFields = ['fadeTime', 'fadeOutTime', 'delayTime', 'delayOutTime'] as const;
const timingCurves = new Set<unknown>(fadeCurves);
const stepTimes = [
  ['fade', 'fadeTime'],
  ['delay', 'delayTime'],
  ['follow', 'followTime'],
  ['wait', 'waitTime'],
] as const;
const trussChords = new Set<unknown>(['front', 'middle', 'rear']);
const knownSources = new Set<unknown>(timecodeSources);
const frameRates = new Set<unknown>(timecodeFrameRates);

/** Checks a packed or expanded show. It reports and never repairs: that is what normalising is for. */
export function validateShow(document: unknown): ShowValidation {
  return finish(validateInSteps(document));
}

export function* validateInSteps(document: unknown): Steps<ShowValidation> {
  if (!isRecord(document)) return invalid('The file root must be a JSON object.');
  let show: Fields = document;
  if (document.storageEncoding) {
    try {
      const expanded: unknown = yield* unpackInSteps(document);
      if (!isRecord(expanded)) return invalid('Invalid expanded show.');
      show = expanded;
    } catch (error) {
      return invalid(messageOf(error));
    }
  }

  const errors: string[] = [];
  const warnings: string[] = [];
  checkDocument(show, errors);
  if (errors.length > 0) return { valid: false, errors, warnings };

  const fixtures = asList(show.fixtures).map(asObject);
  // Fixtures that are exchanged for a while keep their values for their return.
  const fixtureIds = new Set([...fixtures, ...fixturesAway(show)].map((fixture) => fixture.id));
  checkNewerCollections(show, errors);
  checkDuplicates(fixtures, errors);
  checkCellLayouts(show, warnings);
  checkLocations(show, warnings);
  checkFixtures(show, fixtures, errors, warnings);
  checkPowerSources(show, errors);
  for (const [index, cue] of asList(show.cues).entries()) {
    validateCueValues(cue, `Cue ${numberOf(cue, index)}`, fixtureIds, errors, warnings);
    yield;
  }
  for (const [index, cueList] of asList(show.cueLists).entries()) {
    yield* checkCueList(asObject(cueList), `Cue list ${numberOf(cueList, index)}`, fixtureIds, errors, warnings);
  }
  checkShowCues(show, errors, warnings);
  checkMacros(show, errors, warnings);
  return { valid: errors.length === 0, errors, warnings };
}

function fixturesAway({ fixtureExchanges }: Fields): Fields[] {
  return asList(fixtureExchanges)
    .map(asObject)
    .flatMap(({ originalFixture, originalFixtures }) => [originalFixture, ...asList(originalFixtures)].map(asObject));
}

function invalid(error: string): ShowValidation {
  return { valid: false, errors: [error], warnings: [] };
}

function checkDocument(show: Fields, errors: string[]): void {
  const version = toNumber(show.version);
  if (!Number.isInteger(version) || version < 1) errors.push('The show-file version is missing or invalid.');
  else if (version > newestShowVersion) {
    errors.push(`Show-file version ${asText(show.version)} is newer than this version of Kestrane supports.`);
  }
  if (isBlank(show.id)) errors.push('The show ID is missing.');
  if (isBlank(show.name)) errors.push('The show name is missing.');
  for (const field of requiredCollections) {
    if (!Array.isArray(show[field])) errors.push(`The ${field} collection is missing or invalid.`);
  }
}

function checkNewerCollections(show: Fields, errors: string[]): void {
  if (toNumber(show.version) < 5) return;
  if (!Array.isArray(show.sceneObjects)) errors.push('The physical scene-object collection is missing or invalid.');
  if (!Array.isArray(show.powerSources)) errors.push('The power-source collection is missing or invalid.');
  if (!Array.isArray(asObject(show.rigDrawings).sheets)) {
    errors.push('The rig-drawing project is missing or invalid.');
  }
}

function checkDuplicates(fixtures: Fields[], errors: string[]): void {
  const ids = findDuplicates(fixtures.map((fixture) => fixture.id));
  if (ids.length > 0) errors.push(`Duplicate fixture IDs: ${listed(ids)}.`);
  const numbers = findDuplicates(fixtures.map((fixture) => fixture.fixtureNumber));
  if (numbers.length > 0) errors.push(`Duplicate fixture numbers: ${listed(numbers)}.`);
}

function checkCellLayouts(show: Fields, warnings: string[]): void {
  for (const personality of asList(show.personalities).map(asObject)) {
    for (const segment of asList(personality.segments).map(asObject)) {
      const layout = segment.cellLayout;
      if (isMissing(layout) || (isRecord(layout) && isCompleteCellLayout(layout as Partial<CellLayoutCell>))) {
        continue;
      }
      warnings.push(
        `Personality ${asText(personality.model)}, cell ${asText(segment.name)}, has an invalid stored layout; it will be regenerated.`,
      );
    }
  }
}

function checkLocations(show: Fields, warnings: string[]): void {
  const sceneObjectIds = idsOf(show.sceneObjects);
  for (const location of asList(show.patchLocations).map(asObject)) {
    if (!location.sceneObjectId || sceneObjectIds.has(location.sceneObjectId)) continue;
    warnings.push(
      `Location ${asText(location.name)} references missing scene object ${asText(location.sceneObjectId)}.`,
    );
  }
}

function checkFixtures(show: Fields, fixtures: Fields[], errors: string[], warnings: string[]): void {
  const footprints = new Map(
    asList(show.personalities)
      .map(asObject)
      .map((personality) => [
        personality.id,
        asObject(asObject(personality.metadata).gdtfBreakFootprints)[1] ?? personality.footprint,
      ]),
  );
  const references = idsOf(show.personalityReferences);
  const locations = idsOf(show.patchLocations);
  for (const fixture of fixtures) {
    const { personalityId, locationId, trussChord, powerLoadAmps, universe, address } = fixture;
    const label = `Fixture ${asText(fixture.fixtureNumber)}`;
    if (!footprints.has(personalityId) && !references.has(personalityId)) {
      errors.push(`${label} references missing personality ${asText(personalityId)}.`);
    }
    if (locationId && !locations.has(locationId)) {
      warnings.push(`${label} references missing location ${asText(locationId)}.`);
    }
    if (!isMissing(trussChord) && !trussChords.has(trussChord)) errors.push(`${label} has an invalid truss chord.`);
    if (!isMissing(powerLoadAmps) && !isAtLeastZero(powerLoadAmps)) errors.push(`${label} has an invalid power load.`);
    if (!isWholeNumber(universe)) errors.push(`${label} has an invalid universe.`);
    if (!isWholeNumber(address, 512)) errors.push(`${label} has an invalid DMX address.`);
    const footprint = footprints.get(personalityId);
    if (isFiniteNumber(address) && isFiniteNumber(footprint) && address + footprint - 1 > 512) {
      errors.push(`${label} exceeds the end of its DMX universe.`);
    }
  }
}

function checkPowerSources(show: Fields, errors: string[]): void {
  for (const source of asList(show.powerSources).map(asObject)) {
    const label = `Power source ${asText(source.name || source.id)}`;
    const phase = source.phase ?? source.phases;
    if (!isMissing(phase) && ![1, 2, 3].includes(toNumber(phase))) errors.push(`${label} has an invalid phase.`);
    if (!isMissing(source.ratingAmps) && !(isFiniteNumber(source.ratingAmps) && source.ratingAmps > 0)) {
      errors.push(`${label} has an invalid current rating.`);
    }
    if (!isMissing(source.cableLengthMetres) && !isAtLeastZero(source.cableLengthMetres)) {
      errors.push(`${label} has an invalid cable length.`);
    }
  }
}

function* checkCueList(
  cueList: Fields,
  label: string,
  fixtureIds: ReadonlySet<unknown>,
  errors: string[],
  warnings: string[],
): Steps<void> {
  if (!Array.isArray(cueList.steps)) {
    errors.push(`${label} has invalid steps.`);
    return;
  }
  const steps = cueList.steps.map(asObject);
  const stepIds = new Set(steps.map((step) => step.id));
  if (stepIds.size !== steps.length) errors.push(`${label} contains duplicate step IDs.`);
  for (const [index, step] of steps.entries()) {
    const stepLabel = `${label}, step ${index + 1}`;
    validateCueValues(step.cue, stepLabel, fixtureIds, errors, warnings);
    if (step.linkStepId && !stepIds.has(step.linkStepId)) errors.push(`${stepLabel}, links to a missing step.`);
    for (const [name, field] of stepTimes) {
      if (!isMissing(step[field]) && !isAtLeastZero(step[field]))
        errors.push(`${stepLabel}, has invalid ${name} time.`);
    }
    yield;
  }
}

function checkShowCues(show: Fields, errors: string[], warnings: string[]): void {
  if (isMissing(show.showCues)) return;
  if (!Array.isArray(show.showCues)) {
    errors.push('The Show Cues collection is invalid.');
    return;
  }
  const cueListIds = idsOf(show.cueLists);
  const seen = new Set<unknown>();
  for (const showCue of show.showCues) {
    if (!isRecord(showCue) || !Array.isArray(showCue.songs)) {
      errors.push('A Show Cue has invalid songs.');
      continue;
    }
    const label = `Show Cue ${asText(showCue.name)}`;
    if (!showCue.id || seen.has(showCue.id)) errors.push('A Show Cue has a missing or duplicate ID.');
    seen.add(showCue.id);
    if (!knownSources.has(showCue.timecodeSource)) errors.push(`${label} has an invalid timecode source.`);
    if (!frameRates.has(showCue.frameRate)) errors.push(`${label} has an invalid frame rate.`);
    checkSongs(showCue.songs, label, cueListIds, errors, warnings);
  }
}

function checkSongs(
  songs: unknown[],
  label: string,
  cueListIds: ReadonlySet<unknown>,
  errors: string[],
  warnings: string[],
): void {
  const seen = new Set<unknown>();
  for (const song of songs) {
    if (!isRecord(song)) {
      errors.push(`${label} has an invalid song.`);
      continue;
    }
    const songLabel = `Song ${asText(song.name)}`;
    if (!song.id || seen.has(song.id)) errors.push(`${label} has a missing or duplicate song ID.`);
    seen.add(song.id);
    if (!isAtLeastZero(song.masterStartTime)) errors.push(`${songLabel} has an invalid master start.`);
    if (!isMissing(song.duration) && !(isFiniteNumber(song.duration) && song.duration > 0)) {
      errors.push(`${songLabel} has an invalid duration.`);
    }
    if (!cueListIds.has(song.cueListId)) {
      warnings.push(`${songLabel} references a missing Cue List and will be skipped.`);
    }
  }
}

/** A faulty macro never stops a show from opening; it only cannot run. */
function checkMacros(show: Fields, errors: string[], warnings: string[]): void {
  const ids = new Set<string>();
  const numbers = new Set<number>();
  const actionIds = new Set(actionCatalogById.keys());
  for (const [index, stored] of asList(show.macros).entries()) {
    const macro = normaliseMacro(stored, index);
    if (ids.has(macro.id)) errors.push(`Duplicate macro ID ${macro.id}.`);
    if (numbers.has(macro.number)) errors.push(`Duplicate macro number ${macro.number}.`);
    ids.add(macro.id);
    numbers.add(macro.number);
    const result = validateMacro(macro, actionIds);
    for (const error of result.errors) {
      warnings.push(`Macro ${macro.number} cannot run until corrected: ${error}`);
    }
    for (const warning of result.warnings) warnings.push(`Macro ${macro.number}: ${warning}`);
  }
}

function validateCueValues(
  cue: unknown,
  label: string,
  fixtureIds: ReadonlySet<unknown>,
  errors: string[],
  warnings: string[],
): void {
  if (!isRecord(cue) || !isRecord(cue.values)) {
    errors.push(`${label} does not contain a valid values object.`);
    return;
  }
  const areNormal = areNormalValues(cue.values);
  for (const target of Object.keys(cue.values)) {
    const attributes = cue.values[target];
    if (!fixtureIds.has(target) && !fixtureIds.has(target.split('.', 1)[0])) {
      warnings.push(`${label} references missing fixture ${target}.`);
    }
    if (areNormal) continue;
    if (!isRecord(attributes)) {
      errors.push(`${label}, fixture ${target}, has invalid attribute data.`);
      continue;
    }
    for (const key of Object.keys(attributes)) {
      const entry = attributes[key];
      if (!isRecord(entry) || !isFiniteNumber(entry.value)) {
        errors.push(`${label}, ${target}.${key}, has a non-numeric value.`);
      } else if (entry.timing) validateTiming(entry.timing, `${label}, ${target}.${key}`, errors);
    }
  }
  const fixtureTimings = asObject(cue.fixtureTimings);
  for (const target of Object.keys(fixtureTimings)) {
    validateTiming(fixtureTimings[target], `${label}, fixture timing ${target}`, errors);
  }
}

function validateTiming(timing: unknown, label: string, errors: string[]): void {
  if (!timing) return;
  const fields = asObject(timing);
  for (const field of timingFields) {
    if (!isMissing(fields[field]) && !isAtLeastZero(fields[field])) errors.push(`${label} has an invalid ${field}.`);
  }
  if (fields.curve && !timingCurves.has(fields.curve)) errors.push(`${label} has an unsupported curve.`);
}

function findDuplicates(values: unknown[]): unknown[] {
  const seen = new Set<unknown>();
  return values.filter((value) => {
    if (seen.has(value)) return true;
    seen.add(value);
    return false;
  });
}

function listed(values: unknown[]): string {
  return [...new Set(values)].map(asText).join(', ');
}

function idsOf(list: unknown): Set<unknown> {
  return new Set(asList(list).map((item) => asObject(item).id));
}

function numberOf(item: unknown, index: number): string {
  return asText(asObject(item).number ?? index + 1);
}

function isBlank(value: unknown): boolean {
  return typeof value !== 'string' || value.trim() === '';
}

function isAtLeastZero(value: unknown): boolean {
  return isFiniteNumber(value) && value >= 0;
}
