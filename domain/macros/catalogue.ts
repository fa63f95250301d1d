export type ActionScope =
  'state:read' | 'playback:control' | 'programmer:control' | 'show:write' | 'macro:run' | 'macro:write';

/** An operation that macros, scripts, controllers and other programs may ask for by its id. */
export interface ActionDefinition {
  id: string;
  title: string;
  /** Read by people who write macros, by other programs and by the AI model. */
  description: string;
  /** What a caller must be allowed to do. */
  scope: ActionScope;
  /** Whether its use on the screen can become a macro step. */
  recordable: boolean;
  /** The input that a new macro step starts with. */
  example: Record<string, unknown>;
}

export const actionCatalog: readonly ActionDefinition[] = [
  {
    id: 'fixture.select',
    title: 'Select fixtures',
    description: 'Select fixtures by ID or fixture number.',
    scope: 'programmer:control',
    recordable: true,
    example: { fixtureNumbers: [1, 2], mode: 'replace' },
  },
  {
    id: 'fixture.patch',
    title: 'Patch fixtures',
    description:
      'Patch fixtures from a fixture-library personality. Automatically creates or reuses the named patch location, avoids fixture-number and DMX conflicts, and continues onto sequential universes.',
    scope: 'show:write',
    recordable: false,
    example: {
      personalityId: 'fixtureLibrary.id',
      count: 12,
      universe: 2,
      address: 1,
      locationName: 'Truss 2',
      trussChord: 'middle',
      autoAddress: true,
      createDefaults: true,
    },
  },
  {
    id: 'group.select',
    title: 'Select group',
    description: 'Select a group by ID or number.',
    scope: 'programmer:control',
    recordable: true,
    example: { number: 1, mode: 'replace' },
  },
  {
    id: 'group.create',
    title: 'Create group',
    description:
      'Add one fixture group without replacing existing groups. Omit number to use the next available group number.',
    scope: 'show:write',
    recordable: false,
    example: { name: 'Left 4', fixtureNumbers: [1, 2, 3, 4] },
  },
  {
    id: 'programmer.values.set',
    title: 'Set programmer values',
    description:
      'Set one or more fixture attribute values. Value fields accept absolute, relative or calculated macro values.',
    scope: 'programmer:control',
    recordable: true,
    example: { targets: 'selected', attribute: 'dimmer', value: { mode: 'absolute', value: 100 } },
  },
  {
    id: 'programmer.clear',
    title: 'Clear programmer',
    description: 'Clear all programmer values or only selected fixtures.',
    scope: 'programmer:control',
    recordable: true,
    example: { scope: 'all' },
  },
  {
    id: 'fixture.locate',
    title: 'Locate selected fixtures',
    description: 'Apply locate values to the current fixture selection.',
    scope: 'programmer:control',
    recordable: true,
    example: {},
  },
  {
    id: 'palette.recall',
    title: 'Recall palette',
    description: 'Recall a palette by ID, or by type and number.',
    scope: 'programmer:control',
    recordable: true,
    example: { type: 'colour', number: 1 },
  },
  {
    id: 'cueList.create',
    title: 'Create cue list',
    description:
      'Create a cue stack containing fully authored cue steps, fixture values, timings, follow modes and stored effects. Set start=true to run it immediately.',
    scope: 'show:write',
    recordable: false,
    example: {
      cueList: {
        name: 'Timed look',
        mode: 'timed',
        steps: [
          {
            label: 'Start dark',
            followMode: 'auto-follow',
            fadeTime: 0,
            waitTime: 0.2,
            cue: { values: { 'fixture-id': { dimmer: { value: 0 }, tilt: { value: 0 } } }, effects: [] },
          },
        ],
      },
      start: true,
    },
  },
  {
    id: 'cueList.go',
    title: 'Go cue list',
    description: 'Advance a cue list by ID or number.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
  },
  {
    id: 'cueList.back',
    title: 'Go back cue list',
    description: 'Move a cue list back one step.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
  },
  {
    id: 'cueList.goto',
    title: 'Go to cue-list step',
    description: 'Jump to a cue-list step by step ID or zero-based index.',
    scope: 'playback:control',
    recordable: true,
    example: { cueListNumber: 1, stepIndex: 0 },
  },
  {
    id: 'cueList.pause',
    title: 'Pause cue list',
    description: 'Pause a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
  },
  {
    id: 'cueList.resume',
    title: 'Resume cue list',
    description: 'Resume a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
  },
  {
    id: 'cueList.release',
    title: 'Release cue list',
    description: 'Release a cue list.',
    scope: 'playback:control',
    recordable: true,
    example: { number: 1 },
  },
  {
    id: 'playback.level.set',
    title: 'Set playback level',
    description: 'Set a playback level by ID or active-page handle.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1, value: { mode: 'absolute', value: 100 } },
  },
  {
    id: 'playback.flash.set',
    title: 'Set playback flash',
    description: 'Set a playback flash level.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1, value: { mode: 'absolute', value: 100 } },
  },
  {
    id: 'playback.release',
    title: 'Release playback',
    description: 'Release a playback by ID or active-page handle.',
    scope: 'playback:control',
    recordable: true,
    example: { handle: 1 },
  },
  {
    id: 'output.blackout.set',
    title: 'Set blackout',
    description: 'Enable, disable, or toggle blackout.',
    scope: 'playback:control',
    recordable: true,
    example: { value: true },
  },
  {
    id: 'output.freeze.set',
    title: 'Set output freeze',
    description: 'Enable, disable, or toggle output freeze.',
    scope: 'playback:control',
    recordable: true,
    example: { value: true },
  },
  {
    id: 'output.grandMaster.set',
    title: 'Set grand master',
    description: 'Set the grand master using an absolute, relative or calculated value.',
    scope: 'playback:control',
    recordable: true,
    example: { value: { mode: 'absolute', value: 100 } },
  },
  {
    id: 'effect.start',
    title: 'Start effect',
    description: 'Start an effect definition on selected fixtures.',
    scope: 'programmer:control',
    recordable: true,
    example: { definitionId: 'dimmer-chase' },
  },
  {
    id: 'effect.play',
    title: 'Play effect',
    description: 'Play a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
  },
  {
    id: 'effect.pause',
    title: 'Pause effect',
    description: 'Pause a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
  },
  {
    id: 'effect.restart',
    title: 'Restart effect',
    description: 'Restart a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
  },
  {
    id: 'effect.remove',
    title: 'Remove effect',
    description: 'Remove a running effect.',
    scope: 'programmer:control',
    recordable: true,
    example: { effectId: 'effect-id' },
  },
  {
    id: 'pixelMapper.enabled.set',
    title: 'Set pixel mapper',
    description: 'Enable, disable, or toggle the pixel mapper.',
    scope: 'programmer:control',
    recordable: true,
    example: { value: true },
  },
  {
    id: 'pixelMapper.opacity.set',
    title: 'Set pixel mapper opacity',
    description: 'Set pixel-mapper master opacity from zero to one.',
    scope: 'programmer:control',
    recordable: true,
    example: { value: { mode: 'absolute', value: 1 } },
  },
  {
    id: 'workspace.open',
    title: 'Open workspace',
    description: 'Open a Kestrane workspace drawer.',
    scope: 'state:read',
    recordable: true,
    example: { workspace: 'programmer' },
  },
  {
    id: 'show.name.set',
    title: 'Rename show',
    description: 'Set the current show name.',
    scope: 'show:write',
    recordable: true,
    example: { name: 'My Show' },
  },
  {
    id: 'show.property.set',
    title: 'Set show property',
    description:
      'Set an existing show property by dotted path. The resulting show is normalized and validated before it is applied.',
    scope: 'show:write',
    recordable: true,
    example: { path: 'fixtures.0.address', value: { mode: 'absolute', value: 101 } },
  },
  {
    id: 'macro.run',
    title: 'Run macro',
    description: 'Run another macro by ID or number.',
    scope: 'macro:run',
    recordable: true,
    example: { number: 1, arguments: {} },
  },
  {
    id: 'macro.create',
    title: 'Create macro',
    description: 'Create and validate a macro in the current show.',
    scope: 'macro:write',
    recordable: false,
    example: { macro: { number: 1, name: 'New Macro', mode: 'steps', steps: [] } },
  },
  {
    id: 'macro.update',
    title: 'Update macro',
    description: 'Update and validate an existing macro.',
    scope: 'macro:write',
    recordable: false,
    example: { macroId: 'macro-id', patch: { name: 'Updated Macro' } },
  },
  {
    id: 'macro.delete',
    title: 'Delete macro',
    description: 'Delete a macro from the current show.',
    scope: 'macro:write',
    recordable: false,
    example: { macroId: 'macro-id' },
  },
  {
    id: 'macro.cancel',
    title: 'Cancel macro run',
    description: 'Cancel a running macro.',
    scope: 'macro:run',
    recordable: false,
    example: { runId: 'macro-run-id' },
  },
  {
    id: 'macro.runs.list',
    title: 'List macro runs',
    description: 'Return recent and active macro runs.',
    scope: 'state:read',
    recordable: false,
    example: {},
  },
];

export const actionCatalogById: ReadonlyMap<string, ActionDefinition> = new Map(
  actionCatalog.map((action) => [action.id, action]),
);
