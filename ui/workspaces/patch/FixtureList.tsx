/*
 * Turns fixture ids into fixtures with their types, and lists such pairs for a dialog.
 * `useFixtures` reads the show and drops ids it can't find, while `FixtureList` draws what it is
 * handed and reads nothing itself; `TypedFixture` is what joins the two.
 */
import { useMemo } from 'react';
import { counted } from '../../../domain/core/text';
import { findPersonality } from '../../../domain/fixtures/built-in-types';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';

export interface TypedFixture {
  fixture: Fixture;
  personality: Personality;
}

/** Those of the fixtures that are patched, with their types. */
export function useFixtures(ids: readonly string[]): TypedFixture[] {
  const app = useApp();
  const patched = useSlice(app.show, ({ show }) => show.fixtures);
  const types = useSlice(app.show, ({ show }) => show.personalities);
  // Keeps the order of `ids`; an id without a fixture becomes an empty array, which `flatMap`
  // removes. The memo holds only while `ids` is the same array, so a caller that builds a new one
  // on each render gets a new result each time.
  return useMemo(
    () =>
      ids
        .flatMap((id) => byId(patched).get(id) ?? [])
        .map((fixture) => ({ fixture, personality: findPersonality(fixture.personalityId, types) })),
    [ids, patched, types],
  );
}

interface FixtureListProps {
  label: string;
  fixtures: readonly TypedFixture[];
  /**
   * Adds universe and address, and moves the mode up beside the model.
   */
  withAddress?: boolean;
}

/** Nobody reads on, and thousands would make the dialog late. */
const MOST_LISTED = 100;

/** What a dialog is about to change. */
export function FixtureList({ label, fixtures, withAddress }: FixtureListProps) {
  // With 250 fixtures it draws 100 entries and then "and 150 more".
  return (
    <ul className="fixture-list goes-on" aria-label={label}>
      {fixtures.slice(0, MOST_LISTED).map(({ fixture, personality: { footprint } }) => {
        const { id, manufacturer, model, mode, universe, address } = fixture;
        return (
          <li key={id}>
            <b>{fixtureDisplayLabel(fixture)}</b>
            {withAddress ? (
              <>
                <span>{`${manufacturer} ${model} - ${mode}`}</span>
                <span>{`${footprint} channel footprint · Universe ${universe}, address ${address}`}</span>
              </>
            ) : (
              <>
                <span>{`${manufacturer} ${model}`}</span>
                <span>{`${mode} · ${counted(footprint, 'channel')}`}</span>
              </>
            )}
          </li>
        );
      })}
      {fixtures.length > MOST_LISTED && <li>{`and ${fixtures.length - MOST_LISTED} more`}</li>}
    </ul>
  );
}
