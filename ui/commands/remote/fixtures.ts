/*
 * Carries out what a phone asks about fixtures, fixture macros and groups. Fields arrive as the
 * phone sent them, so ids, types and ranges are checked here before the show is touched.
 * Selecting, stepping, locating and running macros are handed on to the desk's own commands, while
 * patching a break and setting options are worked out here. Both of these read the show once,
 * compute the new values from that reading and write them in a single update at the end, so a
 * refusal on the way leaves the show as it was.
 */
import { copyRecord, createRecord, ownValue } from '../../../domain/core/maps';
import { isWholeNumber, toNumber } from '../../../domain/core/numbers';
import { asText, type Fields, hasText, oneOf } from '../../../domain/core/read';
import { findAddressConflicts } from '../../../domain/fixtures/conflicts';
import { allPersonalityAttributes } from '../../../domain/fixtures/fixture-units';
import { universeSize } from '../../../domain/patch/addresses';
import { freezeValueFor, optionCurves, valuesToFreeze } from '../../../domain/patch/fixture-options';
import { resolveAttributeDefinition } from '../../../domain/programmer/attribute-banks';
import { isGroupFullySelected, selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Fixture, FixtureAttributeOption } from '../../../domain/records/patch';
import { type MavrinCommandType, WHOLE_FIXTURE } from '../../../domain/remote/commands';
import { byId, fixturePersonality } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { cancelFixtureMacro, runFixtureMacro } from '../macros/fixture-macros';
import { updateFixtures } from '../patch/fixtures';
import { liveValue } from '../patch/options';
import { selectCells, selectGroup, toggleCell, toggleFixtureSelection } from '../programmer/selection';
import { type CommandHandlers, withText } from './handler';
import { clearRemoteSelection, locateFromPhone, stepMavrinFixture } from './stepping';
import { nameFixtures, openWhite } from './targets';

/**
 * The mapped type demands a handler for each command with these prefixes: a new one in
 * MavrinCommandType doesn't compile until it has an entry here.
 */
export const fixtureCommands: CommandHandlers<
  Extract<MavrinCommandType, `fixture.${string}` | `fixtureMacro.${string}` | 'group.select'>
> = {
  'fixtureMacro.run': withText('fixtureId', (app, fixtureId, { macroId }) => {
    if (typeof macroId === 'string') runFixtureMacro(app, fixtureId, macroId);
  }),
  'fixtureMacro.stop': withText('fixtureId', cancelFixtureMacro),

  'fixture.select': (app, { fixtureIds }) => {
    if (!Array.isArray(fixtureIds)) return;
    const known = byId(app.show.getState().show.fixtures);
    // Ids that the show doesn't hold are skipped. An id sent twice is toggled twice. The message
    // below reads the show anew, so it names the selection as it is after the loop.
    for (const id of fixtureIds.map(asText)) if (known.has(id)) toggleFixtureSelection(app, id);
    // The hands at the desk hold the same selection.
    app.status.say(`Mavrin selected ${nameFixtures(selectedFixturesInOrder(app.show.getState().show))}`);
  },
  'fixture.clearSelection': clearRemoteSelection,
  'fixture.next': (app, _, phone) => stepMavrinFixture(app, 1, phone),
  'fixture.previous': (app, _, phone) => stepMavrinFixture(app, -1, phone),
  'fixture.locate': (app, { fixtureIds }) => locateFromPhone(app, fixtureIds),
  'fixture.segment': withText('fixtureId', (app, fixtureId, { segmentId }) => {
    // The marker for the whole fixture reaches toggleCell as null, any other text as the id of a
    // cell.
    if (typeof segmentId === 'string') toggleCell(app, fixtureId, segmentId === WHOLE_FIXTURE ? null : segmentId);
  }),
  'fixture.segments': withText('fixtureId', (app, fixtureId, { segmentIds, selected }) => {
    // A message without a true or false is dropped, as a missing value would otherwise pass for
    // deselecting.
    if (!Array.isArray(segmentIds) || typeof selected !== 'boolean') return;
    selectCells(app, new Map([[fixtureId, segmentIds.filter((id) => typeof id === 'string')]]), selected);
  }),
  'fixture.break.patch': withText('fixtureId', patchBreak),
  'fixture.option.set': setOptions,
  'fixture.openWhite': openWhite,

  'group.select': withText('groupId', (app, groupId) => {
    const { show } = app.show.getState();
    const group = byId(show.groups).get(groupId);
    if (group) selectGroup(app, group, isGroupFullySelected(show, group));
  }),
};

/** Moves one of the further DMX breaks of a fixture, if there is room. */
function patchBreak(app: App, fixtureId: string, fields: Fields): void {
  const { show } = app.show.getState();
  const fixture = byId(show.fixtures).get(fixtureId);
  const [dmxBreak, value] = [toNumber(fields.dmxBreak), toNumber(fields.value)];
  const field = oneOf(['universe', 'address'] as const, fields.field, undefined);
  // Break 1 is turned away, as only the further breaks are kept in dmxBreaks.
  if (!fixture || !field || !isWholeNumber(dmxBreak, 255) || dmxBreak < 2) return;
  // An address is bounded by the size of a universe. A universe number has no upper bound here,
  // but must be among the show's universes further down.
  if (!isWholeNumber(value, field === 'address' ? universeSize : undefined)) return;
  // A break without a place yet starts at address 1 in the fixture's own universe, so that setting
  // one field still gives a complete place.
  const present = ownValue(fixture.dmxBreaks, String(dmxBreak)) ?? { universe: fixture.universe, address: 1 };
  const elsewhere = field === 'address' && fields.universe !== undefined ? { universe: toNumber(fields.universe) } : {};
  // The later spread wins. A break at universe 1, address 1, sent address 101 along with universe
  // 3, ends up at universe 3, address 101.
  const place = { ...present, ...elsewhere, [field]: value };
  if (!show.dmxUniverses.some(({ universe }) => universe === place.universe)) return;

  const footprints = fixturePersonality(show, fixture).metadata?.gdtfBreakFootprints;
  // The last channel counts, not the first: address 510 with a footprint of 4 ends at 513. A break
  // without a known footprint takes one channel.
  if (place.address + (ownValue(footprints, String(dmxBreak)) ?? 1) - 1 > universeSize) {
    app.status.say(`DMX break exceeds channel ${universeSize}.`);
    return;
  }
  const dmxBreaks = { ...fixture.dmxBreaks, [dmxBreak]: place };
  // The move is tried on a copy of the list, so the show is still unchanged if a conflict refuses
  // it.
  const fixtures = show.fixtures.map((entry) => (entry === fixture ? { ...fixture, dmxBreaks } : entry));
  const conflicts = findAddressConflicts(fixtures, show.personalities);
  // The fixture may be on either side of a conflict. Overlaps between two other fixtures don't
  // stop this move.
  if (conflicts.some((conflict) => [conflict.fixtureId, conflict.otherFixtureId].includes(fixtureId))) {
    app.status.say('DMX break overlaps another fixture.');
    return;
  }
  updateFixtures(app, [fixtureId], { dmxBreaks });
}

/** A field that is a number, also when it was typed; nothing for an empty one. */
function numberIn(value: unknown): number | undefined {
  // Blank text becomes NaN and so undefined, which keeps an emptied input field from counting as a
  // value.
  const number = typeof value === 'number' || (hasText(value) && value.trim()) ? toNumber(value) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

/**
 * Sets options on the fixtures that the message lists, or on the selected ones if it has no list.
 * Fields of the wrong type are passed over one by one, and the rest still apply.
 */
function setOptions(app: App, fields: Fields): void {
  const { show } = app.show.getState();
  const { fixtureIds, attribute, swapPanTilt, fixtureFrozen } = fields;
  // An empty list is still a list: it matches no fixture and doesn't fall back to the selection.
  const named = Array.isArray(fixtureIds) ? new Set(fixtureIds.map(asText)) : undefined;
  const targets = show.fixtures.filter(({ id, selected }) => (named ? named.has(id) : selected));
  if (targets.length === 0) return;
  const live = liveValue(app);
  const changed = new Map(
    targets.map((fixture): [string, Partial<Fixture>] => {
      const changes: Partial<Fixture> = {};
      if (typeof swapPanTilt === 'boolean') changes.swapPanTilt = swapPanTilt;
      if (typeof fixtureFrozen === 'boolean') changes.fixtureFrozen = fixtureFrozen;
      // Only the step from free to frozen captures live values. Freezing a frozen fixture again
      // keeps those it already holds.
      if (fixtureFrozen === true && !fixture.fixtureFrozen) {
        const keys = allPersonalityAttributes(fixturePersonality(show, fixture)).map(({ key }) => key);
        changes.freezeValues = valuesToFreeze(fixture, keys, (key) => live(fixture.id, key));
      }
      // The attribute is resolved for each fixture's own personality, so one message can change
      // some targets and pass by others.
      const definition =
        typeof attribute === 'string' && resolveAttributeDefinition(fixturePersonality(show, fixture), attribute);
      if (definition) {
        // A copy, because the record belongs to the show and may change only inside updateShow.
        const options = copyRecord(fixture.attributeOptions);
        // Sent options go over the stored ones: invert true and offset 5, with offset 10 sent,
        // become invert true and offset 10.
        const option = { ...ownValue(options, definition.key), ...optionIn(fields) };
        // Without a value of its own it stands where it is.
        if (fields.frozen === true && numberIn(fields.value) === undefined) {
          // The merged option is used, so a limit or curve in the same message already counts for
          // the frozen value.
          const output = live(fixture.id, definition.key);
          option.freezeValue = output === undefined ? undefined : freezeValueFor(definition, option, output);
        }
        options[definition.key] = option;
        changes.attributeOptions = options;
      }
      return [fixture.id, changes];
    }),
  );
  updateShow(
    app,
    (draft) => {
      // Fixtures that aren't targets get undefined from the map, which Object.assign ignores.
      for (const fixture of draft.fixtures) Object.assign(fixture, changed.get(fixture.id));
    },
    'Update fixture personality options',
  );
}

/** The options that the phone has named. */
function optionIn(fields: Fields): FixtureAttributeOption {
  const { invert, frozen, curve } = fields;
  // Typed over all keys of the option, so an option added to the type must be read here too before
  // it compiles.
  const found: Record<keyof FixtureAttributeOption, unknown> = {
    invert: typeof invert === 'boolean' ? invert : undefined,
    frozen: typeof frozen === 'boolean' ? frozen : undefined,
    curve: oneOf(optionCurves, curve, undefined),
    lowerLimit: numberIn(fields.lowerLimit),
    upperLimit: numberIn(fields.upperLimit),
    offset: numberIn(fields.offset),
    freezeValue: numberIn(fields.value),
  };
  // Unnamed options must be absent, not undefined, or the spread in setOptions would wipe the
  // stored ones. False and 0 stay.
  return createRecord(Object.entries(found).filter(([, value]) => value !== undefined)) as FixtureAttributeOption;
}
