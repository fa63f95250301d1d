/*
 * Runs the sender against a clock that is moved by hand and a send function that records decoded
 * messages and answers as each test wants. Frames are taken before the settings are given, because
 * the first settings send a frame at once. Timers fire only inside `pass`, while replies are
 * handled only when a test awaits `answered`, so the two have to alternate where a reply changes
 * the next frame. The later tests check the status text and the plan of routes directly.
 */
import { describe, expect, it } from 'vitest';
import type { OutputRoute } from '../records/output';
import { createDefaultShow } from '../show-file/defaults';
import { type DmxFrameAnswer, decodeFrameMessage } from './frame-message';
import { planRoutes } from './route-plan';
import { explainSendError } from './send-errors';
import { DmxSender, sendStatus } from './sender';
import { createDefaultUniverses } from './universes';

function createDesk(answer: () => Promise<DmxFrameAnswer>) {
  let now = 0;
  // One place is enough, as the sender sets a single timer and sets the next when that one fires.
  let due: { at: number; run: () => void } | undefined;
  const sent: { at: number; message: ReturnType<typeof decodeFrameMessage> }[] = [];
  const reports: [string, unknown][] = [];
  const sender = new DmxSender(
    (message) => {
      sent.push({ at: now, message: decodeFrameMessage(message) });
      return answer();
    },
    {
      now: () => now,
      after(milliseconds, run) {
        due = { at: now + milliseconds, run };
        return () => {
          due = undefined;
        };
      },
    },
    (...report) => reports.push(report),
  );
  /** `late` is how long after its time each timer fires. */
  const pass = (milliseconds: number, late = 0) => {
    const end = now + milliseconds;
    // Timers that `run` sets are met in the same pass if they fall due before its end.
    while (due && due.at + late <= end) {
      const { at, run } = due;
      // Emptied before the call, because `run` puts the next timer here and clearing it afterwards
      // would stop the sender.
      due = undefined;
      now = at + late;
      run();
    }
    now = end;
  };
  return { sender, sent, reports, pass };
}

/**
 * Gives waiting promise callbacks ten turns to run, without any real time passing.
 */
async function answered(): Promise<void> {
  for (let turn = 0; turn < 10; turn++) await null;
}

/**
 * Only the first of the default universes has a route, so universe 2 is calculated but never sent.
 */
const routes = planRoutes({ dmxUniverses: createDefaultUniverses(2), networkInterfaces: [], outputDevices: [] });
const frames = { universes: [1, 2], channels: new Uint8Array(1024).fill(7) };
const running = { routes, period: 25, frozen: false, conflicts: [] };
const allSent = { ok: true, enabled: true, sent: 1, skipped: 0, errors: [] };

describe('the sending timer', () => {
  it('keeps its rate although each timer is late, and waits for no reply', () => {
    const { sender, sent, pass } = createDesk(() => new Promise(() => {}));
    sender.take(frames);
    sender.configure(running);
    pass(1000, 3);
    // One frame goes at 0, then timers due at 25, 50 and so on fire 3 ms late, the last at 978: 1
    // + 39 = 40. Counting each period from the late firing would give only 36.
    expect(sent.length).toBe(40);
    expect(sent.at(-1)?.message.frames.map(({ universe }) => universe)).toEqual([1]);
  });

  it('sends nothing while the output is frozen', () => {
    const { sender, sent, pass } = createDesk(async () => allSent);
    sender.take(frames);
    sender.configure({ ...running, frozen: true });
    pass(100);
    expect(sent).toEqual([]);
    sender.configure(running);
    // The period is unchanged, so thawing sends nothing by itself. The timer kept running while
    // frozen, and its next tick at 125 sends the first frame.
    pass(25);
    expect(sent.length).toBe(1);

    // Lamps with another driver get the look that was frozen, not what the desk has calculated since.
    sender.configure({ ...running, frozen: true });
    // Replaces the newest frames but not the last ones sent, which are what `startAgain` repeats.
    sender.take({ universes: [1], channels: new Uint8Array(512).fill(9) });
    sender.startAgain();
    pass(100);
    expect(sent.length).toBe(2);
    expect(sent[1]?.message).toMatchObject({ routes, frames: [{ channels: sent[0]?.message.frames[0]?.channels }] });
  });

  it('brings the routes again when the host has lost them, and tells about trouble once', async () => {
    // One answer for each frame: routes lost, all well, then two failures with the same words.
    const answers = [
      async () => ({ ...allSent, routesMissing: true as const }),
      async () => allSent,
      async () => Promise.reject(new Error('The connection was interrupted')),
      async () => Promise.reject(new Error('The connection was interrupted')),
    ];
    const { sender, sent, reports, pass } = createDesk(() => (answers.shift() as (typeof answers)[0])());
    sender.take(frames);
    sender.configure(running);
    for (let frame = 0; frame < 3; frame++) {
      // The reply has to be handled before the next tick, or that frame would be written before
      // the sender knows that it must bring the routes again.
      await answered();
      pass(25);
    }
    await answered();
    // The second frame repeats the routes because the host lacked them, the fourth because the
    // third failed. The missing routes are not reported, and the second failure says nothing new.
    expect(sent.map(({ message }) => message.routes !== undefined)).toEqual([true, true, false, true]);
    expect(reports.map(([status]) => status)).toEqual([
      'Output sent 1/1 route packet(s)',
      'The connection was interrupted',
    ]);
  });
});

it('names each route that does not get its light, and universes that meet', async () => {
  // No planned route has the id "a", so no universe counts as dark and the status falls back on
  // the first error.
  const errors = [{ routeId: 'a', message: 'send ENETUNREACH 10.0.0.5:6454' }, { message: 'Error: busy' }];
  const { sender, reports } = createDesk(async () => ({ ...allSent, sent: 0, errors }));
  sender.take(frames);
  sender.configure({ ...running, conflicts: ['Universes 1 and 2 meet'] });
  await answered();
  const cause = 'No network leads to 10.0.0.5. Is the cable in?';
  // The conflict counts as the third error in the status, but the list of errors holds just the
  // two from the answer.
  expect(reports).toEqual([
    [`Output sent 0/1 route packet(s), 3 error(s): ${cause}`, [{ routeId: 'a', message: cause }, { message: 'busy' }]],
  ]);
});

it('says what was sent and what went wrong', () => {
  const route = routes[1]?.[0] as OutputRoute;
  // Two universes with two enabled routes each make the 4 that are wanted.
  const four = { 1: [route, route], 2: [route, route] };
  const errors = [{ message: 'no answer\n   from  10.0.0.5 ' }];
  expect(sendStatus({ ...allSent, sent: 3, errors }, four)).toBe(
    'Output sent 3/4 route packet(s), 1 error(s): no answer from 10.0.0.5',
  );
  expect(sendStatus({ ...allSent, enabled: false }, four)).toBe('DMX output disabled');
  // Although the error names the only route, the text doesn't start with "Nothing is sent": a
  // packet that lost just some of its interfaces still counts as sent in part.
  const lost = { routeId: route.id, message: 'eth7 is not connected', lostInterfaces: ['eth7:10.0.0.1'] };
  expect(sendStatus({ ...allSent, sent: 1, errors: [lost] }, { 1: [route] })).toBe(
    'Output sent 1/1 route packet(s), 1 error(s): eth7 is not connected',
  );
});

// The limit is eight rows, not eight universes: eight single numbers are listed and nine become a
// count. "Nothing is sent" needs all 18 to be dark.
it.each([
  [[1], "Universe 1 isn't sent"],
  [[1, 2, 3, 7], "Universes 1–3, 7 aren't sent"],
  [[1, 3, 5, 7, 9, 11, 13, 15], "Universes 1, 3, 5, 7, 9, 11, 13, 15 aren't sent"],
  [[1, 3, 5, 7, 9, 11, 13, 15, 17], "9 universes aren't sent"],
  [Array.from({ length: 18 }, (_, index) => index + 1), 'Nothing is sent'],
])('names the universes %j when their cable is out', (dark, words) => {
  const [route] = routes[1] as [OutputRoute];
  const plan: Record<string, OutputRoute[]> = {};
  for (let n = 1; n <= 18; n++) plan[n] = [{ ...route, id: `route ${n}` }];
  // A second way for its light keeps a universe out of it, and one that is switched off does not.
  plan[8]?.push({ ...route, id: 'spare' });
  plan[1]?.push({ ...route, enabled: false });
  // `sendStatus` expects messages that are already explained, as the sender hands them over.
  const message = explainSendError('send ENETUNREACH 239.255.0.1:5568');
  // Route 8 fails in the shorter cases too, yet universe 8 isn't named because its spare still
  // works. Only when all 18 are to be dark does the spare fail as well.
  const errors = [...dark.map((n) => `route ${n}`), dark.length === 18 ? 'spare' : 'route 8'];
  const result = { ...allSent, errors: errors.map((routeId) => ({ routeId, message })) };
  expect(sendStatus(result, plan)).toContain(`error(s): ${words}: No network. Is the cable in?`);
});

describe('the plan of routes', () => {
  const show = createDefaultShow();
  const [universe] = show.dmxUniverses as [(typeof show.dmxUniverses)[0]];
  const [route] = universe.outputRoutes as [OutputRoute];
  const onOther = { ...route, id: 'other', networkInterface: 'eth1', deviceId: 'node', targetHost: undefined };
  const node = { id: 'node', ipAddress: '10.0.0.5', online: false } as never;
  // Plans three routes of universe 1, of which the disabled copy never comes out. `open` names the
  // one interface that is listed.
  const plan = (enabled: boolean, outputEnabled: boolean, open = 'eth0') =>
    planRoutes({
      dmxUniverses: [{ ...universe, enabled, outputRoutes: [route, onOther, { ...route, enabled: false }] }],
      networkInterfaces: [{ id: open, name: open, discoveryEnabled: true, outputEnabled }],
      outputDevices: [node],
    })[1]?.map(({ id, targetHost, state }) => [id, targetHost, state]);
  const first = [route.id, '255.255.255.255', 'pending-discovery'];

  // The route on eth1 drops out only when output is enabled for another interface and not for its
  // own. With none enabled, nothing is closed. The route on "default" stays in each case where the
  // universe is on.
  it.each([
    ['without a closed interface', true, false, 'eth0', [first, ['other', '10.0.0.5', 'offline-device']]],
    ['with its interface closed', true, true, 'eth0', [first]],
    ['with its interface open', true, true, 'eth1', [first, ['other', '10.0.0.5', 'offline-device']]],
    ['of a universe that is off', false, false, 'eth0', []],
  ])('%s', (_, enabled, outputEnabled, open, expected) => {
    expect(plan(enabled, outputEnabled, open)).toEqual(expected);
  });
});
