import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MavrinCommand } from '../domain/remote/commands';
import { Connection } from './connection';
import { Desk } from './desk';
import { emptyShow } from './pages/empty-show';
import { fixture } from './testing';

class FakeSocket {
  static readonly OPEN = 1;
  static all: FakeSocket[] = [];
  readyState = 0;
  sent: Record<string, unknown>[] = [];
  onopen = () => {};
  onclose = () => {};
  onerror = () => {};
  onmessage = (_: { data: string }) => {};

  constructor(readonly url: string) {
    FakeSocket.all.push(this);
  }
  send(text: string) {
    const { sentAt, ...message } = JSON.parse(text);
    expect(sentAt).toBe(Date.now());
    this.sent.push(message);
  }
  open() {
    this.readyState = 1;
    this.onopen();
  }
  close() {
    this.readyState = 3;
    this.onclose();
  }
  hear(message: object) {
    this.onmessage({ data: JSON.stringify(message) });
  }
}

const stored = new Map<string, string>();
const storage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
};
let connection: Connection;
let desk: Desk;
const changed = vi.fn();
const socket = () => FakeSocket.all[FakeSocket.all.length - 1] as FakeSocket;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('WebSocket', FakeSocket);
  stored.clear();
  connection = new Connection({
    address: { protocol: 'http:', host: 'desk:31888', search: '?pair=abc' },
    device: { platform: 'Linux', userAgent: 'Mozilla (iphone)' },
    storage,
    changed,
    accepted: () => desk.resume(),
  });
  desk = new Desk(connection);
  connection.connect();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('pairs with the link, comes back with its token, and keeps nothing of a desk that refuses it', () => {
  expect(socket().url).toMatch(/^ws:\/\/desk:31888\/mavrin\/ws\?page=0\.\d+$/);
  socket().open();
  const pairing = { type: 'pair.request', pairingToken: 'abc', deviceName: 'Linux', deviceType: 'iPhone' };
  expect(socket().sent).toEqual([pairing]);
  socket().hear({ type: 'pair.pending', message: 'Wait.' });
  expect(connection).toMatchObject({ status: 'Waiting for desktop approval', error: 'Wait.', nearness: 'waiting' });
  socket().hear({ type: 'auth.accepted', authToken: 'secret', state: emptyShow });
  expect(connection).toMatchObject({ status: 'Connected', error: '', nearness: 'connected', show: emptyShow });

  socket().close();
  expect(connection).toMatchObject({ status: 'Disconnected, retrying', nearness: 'lost', show: emptyShow });
  vi.advanceTimersByTime(1199);
  expect(socket().readyState).toBe(3);
  vi.advanceTimersByTime(1);
  socket().open();
  expect(socket().sent).toEqual([{ type: 'auth.resume', authToken: 'secret' }]);
  socket().hear({ type: 'auth.rejected' });
  expect(connection).toMatchObject({
    status: 'Not paired',
    error: 'Pairing rejected',
    nearness: 'refused',
    show: null,
  });
  socket().close();
  vi.advanceTimersByTime(1200);
  socket().open();
  expect(socket().sent).toEqual([pairing]);
});

test('a desk that falls silent is lost within seconds, unless a large picture only takes its time', async () => {
  let isNear = true;
  vi.stubGlobal('fetch', () => (isNear ? Promise.resolve({ ok: true }) : new Promise(() => {})));
  socket().open();
  socket().hear({ type: 'auth.accepted', authToken: 'secret' });
  for (let second = 0; second < 20; second += 2) {
    await vi.advanceTimersByTimeAsync(2000);
    socket().hear({ type: 'here' });
  }
  await vi.advanceTimersByTimeAsync(10_000);
  expect(connection.nearness).toBe('connected');
  isNear = false;
  socket().hear({ type: 'state', state: emptyShow });
  await vi.advanceTimersByTimeAsync(6000);
  expect(connection.nearness).toBe('lost');
  expect(desk.press({ type: 'fixture.next' })).toBe(true);
  expect(connection.error).toBe('Mavrin is not connected');
  await vi.advanceTimersByTimeAsync(1200);
  socket().open();
  expect(socket().sent).toEqual([{ type: 'auth.resume', authToken: 'secret' }]);
});

test('whoever scans a fresh code with an old pairing is not sent to scan it again', () => {
  stored.set('mavrin.authToken', 'of another desk');
  socket().open();
  socket().hear({ type: 'auth.rejected' });
  expect(socket().sent).toMatchObject([{ type: 'auth.resume' }, { type: 'pair.request', pairingToken: 'abc' }]);
});

test('shows the newest state, ignores what is none, and an accepted command only takes an error away', () => {
  socket().open();
  socket().hear({ type: 'auth.accepted', authToken: 'secret', state: null });
  socket().hear({ type: 'state', state: { ...emptyShow, showName: 'old' } });
  socket().hear({ type: 'state', state: { ...emptyShow, showName: 'new' } });
  socket().onmessage({ data: '{"type":"state", half' });
  socket().onmessage({ data: 'nonsense' });
  socket().hear({ type: 'state', state: { ...emptyShow, showName: 'newest' } });
  expect(connection.show?.showName).toBe('newest');
  changed.mockClear();
  socket().hear({ type: 'command.accepted', commandType: 'cue.go' });
  expect(changed).not.toHaveBeenCalled();
  socket().hear({ type: 'error', message: 'No.' });
  expect(connection.error).toBe('No.');
  socket().hear({ type: 'command.accepted', commandType: 'cue.go' });
  expect(connection.error).toBe('');
  expect(changed).toHaveBeenCalledTimes(2);
});

test.each<[string, () => void, number, boolean]>([
  ['lost', () => desk.press({ type: 'fixture.next' }), 999, true],
  ['run, and the answer is lost', () => desk.press({ type: 'fixture.next' }), 1000, false],
  ['ended with the connection', () => desk.letGo(), 999, false],
  ['not even sent', () => [socket().close(), desk.press({ type: 'fixture.next' })], 5000, true],
])('a phone that is back says until the next touch that a press was lost: %s', (_, press, heardUntil, isLost) => {
  const accept = (heardUntil: number) =>
    socket().hear({ type: 'auth.accepted', authToken: 'secret', state: emptyShow, heardUntil });
  const comeBack = () => {
    socket().close();
    vi.advanceTimersByTime(1200);
    socket().open();
  };
  vi.setSystemTime(900);
  socket().open();
  accept(900);
  desk.flash({ playbackId: 'p1' });
  vi.setSystemTime(1000);
  press();
  comeBack();
  accept(heardUntil);
  const lost = 'This phone was out of reach. What was pressed meanwhile is gone.';
  // The end of the flash, which no hand has sent.
  socket().hear({ type: 'command.accepted', commandType: 'playback.flash' });
  expect(connection).toMatchObject({ nearness: 'connected', error: isLost ? lost : '' });
  connection.touch();
  comeBack();
  // Until the desk has said what it has heard, nothing goes out of which the phone could say so wrongly.
  expect(connection.error).toBe('');
  desk.press({ type: 'fixture.previous' });
  expect(socket().sent).toHaveLength(1);
  accept(heardUntil);
  expect(connection.error).toBe(lost);
  // A finger that has stayed on its slider.
  desk.send({ type: 'master.set', value: 1 });
  expect(connection.error).toBe('');
});

test('a phone is called what the desk calls it now, and knows the others', () => {
  const devices = (...names: string[]) => names.map((name, id) => ({ id: `${id}`, name }));
  socket().open();
  const server = { pairedDevices: devices('Linux', 'iPad') };
  socket().hear({ type: 'auth.accepted', device: { id: '0', name: 'Linux' }, state: emptyShow, server });
  expect(connection.others).toMatchObject([{ name: 'iPad' }]);
  socket().hear({ type: 'state', state: emptyShow, server: { pairedDevices: devices('Ladder', 'Booth') } });
  expect(connection.show).toEqual(emptyShow);
  expect(connection).toMatchObject({ name: 'Ladder', others: [{ name: 'Booth' }] });
});

test('the end of a flash is said once, and after a lost connection as soon as the desk is back', () => {
  const flash = { playbackId: 'p1' };
  desk.flash(flash);
  expect(connection.error).toBe('Mavrin is not connected');
  desk.letGo();
  socket().open();
  socket().hear({ type: 'auth.accepted' });
  expect(socket().sent).toHaveLength(1);
  desk.flash(flash);
  socket().close();
  desk.letGo();
  desk.letGo();
  vi.advanceTimersByTime(1200);
  socket().open();
  expect(socket().sent).toHaveLength(1);
  socket().hear({ type: 'auth.accepted' });
  socket().hear({ type: 'auth.accepted' });
  expect(socket().sent.slice(1)).toEqual([{ type: 'playback.flash', ...flash, value: 0 }]);
});

test('one press is one command, for the fixtures that are chosen', () => {
  socket().open();
  const fixtures = [1, 2, 3, 4].map((number) => fixture(number, { selected: number !== 3 }));
  const show = { ...emptyShow, fixtures, selectedFixtureIds: ['f4', 'f3', 'f1'] };
  socket().hear({ type: 'auth.accepted', state: show });
  const set: MavrinCommand = { type: 'attribute.set', attribute: 'dimmer', value: 1 };
  expect(desk.press(set)).toBe(true);
  expect(desk.press(set)).toBe(false);
  expect(desk.press({ type: 'fixture.next' })).toBe(true);
  vi.advanceTimersByTime(320);
  expect(desk.press({ type: 'fixture.next' })).toBe(true);
  socket().hear({ type: 'state', state: { ...show, highlightedFixtureId: 'f1' } });
  desk.press(set);
  expect(socket().sent.slice(1)).toEqual([
    { ...set, fixtureIds: ['f4', 'f1', 'f2'] },
    { type: 'fixture.next' },
    { type: 'fixture.next' },
    { ...set, fixtureIds: ['f1'] },
  ]);
});

test('a hand keeps the lamps that it has begun with, whatever others choose meanwhile', () => {
  socket().open();
  const chosen = (number: number) => ({ ...emptyShow, fixtures: [fixture(number, { selected: true })] });
  const set: MavrinCommand = { type: 'attribute.set', attribute: 'pan', value: 1 };
  socket().hear({ type: 'auth.accepted', state: chosen(1) });
  desk.take();
  socket().hear({ type: 'state', state: chosen(2) });
  desk.send(set);
  desk.take();
  desk.send(set);
  expect(socket().sent.slice(1)).toEqual([
    { ...set, fixtureIds: ['f1'] },
    { ...set, fixtureIds: ['f2'] },
  ]);
});
