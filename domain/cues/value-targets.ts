import { groupBy } from '../core/maps';
import { isLampDimmer } from '../effects/targets';
import { findPersonality } from '../fixtures/built-in-types';
import { fixtureUnits } from '../fixtures/fixture-units';
import { fixtureDisplayLabel } from '../patch/fixture-types';
import { attributeBank } from '../programmer/attribute-banks';
import type { Attribute, AttributeFamily, Personality } from '../records/fixture-types';
import type { Group } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, byId, findFixture } from '../show/show-index';
import type { ValueRow } from './value-rows';

/** What stored values belong to, in the operator's words. */
export interface ValueTarget {
  /** Absent for one that is no longer patched. */
  fixture?: Fixture;
  fixtureId: string;
  /** Leads the label, but for a fixture that is gone. */
  number: string;
  /** "4.Front spot", or "4.2 Front spot - Left" for a cell. */
  label: string;
  /** Those with the fixture or this very cell. */
  groups: readonly Group[];
}

/** Looks targets up in a show. Each one is described once. */
export class ValueTargets {
  private readonly targets = new Map<string, ValueTarget>();
  private readonly groupsByEntry: ReadonlyMap<string, Group[]>;

  constructor(private readonly show: Pick<Show, 'fixtures' | 'personalities' | 'groups'>) {
    const entries = show.groups.flatMap((group) => group.fixtureIds.map((id) => ({ id, group })));
    const grouped = [...groupBy(entries, ({ id }) => id)];
    this.groupsByEntry = new Map(grouped.map(([id, members]) => [id, members.map(({ group }) => group)]));
  }

  find(id: string): ValueTarget {
    let target = this.targets.get(id);
    if (!target) {
      target = this.describe(id);
      this.targets.set(id, target);
    }
    return target;
  }

  /** Nothing where the fixture, or its type, does not know the attribute. */
  bank(id: string, attribute: string): AttributeFamily | undefined {
    const definition = this.define(id, attribute)?.definition;
    return definition && attributeBank(definition);
  }

  /**
   * The rows that one value for all is meant for. In the Dimmer bank those are the dimmers of the lamps: the same level
   * would close a shutter or make it flash, change a mode or turn on a laser.
   */
  forOneValue(rows: readonly ValueRow[]): readonly ValueRow[] {
    const isOther = ({ fixtureId, attribute }: ValueRow) => (this.bank(fixtureId, attribute) ?? 'dimmer') !== 'dimmer';
    if (rows.some(isOther)) return rows;
    const dimmers = rows.filter(({ fixtureId, attribute }) => {
      const found = this.define(fixtureId, attribute);
      return found && isLampDimmer(found.type, found.definition);
    });
    return dimmers.length > 0 ? dimmers : rows;
  }

  /** By the numbers of the fixtures, as everywhere on the desk. What is no longer patched comes last. */
  inOrder<Row extends { fixtureId: string }>(rows: readonly Row[]): readonly Row[] {
    const numberOf = ({ fixtureId }: Row) => this.find(fixtureId).fixture?.fixtureNumber ?? Infinity;
    return rows.toSorted((a, b) => {
      const [first, second] = [numberOf(a), numberOf(b)];
      return first === second ? 0 : first - second;
    });
  }

  private define(id: string, attribute: string): { type: Personality; definition: Attribute } | undefined {
    const { fixture } = this.find(id);
    if (!fixture) return undefined;
    const type = this.type(fixture);
    const units = fixtureUnits(type);
    const cell = units.find(({ suffix }) => suffix !== '' && suffix === id.slice(fixture.id.length));
    const definition = cell?.own.get(attribute) ?? units[0]?.definitions.get(attribute);
    return definition && { type, definition };
  }

  private type({ personalityId }: Fixture) {
    return byId(this.show.personalities).get(personalityId) ?? findPersonality(personalityId);
  }

  private describe(id: string): ValueTarget {
    const fixture = findFixture(byId(this.show.fixtures), id);
    const fixtureId = fixture?.id ?? baseFixtureId(id);
    const groups = [...new Set([id, fixtureId].flatMap((entry) => this.groupsByEntry.get(entry) ?? []))];
    if (!fixture) return { fixtureId, number: '', label: id, groups };
    if (id === fixtureId) {
      return { fixture, fixtureId, number: `${fixture.fixtureNumber}.`, label: fixtureDisplayLabel(fixture), groups };
    }
    const cell = id.slice(fixtureId.length + 1);
    const name = this.type(fixture).segments?.find((segment) => segment.id === cell)?.name;
    const number = `${fixture.fixtureNumber}.${cell}`;
    return { fixture, fixtureId, number, label: `${number} ${fixture.name}${name ? ` - ${name}` : ''}`, groups };
  }
}
