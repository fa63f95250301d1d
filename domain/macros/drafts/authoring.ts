// How a model writes what is more than one value, with an example of each to fill in.

export const groupAuthoring = {
  rule: 'For requests to add or create groups, use one group.create action per new group, with only its name and fixtureIds or fixtureNumbers. Leave out the number so that Kestrane gives the next free group number. Never copy existing groups or replace the groups array with show.property.set.',
};

/**
 * Holds the same values as the example in the group.create row, but as a separate literal, so a
 * change to one does not reach the other. It leaves out number, as the rule above demands, and
 * meets both checks of that row: the name is present and fixtureNumbers is not empty.
 */
export const groupCreateInput = { name: 'Left 4', fixtureNumbers: [1, 2, 3, 4] };

/**
 * The example keeps to the checks of fixture.patch: count 12 and universe 2 are at least 1, and
 * address 1 is the lowest allowed. 'fixtureLibrary.id' tells where the real id comes from and is
 * to be replaced. trussChord, which the row's own example has, is optional and left out here.
 */
export const patchAuthoring = {
  rule: 'Use exactly one fixture.patch action per patch request, with personalityId from fixtureLibrary, the requested count and starting universe, address 1 when none is asked for, and a new or existing location name as locationName. Kestrane creates the location, avoids conflicts and continues on the following universes. Never patch by replacing fixtures, patchLocations or other show lists with show.property.set, and never with a script.',
  fixturePatchInput: {
    personalityId: 'fixtureLibrary.id',
    count: 12,
    universe: 2,
    address: 1,
    locationName: 'Truss 2',
    autoAddress: true,
    createDefaults: true,
  },
};

/**
 * Many texts in cueListCreateInput describe a value and are not one: 'seconds' stands where a
 * number belongs, as in fadeTime: 0 of the cueList.create row, and words joined by | are choices
 * of which one is to be written. The check of that action counts steps without reading them, so
 * these descriptions are what tells a writer how a step must look.
 */
export const cueListAuthoring = {
  rule: 'Use cueList.create for a request that describes a sequence of looks, fades, timed holds, effects or stages. An explicit request for a cue stack or cue list always needs it. Each requested or numbered step goes into its steps, with absolute fixture values and effects in its cue. Never imitate cue fades with programmer loops and waits.',
  timing:
    'fadeTime and delayTime are seconds for entering a cue. An auto-follow cue advances after its fade or delay plus followTime and waitTime. Use wait-for-go when the next cue must be started by hand.',
  fan: 'Author a static position fan as different absolute pan and tilt values per fixture target in the cue values, calculated from fixture order. Do not replace it by a repeating sweep effect.',
  effects:
    "An effect of a cue goes into that cue's effects with definitionId, fixtureIds and optional parameters. It belongs to the cue and is replaced when the stack advances to a cue without it.",
  cueListCreateInput: {
    cueList: {
      name: 'Authored cue stack',
      description: 'What the sequence does',
      mode: 'timed',
      direction: 'forward',
      autoRelease: false,
      steps: [
        {
          label: 'Cue label',
          followMode: 'auto-follow | wait-for-go | after-previous | with-previous',
          trackingMode: 'state | track | cue-only | block | solo | solo-excluding-shapes',
          fadeTime: 'seconds',
          delayTime: 'seconds',
          followTime: 'seconds',
          waitTime: 'seconds',
          cue: {
            name: 'Cue name',
            values: {
              'fixture-id or fixture-id.segment-id': {
                dimmer: { value: 'absolute attribute value in its documented range' },
                tilt: { value: 'absolute attribute value in its documented range' },
              },
            },
            effects: [
              {
                definitionId: 'effectDefinitions.id',
                fixtureIds: ['fixture-id'],
                parameters: { speed: 1, spread: 360 },
                syncMode: 'free',
                bpm: 120,
                runMode: 'infinite',
                enabled: true,
              },
            ],
          },
        },
      ],
    },
    start: true,
  },
};

/**
 * Wraps keyframe tracks in the input of effect.start, so that both examples below share one outer
 * shape. There is no direction among the top-level parameters, because the middleOut rule wants it
 * left out or 'normal'; it belongs on the tracks.
 */
const customEffect = (attributes: object[]) => ({
  definitionId: 'custom',
  parameters: { speed: 1, customEffect: { duration: 1.6, durationUnit: 'seconds', attributes } },
});
/**
 * Spread into each track below, so that dimmer and colour have equal phase, spread and direction
 * and travel together. A track without it would break the middleOut rule, which asks for 'outward'
 * on every custom track.
 */
const outward = { phase: 0, spread: 360, direction: 'outward' };

/**
 * Gives two inputs for effect.start: customEffectInput describes what each field may hold, while
 * compositeMiddleOutInputExample has real values. In the latter the dimmer goes 0, 1, 0 and the
 * colour red, white, red at positions 0, 0.5 and 1. Each track ends on the value it began with, so
 * a repeat starts where the last pass stopped. Both have the two or more keyframes that the
 * corrections ask for.
 */
export const effectAuthoring = {
  rule: 'Select the complete target fixture set first and call effect.start exactly once for one coordinated effect.',
  colourVisibility:
    "Colour-category effects do not control intensity. Unless the request explicitly keeps the current intensity, set the selected fixtures' dimmer to absolute 100 immediately before starting a colour effect.",
  middleOut:
    "Set direction 'outward' on every custom track and leave out top-level parameters.direction (or set it to 'normal'). Fixture pairs at equal distance then get equal phase, travelling from the centre to the edges.",
  compositeEffects:
    'When intensity and colour animate together, use one custom effect with separate dimmer and colour keyframe tracks, not effects per fixture or palette-recall loops.',
  customEffectInput: customEffect([
    {
      id: 'track-id',
      attribute: 'dimmer | colour | another fixture attribute key',
      ...outward,
      keyframes: [
        {
          id: 'keyframe-id',
          position: '0..1',
          value: '0..1, or #rrggbb for a colour track',
          curve: 'linear | snap-in | snap-out | ease-in | ease-out | ease-in-out',
        },
      ],
    },
  ]),
  compositeMiddleOutInputExample: customEffect([
    {
      id: 'dimmer-pulse',
      attribute: 'dimmer',
      ...outward,
      keyframes: [
        { id: 'dimmer-off-start', position: 0, value: 0, curve: 'ease-in-out' },
        { id: 'dimmer-on', position: 0.5, value: 1, curve: 'ease-in-out' },
        { id: 'dimmer-off-end', position: 1, value: 0, curve: 'linear' },
      ],
    },
    {
      id: 'colour-flash',
      attribute: 'colour',
      ...outward,
      keyframes: [
        { id: 'colour-a', position: 0, value: '#ff0000', curve: 'snap-out' },
        { id: 'colour-b', position: 0.5, value: '#ffffff', curve: 'snap-out' },
        { id: 'colour-loop', position: 1, value: '#ff0000', curve: 'linear' },
      ],
    },
  ]),
};

/**
 * Words to be written exactly as they stand; toggleValues mixes the two booleans with the text
 * 'toggle'. Without `as const` these are ordinary arrays of strings, or of strings and booleans,
 * so the compiler does not tie them to the actions: a renamed mode has to be changed here by hand.
 */
export const literals = {
  selectionModes: ['replace', 'add', 'remove', 'toggle'],
  programmerClearScopes: ['all', 'selected'],
  toggleValues: [true, false, 'toggle'],
  valueModes: ['absolute', 'relative', 'calculated'],
  relativeOperations: ['add', 'subtract', 'multiply', 'percent'],
};
