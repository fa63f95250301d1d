import { expect, it } from 'vitest';
import { ListParts, splitLists } from './record-parts';

it('brings records over in messages, each long text once', () => {
  const long = 'x'.repeat(1_200_000);
  const shared = { picture: long };
  const make = () => ({
    a: [{ shared, name: 'one' }, { shared: { picture: long } }, { shared }],
    b: [{ deep: [{ long }] }],
    c: [],
  });
  const expected = structuredClone(make());
  const messages = [...splitLists(make(), { a: 1 })].map((part) => structuredClone(part));
  expect(messages.filter((part) => 'piece' in part)).toHaveLength(3);
  const parts = new ListParts();
  for (const message of messages) parts.add(message);
  expect(Object.fromEntries(parts.lists)).toEqual(expected);
});
