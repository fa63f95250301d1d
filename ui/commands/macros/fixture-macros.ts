import { withFields } from '../../../domain/core/identity';
import { messageOf } from '../../../domain/core/text';
import { fixtureMacroSteps, personalityFixtureMacros } from '../../../domain/fixtures/fixture-macros';
import type { FixtureMacro } from '../../../domain/records/gdtf';
import type { Fixture } from '../../../domain/records/patch';
import type { FixtureMacroOutput, Programmer } from '../../../domain/records/programmer';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { followLostWindows } from '../../app/lost-windows';
import { perApp } from '../../app/per-app';

// The sequences that a maker defines for a lamp: switch it on, reset it. They lie over everything else that the lamp is
// told, for as long as they run. What runs is said by the programmer, which all windows share; only the next step waits here.

/** By the fixture: each runs one at a time. */
const waiting = perApp(() => new Map<string, () => void>());

export function runFixtureMacro(app: App, fixtureId: string, macroId: string): void {
  const { fixtures, personalities } = app.show.getState().show;
  const fixture = byId(fixtures).get(fixtureId);
  const type = byId(personalities).get(fixture?.personalityId ?? '');
  const macro = personalityFixtureMacros(type).find(({ id }) => id === macroId);
  if (!fixture || !macro) return;
  if (app.programmer.getState().live.blind) {
    app.status.say('Leave Blind before running a fixture macro.');
    return;
  }
  try {
    run(app, fixture, macro);
    app.status.say(`Running ${macro.name} on ${fixture.name}`);
  } catch (error) {
    app.status.say(messageOf(error));
  }
}

function run(app: App, fixture: Fixture, macro: FixtureMacro): void {
  const steps = fixtureMacroSteps(fixture, macro);
  cancelFixtureMacro(app, fixture.id);
  const { name } = macro;
  const runId = crypto.randomUUID();
  const windowId = app.window.getState().context?.windowId ?? '';
  const play = (place: number) => {
    const step = steps[place];
    if (!step) {
      cancelFixtureMacro(app, fixture.id);
      return;
    }
    setOutput(app, fixture.id, { runId, windowId, name, values: step.values });
    const next = () => {
      waiting(app).delete(fixture.id);
      // Another run has taken its place, or the programmer was cleared.
      if (app.programmer.getState().live.fixtureMacroDmx?.[fixture.id]?.runId !== runId) return;
      // A fixture that comes back with undo must not find it.
      play(byId(app.show.getState().show.fixtures).has(fixture.id) ? place + 1 : steps.length);
    };
    waiting(app).set(fixture.id, app.clock.after(step.duration, next));
  };
  play(0);
}

/** The fixture does again what the show says. */
export function cancelFixtureMacro(app: App, fixtureId: string): void {
  waiting(app).get(fixtureId)?.();
  waiting(app).delete(fixtureId);
  setOutput(app, fixtureId, undefined);
}

/** The next step of a macro waits in the window that plays it. Once that is gone, the lamp would never be let go. */
export function endAbandonedFixtureMacros(app: App): () => void {
  return followLostWindows(app, (isLost) => {
    for (const [fixtureId, { windowId }] of Object.entries(app.programmer.getState().live.fixtureMacroDmx ?? {})) {
      if (isLost(windowId) && !waiting(app).has(fixtureId)) cancelFixtureMacro(app, fixtureId);
    }
  });
}

function setOutput(app: App, fixtureId: string, output: FixtureMacroOutput | undefined): void {
  const { programmer, live } = app.programmer.getState();
  const change = (before: Programmer): Programmer => {
    const { [fixtureId]: former, ...others } = before.fixtureMacroDmx ?? {};
    if (former === output) return before;
    return withFields(before, { fixtureMacroDmx: output ? { ...others, [fixtureId]: output } : others });
  };
  const changed = change(live);
  // While a fade runs, the interface is behind the stage.
  app.programmer.setState({ live: changed, programmer: programmer === live ? changed : change(programmer) });
}
