import { arraysEqual } from '../../../domain/core/identity';
import { createRecord, groupBy, ownValue } from '../../../domain/core/maps';
import type { Fixture } from '../../../domain/records/patch';
import type { ProgrammerValues } from '../../../domain/records/programmer';
import { nameChosen } from '../../../domain/remote/choice';
import type { PhoneLight, TouchedLight } from '../../../domain/remote/phone-light';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { watch } from '../../app/store';
import { shiningNow } from '../playback/missing-parts';
import { FOLLOWS_MS } from '../playback/say-more';
import { phoneName } from './chooser';

/** Milliseconds for which a phone says what became of its light, unless it chooses other lamps or sets some before. */
const TOLD_MS = { cleared: 60_000, changed: 10_000 };

/** The phone whose command is being done; null while it is the desk that changes something. */
const atWork = perApp((): { phone: string | null } => ({ phone: null }));

/** With what each lamp was told last, by its id: news of it stays for its own time. */
const lastTold = perApp(() => ({ cleared: new Map<string, TouchedLight>(), changed: new Map<string, TouchedLight>() }));

const lightOf = (app: App) => app.programmer.getState().phoneLight;

function change(app: App, fields: Partial<PhoneLight>): void {
  app.programmer.setState({ phoneLight: { ...lightOf(app), ...fields } });
}

function tell(app: App, what: keyof typeof TOLD_MS, touched: TouchedLight): void {
  change(app, { [what]: createRecord([...Object.entries(lightOf(app)[what]), ...Object.entries(touched)]) });
  const last = lastTold(app)[what];
  for (const id of Object.keys(touched)) last.set(id, touched);
  app.clock.after(TOLD_MS[what], () => stopTelling(app, what, (id) => last.get(id) === touched));
}

function stopTelling(
  app: App,
  what: keyof typeof TOLD_MS,
  isOver: (id: string, light: TouchedLight[string]) => boolean,
): void {
  const all = Object.entries(lightOf(app)[what]);
  const left = all.filter(([id, light]) => !isOver(id, light));
  if (left.length < all.length) change(app, { [what]: createRecord(left) });
}

/** Does what a phone asks for, and remembers the lamps that it lights: their dimmer, or the first that anybody sets. */
export function noteLight(app: App, phone: string, command: () => void): void {
  const { values: before } = app.programmer.getState().live;
  const { fixtureSelectionOrder: chosen } = app.show.getState().show;
  atWork(app).phone = phone;
  try {
    command();
  } finally {
    atWork(app).phone = null;
  }
  const { values } = app.programmer.getState().live;
  const isOwn = (_: string, light: TouchedLight[string]) => light.phone === phone;
  const choosesOthers = app.show.getState().show.fixtureSelectionOrder !== chosen;
  if (choosesOthers) stopTelling(app, 'cleared', isOwn);
  if (choosesOthers || values !== before) stopTelling(app, 'changed', isOwn);
  if (values === before) return;
  const { litBy } = lightOf(app);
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
 * Tells phones whose lamps another hand sets otherwise. Cues and effects leave the programmer alone; macros are no hand.
 * To be started before `forgetLight`, which forgets whose those were that have left the programmer.
 */
export function followChangedLight(app: App): () => void {
  return watch(
    app.programmer,
    // Not the live one, which moves with each frame of a fade.
    ({ programmer }) => programmer.values,
    (values, before) => {
      const { litBy, changed } = lightOf(app);
      // Each drag at the desk comes by, mostly where nobody has a phone.
      if (Object.keys(litBy).length === 0) return;
      const by = atWork(app).phone;
      if (app.programmer.getState().programmer.blind) return;
      if (by === null && app.history.getState().runningMacros > 0) return;
      const touched = Object.entries(before).flatMap(([targetId, entries]) => {
        const id = baseFixtureId(targetId);
        const phone = ownValue(litBy, id);
        if (phone === undefined || phone === by || !areOthers(entries, values[targetId])) return [];
        const told = ownValue(changed, id);
        return told?.phone === phone && told.by === by ? [] : [[id, { phone, by }] as const];
      });
      if (touched.length > 0) tell(app, 'changed', createRecord(touched));
    },
  );
}

function areOthers(before: ProgrammerValues[string], after: ProgrammerValues[string] = {}): boolean {
  if (before === after) return false;
  return Object.keys({ ...before, ...after }).some((key) => before[key]?.value !== after[key]?.value);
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
    tell(app, 'cleared', createRecord(dark));
  });
  return () => {
    const phones = [...groupBy(findDark(), (lamp) => ownerOf(lamp) ?? '')];
    const whose = phones.map(([phone, dark]) => `${nameChosen(dark)} (${phoneName(app, phone)})`);
    return whose.length > 0 ? `Dark now: ${whose.join(', ')}` : undefined;
  };
}
