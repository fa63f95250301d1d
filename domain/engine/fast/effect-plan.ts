import { shakesGobos } from '../../effects/gobo-shake';
import { outputKeys } from '../../effects/library';
import { dimsCells, effectColourForTarget, resolveEffectTargets } from '../../effects/targets';
import { rgbKeys } from '../../fixtures/attributes';
import type { EffectInstance } from '../../records/effects';
import type { Attribute } from '../../records/fixture-types';
import type { Group } from '../../records/palettes';
import type { Fixture } from '../../records/patch';
import type { Show } from '../../records/show';
import { showIndex, type Target } from '../../show/show-index';
import { isLightOrColour } from '../attributes';
import { type DrivenAttribute, drivenAttributes } from '../effect-outputs';
import { findSlot, type Plan } from './plan';

/** One attribute that an effect drives, over all its targets. */
export interface EffectLane {
  key: string;
  /** The slot that each target reads, its fixture's for a cell without one; -1 where there is none. */
  own: Int32Array;
  fixture: Int32Array;
}

/** One value that an effect writes for one target. */
export interface EffectWrites {
  count: number;
  target: Int32Array;
  lane: Int32Array;
  slot: Int32Array;
  /** The same key of the whole fixture; -1 where there is none. */
  fixtureSlot: Int32Array;
  /** Those two of the output itself, which for several dimmers is the dimmer. */
  outputSlot: Int32Array;
  outputFixtureSlot: Int32Array;
  /** 1 for light and colours, which give way to what later cues set. */
  givesWay: Uint8Array;
  /** 1 for the dimmer over cells that are dimmed by themselves: it is full. */
  opens: Uint8Array;
  /** Of an effect that shakes gobos: wheels may know how. */
  wheels?: readonly Attribute[];
}

/** An effect's targets and slots: worked out once, not in every frame. */
export interface EffectPlan {
  targets: readonly Target[];
  /** The place of each target's fixture in the show. */
  fixturePlace: Int32Array;
  /** 1 for targets that take red, green and blue as cyan, magenta and yellow. */
  filtersOnly: Uint8Array;
  lanes: readonly EffectLane[];
  /** In the order in which targets are written. */
  writes: EffectWrites;
}

interface KnownPlan {
  record: EffectInstance;
  plan: Plan;
  groups: readonly Group[];
  /** The fixtures' numbers decide the order of the targets. */
  fixtures: readonly Fixture[];
  effectPlan: EffectPlan;
}

const known = new WeakMap<EffectInstance, KnownPlan>();
/** The last one made for a list of targets: an effect that was copied still has the same list. */
const knownByTargets = new WeakMap<string[], KnownPlan>();

export function effectPlan(show: Show, plan: Plan, record: EffectInstance): EffectPlan {
  const { groups, fixtures } = show;
  const fits = (last: KnownPlan | undefined) =>
    last?.plan === plan && last.groups === groups && last.fixtures === fixtures && hasSameTargets(last.record, record);
  let entry = known.get(record);
  if (!entry || !fits(entry)) {
    entry = knownByTargets.get(record.fixtureIds);
    if (!entry || !fits(entry)) {
      entry = { record, plan, groups, fixtures, effectPlan: buildEffectPlan(show, plan, record) };
      knownByTargets.set(record.fixtureIds, entry);
    }
    known.set(record, entry);
  }
  return entry.effectPlan;
}

function hasSameTargets(first: EffectInstance, second: EffectInstance): boolean {
  return (
    first === second ||
    (first.definitionId === second.definitionId &&
      first.fixtureIds === second.fixtureIds &&
      first.fixtureOrderMode === second.fixtureOrderMode &&
      first.distributionScope === second.distributionScope &&
      first.parameters.customEffect === second.parameters.customEffect)
  );
}

function buildEffectPlan(show: Show, plan: Plan, effect: EffectInstance): EffectPlan {
  const index = showIndex(show);
  const targets = resolveEffectTargets(show, effect).flatMap((id) => index.target(id) ?? []);
  const keys = outputKeys(effect);
  const byCell = dimsCells(effect);
  const writes: { target: number; lane: number; driven: DrivenAttribute }[] = [];
  for (const [place, from] of targets.entries()) {
    for (const [lane, key] of keys.entries()) {
      for (const driven of drivenAttributes(show, from, key, byCell)) writes.push({ target: place, lane, driven });
    }
  }
  const slots = (find: (driven: DrivenAttribute) => number) => Int32Array.from(writes, ({ driven }) => find(driven));
  const mixesColours = rgbKeys.every((key) => keys.includes(key));
  return {
    targets,
    fixturePlace: Int32Array.from(targets, ({ fixture }) => plan.byId.get(fixture.id) ?? 0),
    filtersOnly: Uint8Array.from(targets, ({ id }) => (mixesColours && filtersOnly(show, id) ? 1 : 0)),
    lanes: keys.map((key) => ({
      key,
      own: Int32Array.from(targets, ({ id }) => findSlot(plan, id, key)),
      fixture: Int32Array.from(targets, ({ fixture }) => findSlot(plan, fixture.id, key)),
    })),
    writes: {
      count: writes.length,
      target: Int32Array.from(writes, ({ target }) => target),
      lane: Int32Array.from(writes, ({ lane }) => lane),
      slot: slots(({ target, attribute }) => findSlot(plan, target.id, attribute.key)),
      fixtureSlot: slots(({ target, attribute }) => findSlot(plan, target.fixture.id, attribute.key)),
      outputSlot: slots(({ target, output }) => findSlot(plan, target.id, output)),
      outputFixtureSlot: slots(({ target, output }) => findSlot(plan, target.fixture.id, output)),
      givesWay: Uint8Array.from(writes, ({ driven }) => (isLightOrColour(driven.attribute) ? 1 : 0)),
      opens: Uint8Array.from(writes, ({ driven }) => (driven.opens ? 1 : 0)),
      wheels: shakesGobos(effect) ? writes.map(({ driven }) => driven.attribute) : undefined,
    },
  };
}

function filtersOnly(show: Show, targetId: string): boolean {
  return 'cyan' in effectColourForTarget(show, targetId, { red: 0, green: 0, blue: 0 });
}
