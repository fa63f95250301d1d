import { isRecord } from '../core/maps';
import { findEffectDefinition } from '../effects/library';
import { macroVariablePath } from './references';
import { isMacroValueExpression } from './values';

type Input = Record<string, unknown>;

const effectRunActions = new Set(['effect.play', 'effect.pause', 'effect.restart', 'effect.remove']);
const trussChords = new Set<unknown>(['front', 'middle', 'rear', 'alternate']);

/**
 * What an action's input lacks, before anything is looked up in the show. A stored macro may hold references in
 * place of lists: what they stand for is known only when it runs.
 */
export function validateActionInput(
  actionId: string,
  input: Input,
  { allowReferences = false }: { allowReferences?: boolean } = {},
): string[] {
  const has = (...fields: string[]) => fields.some((field) => isPresent(input[field]));
  const lists = (...fields: string[]) => fields.some((field) => isListed(input[field], allowReferences));
  const messages: string[] = [];
  const require = (satisfied: boolean, message: string) => {
    if (!satisfied) messages.push(`${actionId} ${message}`);
  };

  if (actionId === 'fixture.select') {
    require(lists('fixtureIds', 'fixtureNumbers'), 'requires fixtureIds or fixtureNumbers.');
  } else if (actionId === 'fixture.patch') {
    require(has(
      'personalityId',
      'model',
      'fixtureModel',
      'personality',
    ), 'requires personalityId or a fixture model name.');
    require(isWithin(input.count, 1), 'count must be at least 1.');
    require(isWithin(input.universe, 1), 'universe must be at least 1.');
    require(isWithin(input.address, 1, 512), 'address must be between 1 and 512.');
    require(!has('trussChord') ||
      trussChords.has(input.trussChord), 'trussChord must be front, middle, rear or alternate.');
  } else if (actionId === 'group.select') {
    require(has('groupId', 'id', 'number'), 'requires groupId or number.');
  } else if (actionId === 'group.create') {
    require(has('name'), 'requires a name.');
    require(lists('fixtureIds', 'fixtureNumbers'), 'requires fixtureIds or fixtureNumbers.');
  } else if (actionId === 'programmer.values.set' && !lists('updates')) {
    require(has('attribute'), 'requires an attribute or updates array.');
    require(has('value'), 'requires a value.');
  } else if (actionId === 'palette.recall') {
    require(has('paletteId', 'id', 'number'), 'requires paletteId or number.');
  } else if (actionId === 'cueList.create') {
    const cueList = input.cueList;
    if (!isRecord(cueList)) require(false, 'requires a cueList object.');
    else require(Array.isArray(cueList.steps) && cueList.steps.length > 0, 'requires at least one cue-list step.');
  } else if (actionId.startsWith('cueList.')) {
    require(has('cueListId', 'id', 'cueListNumber', 'number'), 'requires a cue-list ID or number.');
  } else if (actionId.startsWith('playback.')) {
    require(has('playbackId', 'handle'), 'requires playbackId or handle.');
  }

  const setsValue = actionId === 'playback.level.set' || actionId === 'playback.flash.set';
  if (setsValue || actionId.startsWith('output.') || actionId.startsWith('pixelMapper.')) {
    require(has('value'), 'requires a value.');
  } else if (actionId === 'effect.start') {
    const definition = input.definitionId;
    if (!has('definitionId')) require(false, 'requires definitionId.');
    else {
      const isKnown = typeof definition === 'string' && findEffectDefinition(definition) !== undefined;
      require(isKnown, `references unknown effect definition ${shown(definition)}.`);
    }
  } else if (effectRunActions.has(actionId)) {
    require(has('effectId', 'id'), 'requires effectId.');
  } else if (actionId === 'workspace.open') {
    require(has('workspace'), 'requires workspace.');
  } else if (actionId === 'show.name.set') {
    require(has('name'), 'requires name.');
  } else if (actionId === 'show.property.set') {
    require(has('path') && has('value'), 'requires path and value.');
  } else if (actionId === 'macro.run') {
    require(has('macroId', 'number'), 'requires macroId or number.');
  }
  return messages;
}

function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

function isListed(value: unknown, allowReferences: boolean): boolean {
  if (Array.isArray(value)) return value.length > 0;
  if (!allowReferences) return false;
  if (macroVariablePath(value) !== undefined) return true;
  if (!isMacroValueExpression(value)) return false;
  if (value.mode === 'absolute') return Array.isArray(value.value) && value.value.length > 0;
  return value.mode === 'calculated';
}

/** What is absent or no number is left to the action itself. */
function isWithin(value: unknown, min: number, max = Number.POSITIVE_INFINITY): boolean {
  const number = isPresent(value) && typeof value !== 'object' ? Number(value) : Number.NaN;
  return !Number.isFinite(number) || (number >= min && number <= max);
}

function shown(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}
