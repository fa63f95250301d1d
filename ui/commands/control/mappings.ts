import { assignNewTarget, normaliseMidiMapping, retargetMappingsToDevice } from '../../../domain/control/mappings';
import { createId } from '../../../domain/core/ids';
import { asObject } from '../../../domain/core/read';
import { counted, messageOf } from '../../../domain/core/text';
import type { ControllableTarget, MidiMapping } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { updateShow } from '../../app/show-changes';
import { removeMidiMappings } from '../modes/delete/remove';
import { controllers, controllerTraffic } from './controllers';

const mappingsOf = (app: App) => app.show.getState().show.midiMappings;

export function updateMidiMapping(app: App, mappingId: string, fields: Partial<MidiMapping>): void {
  if (!mappingsOf(app).some(({ id }) => id === mappingId)) return;
  updateShow(
    app,
    ({ midiMappings }) => {
      const mapping = midiMappings.find(({ id }) => id === mappingId);
      if (mapping) Object.assign(mapping, fields);
    },
    'Edit controller mapping',
  );
}

export function duplicateMidiMapping(app: App, mappingId: string): void {
  const mapping = mappingsOf(app).find(({ id }) => id === mappingId);
  if (!mapping) return;
  const copy = { ...mapping, id: createId('midi'), name: `${mapping.name} Copy` };
  updateShow(app, ({ midiMappings }) => midiMappings.push(copy), 'Duplicate controller mapping');
  app.status.say('Controller mapping duplicated');
}

export function deleteMidiMapping(app: App, mappingId: string): void {
  if (!mappingsOf(app).some(({ id }) => id === mappingId)) return;
  updateShow(app, (show) => removeMidiMappings(show, new Set([mappingId])), 'Delete controller mapping');
  app.status.say('Controller mapping deleted');
}

/** Every new one is on the same address until it gets its own. */
export function createOscMapping(app: App, target: ControllableTarget): void {
  const { id: targetId, label, kind: targetKind, controlMin, controlMax } = target;
  const mapping = normaliseMidiMapping({
    ...{ targetId, targetLabel: label, targetKind, controlMin, controlMax },
    id: createId('midi'),
    name: label,
    source: 'osc',
    messageType: 'control-change',
    feedbackEnabled: false,
  });
  if (!mapping) return;
  updateShow(app, (show) => show.midiMappings.push(mapping), 'Create OSC mapping');
  app.status.say(`Created OSC mapping for ${label}`);
}

export function changeMappingTarget(app: App, mappingId: string, target: ControllableTarget): void {
  const mapping = mappingsOf(app).find(({ id }) => id === mappingId);
  if (mapping) updateMidiMapping(app, mappingId, assignNewTarget(mapping, target));
}

/** For a show that comes to other controllers. */
export function assignAllMappingsToDevice(app: App, deviceId: string, kind: 'input' | 'output'): void {
  const { midiInputs, midiOutputs } = controllers(app).getState();
  const device = (kind === 'input' ? midiInputs : midiOutputs).find(({ id }) => id === deviceId);
  const count = mappingsOf(app).filter(({ source }) => source !== 'osc').length;
  if (!device || count === 0) return;
  const twins = midiOutputs.filter(({ name }) => name === device.name);
  const output = kind === 'output' ? device : twins.length === 1 ? twins[0] : undefined;
  const { lastPressed, shown } = controllerTraffic(app);
  if (kind === 'input') lastPressed.clear();
  shown.clear();
  const ports = { output, ...(kind === 'input' && { input: device }) };
  updateShow(
    app,
    (show) => {
      show.midiMappings = retargetMappingsToDevice(show.midiMappings, ports);
    },
    kind === 'input' ? 'Assign all MIDI mappings' : 'Assign all MIDI feedback',
  );
  app.status.say(
    kind === 'input'
      ? `Assigned ${counted(count, 'MIDI mapping')} to ${device.name}${output ? ' including feedback' : ''}`
      : `Assigned ${counted(count, 'MIDI feedback route')} to ${device.name}`,
  );
}

export async function exportControllerMappings(app: App): Promise<void> {
  const mappings = mappingsOf(app);
  if (!app.bridge) {
    const text = JSON.stringify({ version: 1, mappings }, null, 2);
    app.page.download('Kestrane Controller Mappings.kestrane-midi.json', text, 'application/json');
    app.status.say('Downloaded controller mappings');
    return;
  }
  try {
    const { ok, path, error } = await app.bridge.exportMidiMappings(mappings);
    if (error) throw new Error(error);
    const done = `Exported controller mappings${path ? ` to ${path}` : ''}`;
    app.status.say(ok ? done : 'Controller mapping export cancelled');
  } catch (error) {
    app.status.say(`MIDI export failed: ${messageOf(error) || 'unknown error'}`);
  }
}

/** Without a host, the page has let the operator choose the file. */
export async function importControllerMappings(app: App, file?: Pick<File, 'text'>): Promise<void> {
  try {
    const data = app.bridge ? await readFromHost(app.bridge) : file && JSON.parse(await file.text());
    if (data) await takeIn(app, data);
    else app.status.say('MIDI import cancelled');
  } catch (error) {
    app.status.say(`MIDI import failed: ${messageOf(error) || 'invalid mapping file'}`);
  }
}

async function readFromHost(bridge: NonNullable<App['bridge']>): Promise<unknown> {
  const { ok, data, error } = await bridge.importMidiMappings();
  if (error) throw new Error(error);
  return ok && data;
}

async function takeIn(app: App, data: unknown): Promise<void> {
  const { mappings: stored = [] } = asObject(data);
  if (!Array.isArray(stored)) throw new Error('invalid mapping file');
  const imported = stored.flatMap((entry) => normaliseMidiMapping(entry) ?? []);
  if (imported.length === 0) {
    app.status.say('No valid controller mappings found');
    return;
  }
  const replaces =
    mappingsOf(app).length === 0 ||
    (await ask(app, {
      title: 'Replace current controller mappings?',
      text: 'Select Cancel to merge them instead.',
      action: 'Replace',
    }));
  updateShow(
    app,
    (show) => {
      if (replaces) show.midiMappings = imported;
      else show.midiMappings.push(...imported.map((mapping) => ({ ...mapping, id: createId('midi') })));
    },
    replaces ? 'Import controller mappings' : 'Merge controller mappings',
  );
  const count = counted(imported.length, 'controller mapping');
  app.status.say(`${replaces ? 'Imported' : 'Merged'} ${count}`);
}
