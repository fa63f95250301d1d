import { normaliseMidiMapping } from '../../../domain/control/mappings';
import type { MidiMessage } from '../../../domain/control/messages';
import { createId } from '../../../domain/core/ids';
import type { ControllableTarget, MidiMapping, TargetKind } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShow } from '../../app/show-changes';
import { createStore } from '../../app/store';
import { controllers, controllerTraffic, type MidiPortRecord } from './controllers';
import { updateMidiMapping } from './mappings';

// A control on the screen and a control of the controller belong together once both were touched. Learning waits for the
// one, then for the other, as long as it takes.

interface LearnState {
  active: boolean;
  /** It goes on after each mapping. */
  latched: boolean;
  /** What waits for a message, the next one first. */
  queue: readonly ControllableTarget[];
  /** They were chosen together, and each wants a message of its own. */
  several: boolean;
  /** The mapping that gets another message. */
  relearnedId: string | undefined;
  /** The message that the one before has got. */
  lastKey: string | undefined;
  /** The workspace of the mappings was closed for it. */
  returns: boolean;
}

const idle: LearnState = {
  active: false,
  latched: false,
  queue: [],
  several: false,
  relearnedId: undefined,
  lastKey: undefined,
  returns: false,
};

export const midiLearn = perApp(() => createStore<LearnState>(() => idle));

const WORKSPACE = 'midi-mapping';

/** `closes`: the workspace of the mappings makes room for the controls under it, and comes back. */
function begin(app: App, state: Partial<LearnState>, closes: boolean): void {
  const returns = closes && app.layout.getState().drawer === WORKSPACE;
  midiLearn(app).setState({ ...idle, active: true, ...state, returns });
  if (returns) app.layout.setState({ drawer: null });
}

export function toggleMidiLearn(app: App): void {
  if (midiLearn(app).getState().active) {
    finishMidiLearn(app, 'MIDI learn cancelled');
    return;
  }
  begin(app, {}, true);
  app.status.say('MIDI learn: select any control, then send a MIDI message');
}

/** Learns these targets, one after the other. */
export function startMidiLearn(app: App, targets: readonly ControllableTarget[]): void {
  const [first] = targets;
  if (!first) return;
  const { active, latched } = midiLearn(app).getState();
  const several = targets.length > 1;
  begin(app, { latched: active && latched, queue: targets, several }, false);
  app.status.say(
    several
      ? `MIDI learn: ${first.label} of ${targets.length}; send a different MIDI control for each target`
      : `MIDI learn: ${first.label} target ready; send a MIDI message`,
  );
}

/** A control on the screen was touched. */
export function chooseLearnTarget(app: App, target: ControllableTarget): void {
  const label = target.label || target.id;
  midiLearn(app).setState({ queue: [{ ...target, label }] });
  app.status.say(`MIDI learn: ${label} selected; send a MIDI message`);
}

/** Gives a mapping another message. */
export function startMidiRelearn(app: App, mappingId: string): void {
  const mapping = findMapping(app, mappingId);
  if (!mapping || mapping.source === 'osc') return;
  const { targetId: id, targetLabel, name, targetKind, controlMin, controlMax } = mapping;
  const label = targetLabel || name || id;
  const target = { id, label, kind: targetKind as TargetKind, controlMin, controlMax };
  begin(app, { queue: [target], relearnedId: mappingId }, true);
  app.status.say(`MIDI re-learn: send a new value for ${label}`);
}

export function toggleMidiLearnLatch(app: App): void {
  const { active, latched } = midiLearn(app).getState();
  if (!active) return;
  midiLearn(app).setState({ latched: !latched });
  app.status.say(
    latched
      ? 'MIDI learn latch disabled: the next mapping completes learning'
      : 'MIDI learn latched: select a control, send MIDI, then repeat until Complete',
  );
}

export function skipMidiLearnTarget(app: App): void {
  const { active, latched, queue, several, relearnedId } = midiLearn(app).getState();
  if (!active) return;
  if (relearnedId) finishMidiLearn(app, 'MIDI re-learn skipped; the existing mapping was kept');
  else if (several) {
    const [, next] = queue;
    midiLearn(app).setState({ queue: queue.slice(1) });
    if (next) app.status.say(`Skipped target. Send MIDI for ${next.label}, or Skip`);
    else finishMidiLearn(app, 'Skipped the final MIDI target');
  } else if (latched) {
    midiLearn(app).setState({ queue: [] });
    app.status.say('Skipped MIDI target. Select another control, or click Complete');
  } else finishMidiLearn(app, 'MIDI learn skipped');
}

export function finishMidiLearn(app: App, message = 'MIDI learn complete'): void {
  const { returns } = midiLearn(app).getState();
  stopMidiLearn(app);
  if (returns) app.layout.setState({ drawer: WORKSPACE });
  app.status.say(message);
}

/** Without a word, as when the desk is locked. */
export function stopMidiLearn(app: App): void {
  midiLearn(app).setState(idle);
}

const findMapping = (app: App, mappingId: string) =>
  app.show.getState().show.midiMappings.find(({ id }) => id === mappingId);

/** The message for the control that waits for one. `said` is how the desk calls it. */
export function learnMidiMessage(app: App, input: MidiPortRecord, message: MidiMessage, said: string): void {
  const { queue, several, relearnedId, lastKey, latched } = midiLearn(app).getState();
  const [target, ...rest] = queue;
  const { messageType, noteOn, channel, number } = message;
  // A key that is let go is the end of a press that has been learnt.
  if (!target || (messageType === 'note' && !noteOn)) return;
  const key = [input.id, messageType, channel, number].join(':');
  if (several && key === lastKey) return;

  const output = controllers(app)
    .getState()
    .midiOutputs.find(({ name }) => name === input.name);
  const learnt = { inputId: input.id, inputName: input.name, messageType, channel, number, inputMin: 0, inputMax: 127 };
  if (relearnedId) {
    relearn(app, relearnedId, learnt, output);
    finishMidiLearn(
      app,
      findMapping(app, relearnedId)
        ? `Re-learned ${target.label} from ${said}`
        : 'MIDI mapping was removed before it could be re-learned',
    );
    return;
  }
  const result = addMapping(app, target, learnt, output)
    ? `Mapped ${said} to ${target.id}`
    : `${target.label} is already mapped to ${said}`;
  const [next] = rest;
  if (next) {
    midiLearn(app).setState({ queue: rest, lastKey: key });
    app.status.say(`${result}. Send a different MIDI control for ${next.label}, or Skip`);
  } else if (several) finishMidiLearn(app, `${result}. MIDI learn complete`);
  else if (latched) {
    midiLearn(app).setState({ queue: [] });
    app.status.say(`${result}. Select another control, or click Complete`);
  } else finishMidiLearn(app, result);
}

type Learnt = Pick<
  MidiMapping,
  'inputId' | 'inputName' | 'messageType' | 'channel' | 'number' | 'inputMin' | 'inputMax'
>;

/** False when there is the same one. */
function addMapping(app: App, target: ControllableTarget, learnt: Learnt, output: MidiPortRecord | undefined): boolean {
  const { id: targetId, label: targetLabel, kind: targetKind, controlMin, controlMax } = target;
  const mapping = normaliseMidiMapping({
    ...learnt,
    id: createId('midi'),
    ...{ targetId, targetLabel, targetKind, controlMin, controlMax },
    ...(output && { outputId: output.id, outputName: output.name }),
  });
  const isSame = (other: MidiMapping) =>
    other.source === 'midi' &&
    other.targetId === targetId &&
    other.inputId === learnt.inputId &&
    other.messageType === learnt.messageType &&
    other.channel === learnt.channel &&
    other.number === learnt.number;
  if (!mapping || app.show.getState().show.midiMappings.some(isSame)) return false;
  updateShow(app, (show) => show.midiMappings.push(mapping), 'Learn controller mapping');
  return true;
}

/** Everything but the message stays as it was set, also the output, if one was chosen. */
function relearn(app: App, mappingId: string, learnt: Learnt, output: MidiPortRecord | undefined): void {
  const mapping = findMapping(app, mappingId);
  if (!mapping) return;
  const feedback = output && mapping.outputId === '*' ? { outputId: output.id, outputName: output.name } : {};
  updateMidiMapping(app, mappingId, { ...learnt, ...feedback, source: 'midi' });
  const { lastPressed, shown } = controllerTraffic(app);
  lastPressed.delete(mappingId);
  shown.delete(mappingId);
}
