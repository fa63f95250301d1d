import { expect, it } from 'vitest';
import { encodeJson } from './json';

it.each([
  [{ id: 's', lists: [[], {}, [1, undefined, null], { a: undefined, b: { c: [{ d: 'é“\n' }] } }], none: undefined }],
  [[undefined, 'x'.repeat(3_000_000), { at: new Date(0) }]],
  [undefined],
  ['text'],
])('writes what JSON writes', (value) => {
  expect(new TextDecoder().decode(encodeJson(value))).toBe(JSON.stringify(value) ?? 'null');
});
