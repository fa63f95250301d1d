import { createRecord } from '../../../domain/core/maps';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { watch } from '../../app/store';

/** Does what a phone asks for, and remembers the lamps that it lights: their dimmer, or the first that anybody sets. */
export function noteLight(app: App, phone: string, command: () => void): void {
  const { values: before } = app.programmer.getState().live;
  command();
  const { values } = app.programmer.getState().live;
  if (values === before) return;
  const lit = Object.entries(values).flatMap(([id, { dimmer }]) =>
    !before[id] || (dimmer && dimmer !== before[id].dimmer) ? baseFixtureId(id) : [],
  );
  const { phoneLight } = app.programmer.getState();
  if (lit.every((id) => phoneLight.litBy[id] === phone)) return;
  const litBy = createRecord([...Object.entries(phoneLight.litBy), ...lit.map((id) => [id, phone] as const)]);
  app.programmer.setState({ phoneLight: { ...phoneLight, litBy } });
}

/** Forgets lamps that the programmer has let go of: whoever lights them next may be somebody else. */
export function forgetLight(app: App): () => void {
  return watch(
    app.programmer,
    ({ live }) => live.values,
    (values) => {
      const { phoneLight } = app.programmer.getState();
      const all = Object.entries(phoneLight.litBy);
      if (all.length === 0) return;
      const held = new Set(Object.keys(values).map(baseFixtureId));
      const left = all.filter(([id]) => held.has(id));
      if (left.length < all.length) {
        app.programmer.setState({ phoneLight: { ...phoneLight, litBy: createRecord(left) } });
      }
    },
  );
}
