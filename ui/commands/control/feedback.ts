import { buildMidiFeedbackMessage, controllerMessageKey } from '../../../domain/control/feedback';
import { readTarget } from '../../../domain/control/target-forms';
import {
  isPaletteRecallTarget,
  isPlaybackSelectTarget,
  isSelectOrRecallTarget,
  SELECTED_CONTROL,
} from '../../../domain/control/targets';
import { memoised } from '../../../domain/core/identity';
import { messageOf } from '../../../domain/core/text';
import type { MidiMapping } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { runningEffectPaletteIds } from '../programmer/palettes/press';
import { controllers, controllerTraffic } from './controllers';
import { mappingFeedbackValue } from './targets/table';

/** Motors and lamps follow the desk so soon, and a burst of changes makes one pass. */
const PASS_MS = 20;

/** So long after its key was let go, a lamp is told what to show: many controllers switch it off themselves. */
const LAMP_MS = 20;

/** Tells the controller of a mapping what to show, unless it shows that already. */
export function sendMidiFeedback(app: App, mapping: MidiMapping, value: number, forced = false): void {
  const { midiAccess } = controllers(app).getState();
  // Other windows may have the same devices open, to learn from them.
  if (!mapping.feedbackEnabled || mapping.source === 'osc' || !midiAccess || !isPrimary(app)) return;
  const bytes = buildMidiFeedbackMessage(mapping, value);
  const key = controllerMessageKey(bytes);
  const { shown, echoes } = controllerTraffic(app);
  if (!forced && shown.get(mapping.id) === key) return;
  const outputs = outputsOf(midiAccess, mapping);
  if (outputs.length === 0) return;
  shown.set(mapping.id, key);
  for (const output of outputs) {
    if (mapping.messageType === 'control-change') {
      for (const input of midiAccess.inputs.values()) {
        const isTwin = input.id === output.id || (input.name && input.name === output.name);
        if (isTwin) echoes.mark(input.id, bytes, app.clock.monotonic());
      }
    }
    try {
      output.send(bytes);
    } catch (error) {
      const reason = messageOf(error) || 'could not send feedback';
      controllers(app).setState({ midiStatus: `MIDI output error: ${reason}` });
    }
  }
}

/** A device that came back under another id is found by its name. */
function outputsOf({ outputs }: MIDIAccess, { outputId, outputName }: MidiMapping): MIDIOutput[] {
  const all = [...outputs.values()];
  if (outputId === '*') return all;
  const same = all.filter(({ id }) => id === outputId);
  return same.length > 0 ? same : all.filter(({ name }) => name === outputName);
}

const mappingsOf = (app: App) => app.show.getState().show.midiMappings;

/** To all controls that are mapped to one target. */
export function sendTargetFeedback(app: App, targetId: string, value: number, forced = false): void {
  for (const mapping of mappingsOf(app)) {
    if (mapping.targetId === targetId) sendMidiFeedback(app, mapping, value, forced);
  }
}

export function refreshFeedback(app: App, mappings: readonly MidiMapping[], forced = false): void {
  if (!controllers(app).getState().midiAccess) return;
  const findControl = app.page.readControls();
  for (const mapping of mappings) {
    if (!mapping.feedbackEnabled || mapping.source === 'osc') continue;
    const value = mappingFeedbackValue(app, mapping, findControl);
    if (value !== undefined) sendMidiFeedback(app, mapping, value, forced);
  }
}

/** After a key was let go: what it left behind, not the release, is what its lamp has to show. */
export function refreshLamps(app: App, mappings: readonly MidiMapping[]): void {
  app.clock.after(LAMP_MS, () => refreshFeedback(app, mappings, true));
}

export function refreshTarget(app: App, targetId: string): void {
  const mapped = mappingsOf(app).filter((mapping) => mapping.targetId === targetId);
  if (mapped.length > 0) refreshLamps(app, mapped);
}

export function refreshSelectedControl(app: App, forced = false): void {
  const mapped = mappingsOf(app).filter(({ targetId }) => targetId === SELECTED_CONTROL);
  if (mapped.length > 0) refreshFeedback(app, mapped, forced);
}

/** The lamps of playbacks and palettes are sent again at each choice: many controllers change them by themselves. */
const groupsOf = memoised((mappings: readonly MidiMapping[]) => ({
  playbacks: mappings.filter(({ targetId }) => isPlaybackSelectTarget(targetId)),
  palettes: mappings.filter(({ targetId }) => isPaletteRecallTarget(targetId)),
  handles: mappings.filter(({ targetId }) => targetId.startsWith('playback-handle:')),
  others: mappings.filter(({ targetId }) => !isSelectOrRecallTarget(targetId)),
  hasAttributes: mappings.some(({ targetId }) => readTarget(targetId)?.form.includes('attribute')),
}));

/** Keeps the controllers as the desk is. */
export function followDesk(app: App): () => void {
  /** What the next pass sends whether the controller shows it or not. */
  const forced = new Set<'playbacks' | 'palettes' | 'handles'>();
  let cancel: (() => void) | undefined;
  const pass = () => {
    cancel = undefined;
    const groups = groupsOf(mappingsOf(app));
    for (const name of forced) refreshFeedback(app, groups[name], true);
    forced.clear();
    refreshFeedback(app, groups.others);
  };
  const plan = () => {
    if (controllers(app).getState().midiAccess) cancel ??= app.clock.after(PASS_MS, pass);
  };
  const force =
    (...names: ('playbacks' | 'palettes' | 'handles')[]) =>
    () => {
      for (const name of names) forced.add(name);
      plan();
    };
  const stops = [
    ...[app.show, app.programmer, app.modes, app.playback, app.layout, app.timing].map((store) =>
      store.subscribe(plan),
    ),
    watch(
      app.output,
      ({ displayed }) => displayed,
      () => {
        if (groupsOf(mappingsOf(app)).hasAttributes) plan();
      },
    ),
    watch(app.playback, ({ selectedPlaybackId }) => selectedPlaybackId, force('playbacks')),
    watch(app.playback, ({ activePageId }) => activePageId, force('handles')),
    watch(app.programmer, ({ recalledPaletteId }) => recalledPaletteId, force('palettes')),
    watch(app.show, ({ show }) => show.palettes, force('palettes')),
    watch(app.show, ({ show }) => show.midiMappings, force('playbacks', 'palettes')),
    watch(
      app.show,
      ({ show }) => [...runningEffectPaletteIds(show.effects, app.clock.now() / 1000)].join('\n'),
      force('palettes'),
    ),
    watch(controllers(app), ({ midiOutputs }) => midiOutputs, force('playbacks', 'palettes')),
  ];
  return () => {
    for (const stop of stops) stop();
    cancel?.();
  };
}
