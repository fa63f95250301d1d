import { vi } from 'vitest';
import { normaliseMidiMapping } from '../../../domain/control/mappings';
import type { MidiMapping } from '../../../domain/records/control';
import { updateShowRuntime } from '../../app/show-changes';
import type { TestApp } from '../../app/testing';
import { controllers } from './controllers';
import { handleMidiMessage } from './midi';

// For tests: a controller with keys and faders, and a screen with controls.

export function testMapping(targetId: string, parts: Partial<MidiMapping> = {}): MidiMapping {
  const mapping = normaliseMidiMapping({ id: 'mapping', targetId, messageType: 'note', number: 1, ...parts });
  if (!mapping) throw new Error('No mapping');
  return mapping;
}

export function mapTo(app: TestApp, ...mappings: MidiMapping[]): void {
  updateShowRuntime(app, (show) => {
    show.midiMappings = mappings;
  });
}

export const wing = { id: 'wing', name: 'Wing' };

export const sendMidi = (app: TestApp, ...bytes: number[]) => handleMidiMessage(app, wing, bytes);

/** The wing with its lamps and motors; `sent` is what they were told. */
export function plugIn(app: TestApp) {
  const sent: string[] = [];
  const output = { ...wing, send: (bytes: number[]) => sent.push(bytes.join(' ')), open: async () => {} };
  const ports = (port: object) => new Map([[wing.id, port]]);
  const midiAccess = { inputs: ports({ ...wing }), outputs: ports(output) } as unknown as MIDIAccess;
  controllers(app).setState({ midiAccess });
  return sent;
}

/** A control on the screen, as far as controllers look at it. */
export class TestControl extends EventTarget {
  readonly tagName: string = 'BUTTON';
  readonly dataset: Record<string, string> = {};
  readonly classes = new Set<string>();
  readonly classList = {
    contains: (name: string) => this.classes.has(name),
    add: (name: string) => this.classes.add(name),
    remove: (name: string) => this.classes.delete(name),
  };
  ariaPressed = 'false';
  constructor(readonly click: () => void = () => {}) {
    super();
  }
  closest(selector: string) {
    return selector.includes('ignore') ? null : this;
  }
}

export class TestInput extends TestControl {
  override readonly tagName = 'INPUT';
  type = 'range';
  value = '0';
  checked = false;
  disabled = false;
}

export class TestSelect extends TestControl {
  override readonly tagName = 'SELECT';
  selectedIndex = 0;
  options = ['a', 'b', 'c', 'd', 'e'];
}

/** To be called before the tests of a file: their page has no elements of its own. */
export function stubElements(): void {
  vi.stubGlobal('Element', TestControl);
  vi.stubGlobal('HTMLInputElement', TestInput);
  vi.stubGlobal('HTMLSelectElement', TestSelect);
}

export function showControl<Control extends TestControl>(app: TestApp, targetId: string, control: Control): Control {
  Object.assign(control.dataset, { midiControl: targetId, midiLabel: targetId });
  const findControl = (id: string) => (id === targetId ? (control as unknown as HTMLElement) : undefined);
  Object.assign(app.page, { findControl, readControls: () => findControl });
  return control;
}
