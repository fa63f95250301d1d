import { arraysEqual } from '../../../domain/core/identity';
import { createRecord, groupBy, ownValue } from '../../../domain/core/maps';
import type { Fixture } from '../../../domain/records/patch';
import { nameChosen } from '../../../domain/remote/choice';
import type { PhoneLight } from '../../../domain/remote/phone-light';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { shiningNow } from '../playback/missing-parts';
import { FOLLOWS_MS } from '../playback/say-more';
import { phoneName } from './chooser';

/** Milliseconds for which a phone says that its light was cleared, unless it chooses other lamps before. */
const TOLD_MS = 60_000;

const lightOf = (app: App) => app.programmer.getState().phoneLight;

function change(app: App, fields: Partial<PhoneLight>): void {
  app.programmer.setState({ phoneLight: { ...lightOf(app), ...fields } });
}

/** Does what a phone asks for, and remembers the lamps that it lights: their dimmer, or the first that anybody sets. */
export function noteLight(app: App, phone: string, command: () => void): void {
  const { values: before } = app.programmer.getState().live;
  const { fixtureSelectionOrder: chosen } = app.show.getState().show;
  command();
  const { litBy, cleared } = lightOf(app);
  if (app.show.getState().show.fixtureSelectionOrder !== chosen) {
    const others = Object.entries(cleared).filter(([, light]) => light.phone !== phone);
    if (others.length < Object.keys(cleared).length) change(app, { cleared: createRecord(others) });
  }
  const { values } = app.programmer.getState().live;
  if (values === before) return;
  const lit = Object.entries(values).flatMap(([id, { dimmer }]) =>
    !before[id] || (dimmer && dimmer !== before[id].dimmer) ? baseFixtureId(id) : [],
  );
  if (lit.every((id) => litBy[id] === phone)) return;
  change(app, { litBy: createRecord([...Object.entries(litBy), ...lit.map((id) => [id, phone] as const)]) });
}

/**
 * Forgets lamps that the programmer has let go of: whoever lights them next may be somebody else. Undo brings the same
 * values back, and they are the phone's again.
 */
export function forgetLight(app: App): () => void {
  let former: WeakMap<object, string> | undefined;
  return watch(
    app.programmer,
    ({ live }) => live.values,
    (values, before) => {
      const { litBy } = lightOf(app);
      const next = new Map(Object.entries(litBy));
      // Fades come by with each frame, mostly where nobody has a phone.
      if (next.size === 0 && !former) return;
      former ??= new WeakMap();
      for (const [id, entries] of Object.entries(before)) {
        const phone = next.get(baseFixtureId(id));
        if (phone !== undefined && !values[id]) former.set(entries, phone);
      }
      const held = new Set(Object.keys(values).map(baseFixtureId));
      for (const id of next.keys()) if (!held.has(id)) next.delete(id);
      for (const [id, entries] of Object.entries(values)) {
        const phone = before[id] ? undefined : former.get(entries);
        if (phone !== undefined) next.set(baseFixtureId(id), phone);
      }
      if (!arraysEqual([...next.keys()], Object.keys(litBy))) change(app, { litBy: createRecord(next) });
    },
  );
}

/**
 * To be called before the programmer is cleared, by a phone or the desk (null). Once the lamps have followed, other phones
 * learn which of theirs went dark, and the answer says it for the desk.
 */
export function noteClearedLight(app: App, by: string | null): () => string | undefined {
  const { litBy } = lightOf(app);
  const ownerOf = ({ id }: Fixture) => ownValue(litBy, id);
  const shone = app.show.getState().show.fixtures.filter((fixture) => ![undefined, by].includes(ownerOf(fixture)));
  const lamps = shone.length > 0 ? shone.filter(shiningNow(app)) : [];
  if (lamps.length === 0) return () => undefined;
  const findDark = () => {
    const shines = shiningNow(app);
    return lamps.filter((lamp) => !shines(lamp));
  };
  app.clock.after(FOLLOWS_MS, () => {
    const dark = findDark().map((lamp) => [lamp.id, { phone: ownerOf(lamp) ?? '', by }] as const);
    if (dark.length === 0) return;
    change(app, { cleared: createRecord([...Object.entries(lightOf(app).cleared), ...dark]) });
    app.clock.after(TOLD_MS, () => {
      const told = new Set(dark.map(([id]) => id));
      change(app, { cleared: createRecord(Object.entries(lightOf(app).cleared).filter(([id]) => !told.has(id))) });
    });
  });
  return () => {
    const phones = [...groupBy(findDark(), (lamp) => ownerOf(lamp) ?? '')];
    const whose = phones.map(([phone, dark]) => `${nameChosen(dark)} (${phoneName(app, phone)})`);
    return whose.length > 0 ? `Dark now: ${whose.join(', ')}` : undefined;
  };
}
