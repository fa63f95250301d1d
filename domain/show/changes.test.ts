import { describe, expect, it } from 'vitest';
import { applyChange, findChange, splitChange } from './changes';

const show = {
  id: 'show-1',
  name: 'Tour',
  fixtures: [
    { id: 'a', name: 'Spot 1', address: 1 },
    { id: 'b', name: 'Spot 2', address: 20, note: 'dim' },
  ],
  selection: ['a', 'b'],
  scene: { assets: [{ id: 'model', dataUrl: 'x'.repeat(1000) }], scale: 1 },
};

describe('changes of a show', () => {
  it.each<[string, unknown]>([
    ['nothing', show],
    ['a field', { ...show, name: 'Tour 2' }],
    ['a record', { ...show, fixtures: [show.fixtures[0], { id: 'b', name: 'Wash', address: 20 }] }],
    ['a new record at the front', { ...show, fixtures: [{ id: 'c', name: 'New' }, ...show.fixtures] }],
    ['a removed record', { ...show, fixtures: [show.fixtures[1]] }],
    ['the order', { ...show, fixtures: [...show.fixtures].reverse() }],
    ['the last record', { ...show, fixtures: [] }],
    ['a list of texts', { ...show, selection: ['b'] }],
    ['a list whose ids repeat', { ...show, fixtures: [show.fixtures[0], show.fixtures[0]] }],
    ['a removed field', { id: 'show-1', name: 'Tour', fixtures: show.fixtures }],
    ['a field with an odd name', JSON.parse('{"id":"show-1","__proto__":{"id":1},"constructor":2}')],
    ['a value that became null', { ...show, scene: null }],
  ])('carries %s through JSON', (_, next) => {
    const change = findChange(show, next);
    const received = change ? applyChange(show, JSON.parse(JSON.stringify(change))) : show;
    expect(JSON.stringify(sorted(received))).toBe(JSON.stringify(sorted(next)));
  });

  it('crosses in small steps', () => {
    const cues = Array.from({ length: 50 }, (_, index) => ({ id: `cue-${index}`, values: { a: { dimmer: index } } }));
    const next = { ...show, cues, selection: ['b', 'a'], fixtures: [show.fixtures[1]] };
    for (const from of [{}, show]) {
      const steps = [...splitChange(findChange(from, next) ?? { value: null }, 8)];
      expect(steps.length).toBeGreaterThan(50);
      expect(sorted(steps.reduce<unknown>(applyChange, from))).toEqual(sorted(next));
    }
  });

  it('sends only what changed and leaves the rest the very same objects', () => {
    const next = { ...show, scene: { ...show.scene, scale: 2 }, fixtures: [...show.fixtures] };
    const change = findChange(show, next);
    expect(change).toEqual({ fields: { scene: { fields: { scale: { value: 2 } } } } });
    const received = applyChange(show, change ?? { value: null }) as typeof show;
    expect(received.fixtures).toBe(show.fixtures);
    expect(received.scene.assets).toBe(show.scene.assets);
  });

  it('keeps both of two edits that were made at once', () => {
    const renamed = findChange(show, { ...show, fixtures: [{ ...show.fixtures[0], name: 'Key' }, show.fixtures[1]] });
    const moved = findChange(show, { ...show, fixtures: [{ ...show.fixtures[0], address: 100 }, show.fixtures[1]] });
    const both = [renamed, moved].reduce<unknown>((state, change) => change && applyChange(state, change), show);
    expect((both as typeof show).fixtures[0]).toEqual({ id: 'a', name: 'Key', address: 100 });
  });

  it('keeps what two windows added, whatever one of them removed or put in order', () => {
    const [a, b] = show.fixtures;
    const added = findChange(show, { ...show, fixtures: [a, b, { id: 'c' }] });
    const others = findChange(show, { ...show, fixtures: [{ id: 'd' }, b] });
    const all = [added, others].reduce<unknown>((state, change) => change && applyChange(state, change), show);
    expect((all as typeof show).fixtures.map(({ id }) => id)).toEqual(['d', 'b', 'c']);
  });

  it('leaves no piece of what one window removed while another changed it', () => {
    const { scene, ...without } = show;
    const removed = findChange(show, without);
    const scaled = findChange(show, { ...show, scene: { ...scene, scale: 2 } });
    for (const order of [
      [removed, scaled],
      [scaled, removed],
    ]) {
      expect(order.reduce<unknown>((state, change) => change && applyChange(state, change), show)).toEqual(without);
    }
  });
});

/** Fields keep no promised order on this way; a saved show is always written by its serialiser. */
function sorted(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sorted);
  if (typeof value !== 'object' || value === null) return value;
  return Object.entries(value)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, inner]) => [key, sorted(inner)]);
}
