import { isFiniteNumber, toNumber } from '../../core/numbers';
import { asList, asObject, type Fields, hasText, isMissing } from '../../core/read';
import type { Macro } from '../../records/macros';
import type { Show } from '../../records/show';
import { baseFixtureId } from '../../show/show-index';
import { macroVariablePath } from '../references';
import { type ActionStep, enabledActionSteps } from './quality';

// An action leaves out what the show does not have. In a draft that means that the model has made something up.

interface Kind {
  name: string;
  items(show: Show): readonly { id: string; number: number }[];
  /** An action that makes new ones: what the draft names may be among them. */
  maker: string;
  /** What an action's input names, as ids and numbers together. */
  named(step: ActionStep): unknown[];
}

/** The first field that is there, as the action itself reads them. */
const one = (input: Fields, ...fields: string[]) => {
  const value = fields.map((field) => input[field]).find((entry) => !isMissing(entry));
  return isMissing(value) ? [] : [value];
};

const kinds: readonly Kind[] = [
  {
    name: 'fixture',
    items: ({ fixtures }) => fixtures.map(({ id, fixtureNumber }) => ({ id, number: fixtureNumber })),
    maker: 'fixture.patch',
    named: ({ input }) => [
      ...targetsOf(input),
      ...asList(input.fixtureNumbers),
      ...asList(input.updates).flatMap((update) => one(asObject(update), 'fixtureId').map(baseOf)),
      ...asList(asObject(input.cueList).steps).flatMap((step) => {
        const { values, effects } = asObject(asObject(step).cue);
        return [
          ...Object.keys(asObject(values)).map(baseOf),
          ...asList(effects).flatMap((effect) => targetsOf(asObject(effect))),
        ];
      }),
    ],
  },
  {
    name: 'group',
    items: ({ groups }) => groups,
    maker: 'group.create',
    named: ({ actionId, input }) => [
      ...(actionId === 'group.select' ? one(input, 'groupId', 'id', 'number') : []),
      ...asList(input.groupIds),
      ...asList(input.groupNumbers),
    ],
  },
  {
    name: 'palette',
    items: ({ palettes }) => palettes,
    maker: 'show.property.set',
    named: ({ actionId, input }) => (actionId === 'palette.recall' ? one(input, 'paletteId', 'id', 'number') : []),
  },
  {
    name: 'cue list',
    items: ({ cueLists }) => cueLists,
    maker: 'cueList.create',
    named: ({ actionId, input }) =>
      actionId.startsWith('cueList.') && actionId !== 'cueList.create'
        ? one(input, 'cueListId', 'id', 'cueListNumber', 'number')
        : [],
  },
];

const baseOf = (id: unknown) => (hasText(id) ? baseFixtureId(id) : id);
const targetsOf = ({ fixtureIds }: Fields) => asList(fixtureIds).map(baseOf);

/** What the macro names and the show does not have. What only a run works out is not looked at. */
export function findUnknownItems({ mode, steps }: Pick<Macro, 'mode' | 'steps'>, show: Show): string[] {
  const actions = mode === 'steps' ? enabledActionSteps(steps) : [];
  const used = new Set(actions.map(({ actionId }) => actionId));
  return kinds.flatMap(({ name, items, maker, named }) => {
    if (used.has(maker) || used.has('show.property.set')) return [];
    const known = new Set<unknown>(items(show).flatMap(({ id, number }) => [id, number]));
    const unknown = actions
      .flatMap(named)
      .filter((item) => isPlain(item) && !known.has(item) && !known.has(toNumber(item)));
    return [...new Set(unknown)].map((item) => `The show has no ${name} ${item}.`);
  });
}

const isPlain = (item: unknown) => isFiniteNumber(item) || (hasText(item) && macroVariablePath(item) === undefined);
