import { MidiEchoSuppressor } from '../../../domain/control/feedback';
import type { ControllableTarget } from '../../../domain/records/control';
import type { OscStatus } from '../../../host/bridge/channels';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';

export interface MidiPortRecord {
  id: string;
  name: string;
}

/** What there is to see of the controllers of this window. */
interface ControllersState {
  midiAccess: MIDIAccess | undefined;
  midiInputs: readonly MidiPortRecord[];
  midiOutputs: readonly MidiPortRecord[];
  midiConnected: boolean;
  midiStatus: string;
  lastMessage: string;
  /** The control on the screen that was touched last. */
  selectedControl: ControllableTarget | undefined;
  oscStatus: OscStatus | undefined;
}

export const controllers = perApp(() =>
  createStore<ControllersState>(() => ({
    midiAccess: undefined,
    midiInputs: [],
    midiOutputs: [],
    midiConnected: false,
    midiStatus: 'MIDI not connected',
    lastMessage: 'No MIDI received',
    selectedControl: undefined,
    oscStatus: undefined,
  })),
);

/** What goes to and fro many times a second, by the ids of the mappings. */
export const controllerTraffic = perApp(() => ({
  lastPressed: new Map<string, boolean>(),
  /** What the controller shows, as the key of the message that would say so. */
  shown: new Map<string, string>(),
  echoes: new MidiEchoSuppressor(),
}));
