/** What a draft that misses the request is told, word for word. `<name>` and `<N>` are filled in. */
export const corrections = {
  patchAsSteps: 'Patch fixtures with a step-based macro containing one fixture.patch action, not JavaScript.',
  patchOnce: 'Use exactly one fixture.patch action for this fixture patch request.',
  patchNothingElse:
    'Do not modify fixtures or patchLocations with show.property.set; fixture.patch creates and validates the complete patch.',
  groupsAsSteps: 'Create requested fixture groups as a step-based macro with one group.create action per new group.',
  groupsStay:
    'Do not store or replace the existing groups array. Use one additive group.create action per requested new group.',
  groupsByAction: 'Use group.create to add each requested group without embedding the existing groups in the macro.',
  leftAndRight: 'The request names separate left and right groups, so the macro needs two group.create actions.',
  openDimmer:
    "Set the selected fixtures' dimmer to absolute 100 immediately before starting <name>; colour-only effects do not open intensity and would otherwise be invisible.",
  cuesAsSteps:
    'Build this staged lighting sequence as a step-based macro containing one cueList.create action, not as JavaScript or programmer ramp loops.',
  cuesInOneStack:
    'Build this staged lighting sequence with exactly one cueList.create action containing the complete cue stack.',
  enoughCues:
    'The authored cue stack needs at least <N> cues, with one cue for each distinct state or numbered step in the request.',
  cuesOnly:
    'Store absolute fixture values and effects inside the authored cues; do not run programmer.values.set or effect.start alongside cueList.create.',
  noLoop:
    'Do not call effect.start inside a per-fixture loop; select the complete target group and call effect.start once.',
  startOnce: 'Select the complete target group and call effect.start once, not once per fixture.',
  allOutward:
    "Set direction 'outward' on every custom-effect track so equal-distance fixture pairs share a phase and the animation travels from the centre to the edges.",
  dimmerTrack: 'The custom effect needs a dimmer track with at least two keyframes for the pulse.',
  colourTrack: 'The custom effect needs a colour track with at least two keyframes for the alternating colours.',
  oneCustomEffect:
    "Build this composite middle-out look as one custom effect: call effect.start once with definitionId 'custom' and parameters.customEffect containing separate dimmer and colour keyframe tracks.",
} as const;
