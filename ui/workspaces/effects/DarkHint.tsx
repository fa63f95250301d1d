import { useMemo } from 'react';
import { chosenTargets } from '../../../domain/effects/chosen-targets';
import { effectDefinitionById, effectDrivenAttributes, turnedInBeam } from '../../../domain/effects/library';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import type { EffectInstance } from '../../../domain/records/effects';
import type { Fixture } from '../../../domain/records/patch';
import { fixturePersonality, targetFixture } from '../../../domain/show/show-index';
import { isBeamWithout } from '../../../domain/visualiser/beam-from-dmx';
import { sentTo, whatIsMissing } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { framesOf } from '../../commands/programmer/live-light';

const hints = {
  colour: 'No colour yet. Choose one, or press Locate.',
  dimmer: 'No light yet. Raise the dimmer, or press Locate.',
  gobo: 'No gobo in the beam yet. Choose one.',
  prism: 'No prism in the beam yet. Choose one.',
};

/** An effect moves only its own attributes: on lamps without a colour a dimmer chase runs in the dark, and a prism may be out. */
export function DarkHint({ effect }: { effect: EffectInstance }) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const fixtures = useMemo(() => {
    const found = chosenTargets(show, effect).map((target) => targetFixture(show, target));
    return [...new Set(found)].filter((fixture) => fixture !== undefined);
  }, [show, effect]);
  const driven = useMemo(() => {
    const definition = effectDefinitionById(effect.definitionId);
    return definition ? effectDrivenAttributes(definition, effect.parameters) : [];
  }, [effect]);
  const missing = useSlice(app.output, ({ displayed }) => {
    const frames = framesOf(displayed);
    const lacks = (what: 'colour' | 'dimmer') => (fixture: Fixture) =>
      whatIsMissing(fixturePersonality(show, fixture), sentTo(frames, fixture)) === what;
    const allLack = (what: 'colour' | 'dimmer') => fixtures.length > 0 && fixtures.every(lacks(what));
    if (!driven.some(isColourMixKey) && allLack('colour')) return 'colour';
    if (!driven.includes('dimmer') && allLack('dimmer')) return 'dimmer';
    const device = turnedInBeam(effect);
    const isOut = (fixture: Fixture) =>
      device && isBeamWithout(device, fixturePersonality(show, fixture).attributes, sentTo(frames, fixture));
    return fixtures.length > 0 && fixtures.every(isOut) ? device : undefined;
  });
  if (!missing) return null;
  return <p className="caption">{hints[missing]}</p>;
}
