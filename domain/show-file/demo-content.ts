/*
 * Fills a show with one linked set of demo records and can later tell whether the lamp and its
 * group are still as they were made. The lamp comes first, since group, palettes, cue, effect and
 * pixel cell all refer to its id; executor and MIDI mapping point at the first playback handle
 * instead. Fixed ids tie the two halves together: the `untouched` checks look for the same ids
 * that `addDemoContent` writes. The rig sheet is made separately, so a show can have it without
 * the lamp.
 */
import { isSameData } from '../core/identity';
import { createRecord } from '../core/maps';
import { createCueFromProgrammer, createCueList, createCueListStep } from '../cues/factories';
import { normaliseEffectInstance } from '../effects/instance';
import { demoCueId, demoExecutor } from '../playback/executors';
import type { Cue, CueListStep, CueValues } from '../records/cues';
import type { Group, Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { RigSheet } from '../records/rig-drawings';
import type { Show } from '../records/show';

const demoTypeId = 'martin-mac-viper-profile-16ch';
/**
 * Stays the same in every show, because `untouchedDemoFixture` recognises the lamp by this id
 * alone; its other fields may have been edited.
 */
const demoFixtureId = 'fixture-default-mac-viper';
export const demoCueListId = 'cue-list-demo';

/** The lamp of a show in which nobody has patched or recorded anything yet. */
export const untouchedDemoFixture = ({ fixtures, cues }: Show): Fixture | undefined =>
  fixtures.length === 1 && cues.every(({ id }) => id === demoCueId)
    ? fixtures.find(({ id }) => id === demoFixtureId)
    : undefined;

/**
 * Serves both as the template for the new group and as the yardstick for `untouchedDemoGroup`. A
 * field added only to the copy in the show would make that group count as changed.
 */
const demoGroup: Readonly<Group> = {
  id: 'group-front-light',
  number: 1,
  name: 'Front Light',
  fixtureIds: [demoFixtureId],
};

/** The group of that lamp, as long as nobody has changed it or put it on a master. */
export const untouchedDemoGroup = ({ groups, masters }: Pick<Show, 'groups' | 'masters'>): Group | undefined =>
  masters.some(({ groupIds, excludedGroupIds }) => [groupIds, excludedGroupIds].flat().includes(demoGroup.id))
    ? undefined
    : groups.find((group) => isSameData(group, demoGroup));

/** The one fixture that a new show has patched; none when its type is not there. */
function createDemoFixture(show: Show): Fixture | undefined {
  // The type is found by id among the show's own personalities, and its maker, model, mode, colour
  // and icon are copied into the fixture.
  const type = show.personalities.find((personality) => personality.id === demoTypeId);
  if (!type) return undefined;
  return {
    id: demoFixtureId,
    fixtureNumber: 1,
    name: 'MAC Viper 1',
    manufacturer: type.manufacturer,
    model: type.model,
    mode: type.mode,
    personalityId: type.id,
    universe: 1,
    address: 1,
    locationId: show.defaultPatchLocationId,
    trussChord: 'middle',
    selected: false,
    typeColour: type.colour,
    typeIcon: type.icon,
    visualiserSettings: { intensityScale: 100 },
  };
}

/**
 * One of everything, so that a new operator finds something to play. Ordinary records: edit and delete them freely. The
 * lamp stays dark until a hand lights it, so what would run by itself is prepared and off.
 */
export function addDemoContent(show: Show): void {
  const fixture = createDemoFixture(show);
  // Leaves before the first push, so a show without the lamp's type gets none of these records
  // rather than records that refer to a missing fixture.
  if (!fixture) return;
  const now = Date.now();
  const fixtureIds = [fixture.id];
  // In a default show this is `pb-1-1`, the first handle of page 1. Executor and MIDI mapping both
  // use it, so they act on the same handle.
  const handleId = show.playbacks[0]?.id ?? '';

  show.fixtures.push(fixture);
  // The group gets its own array: editing its members must change neither the shared template nor
  // the list handed to the effect below.
  show.groups.push({ ...demoGroup, fixtureIds: [...fixtureIds] });
  show.palettes.push(
    colourPalette('palette-open-white', 1, 'Open White', openWhite(fixture.id), now),
    colourPalette('palette-blue', 2, 'Blue', lookOf(fixture.id, 180, { red: 0, green: 0, blue: 100 }), now),
  );

  // A function rather than a value, because the cue is needed twice: inside the cue list step and
  // in `show.cues`. Each call builds a new object with new values under the same `demoCueId`. The
  // fields after the spread replace what the factory set.
  const createCue = (): Cue => ({
    ...createCueFromProgrammer({ values: {} }, 1, 'Open White', [], undefined, 'channel', openWhite(fixture.id)),
    id: demoCueId,
    fadeIn: 1,
    fadeOut: 1,
    legend: 'Open white look',
    colour: '#ffffff',
  });
  const step: CueListStep = { ...createCueListStep(createCue()), id: 'cue-step-1', trackingMode: 'track' };
  show.cues.push(createCue());
  show.cueLists.push({ ...createCueList(1), id: demoCueListId, name: 'Demo Cues', steps: [step] });

  // `startedAt` is in seconds, while `now` is in milliseconds: 1,700,000,000,000 becomes
  // 1,700,000,000. The normaliser may return nothing, and then the show simply has no effect.
  const chase = normaliseEffectInstance({
    id: 'effect-dimmer-chase',
    definitionId: 'dimmer-chase',
    name: 'Dimmer Chase',
    fixtureIds,
    parameters: { speed: 1, size: 100 },
    syncMode: 'free',
    bpm: 120,
    runMode: 'infinite',
    runCount: 0,
    enabled: false,
    startedAt: now / 1000,
  });
  if (chase) show.effects.push(chase);

  show.macros.push({
    id: 'macro-demo',
    number: 1,
    name: 'Demo Look',
    description: '',
    mode: 'steps',
    parameters: [],
    steps: [],
    script: '',
    timeoutMs: 5000,
    errorPolicy: 'stop',
    createdAt: now,
    updatedAt: now,
  });
  // The spread comes first, so the fields listed here win over those of the shared `demoExecutor`.
  show.executors.push({
    ...demoExecutor,
    number: 1,
    playbackId: handleId,
    action: 'toggle',
    fadeIn: 0,
    fadeOut: 0,
    timedDuration: 0,
    updatedAt: now,
  });
  show.midiMappings.push({
    id: 'midi-demo',
    name: 'Demo Fader',
    targetId: handleId,
    targetLabel: 'Demo Look',
    targetKind: 'playback',
    inputId: 'demo',
    inputName: 'Demo MIDI',
    outputId: 'demo',
    outputName: 'Demo MIDI',
    feedbackEnabled: false,
    messageType: 'control-change',
    channel: 1,
    number: 1,
    noteOnValue: 127,
    noteOffValue: 0,
    selectNoteAction: 'forward',
    selectOptionNumber: 1,
    inputMin: 0,
    inputMax: 127,
    controlMin: 0,
    controlMax: 100,
    source: 'midi',
    oscAddress: '/kestrane/control',
  });

  show.pixelMapperLayouts[0]?.cells.push({
    id: 'pixel-cell-1',
    fixtureId: fixture.id,
    segment: 0,
    x: 0,
    y: 0,
    layoutLinked: false,
  });
  const [firstLayer] = show.pixelMapper.layers;
  // Switches on the layer only; `pixelMapper.enabled` is left alone and is false in a new show.
  if (firstLayer) firstLayer.enabled = true;
}

const openWhite = (fixtureId: string) => lookOf(fixtureId, 255, { red: 100, green: 100, blue: 100 });

/** `colour` is for lamps that choose theirs with one attribute. */
function lookOf(fixtureId: string, colour: number, mix: Record<'red' | 'green' | 'blue', number>): CueValues {
  // Each level is wrapped as `{ value }` under its attribute name. For the blue palette the lamp
  // gets dimmer 100, colour 180, red 0, green 0 and blue 100. Every call returns new records, so
  // palettes and cues don't share values.
  const levels = Object.entries({ dimmer: 100, colour, ...mix });
  return createRecord([[fixtureId, createRecord(levels.map(([key, value]) => [key, { value }]))]]);
}

function colourPalette(id: string, number: number, name: string, values: CueValues, updatedAt: number): Palette {
  return {
    id,
    number,
    name,
    type: 'colour',
    mode: 'programmed',
    recallScope: 'global',
    values,
    effects: [],
    effectAction: 'start-stop',
    updatedAt,
  };
}

/**
 * A snapshot: `fixtureCount` is taken when the sheet is made and does not follow later patching.
 * The drawing is a fixed text, not drawn from the show.
 */
export function createDemoSheet(show: Show): RigSheet {
  return {
    id: 'rig-sheet-demo',
    positionId: show.defaultPatchLocationId,
    kind: 'position',
    name: 'Demo Rig Plan',
    generatedAt: show.createdAt,
    sourceFingerprint: 'documentation-demo',
    stale: false,
    paperSize: 'A3',
    orientation: 'landscape',
    scale: 50,
    fixtureCount: show.fixtures.length,
    svg: demoDrawing,
  };
}

const demoDrawing = [
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 420 220" width="420" height="220">',
  '<rect width="420" height="220" fill="#ffffff"/>',
  '<text x="20" y="36" font-family="sans-serif" font-size="18">Demo Rig Plan</text>',
  '<rect x="20" y="70" width="380" height="90" fill="none" stroke="#000000"/>',
  '<text x="40" y="190" font-family="sans-serif" font-size="12">MAC Viper 1 • Truss 1</text>',
  '</svg>',
].join('');
