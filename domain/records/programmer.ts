export type ProgrammerSource = 'manual' | 'palette' | 'locate' | 'include' | 'ai' | 'fan';

export interface ProgrammerValue {
  value: number;
  source: ProgrammerSource;
  /** Milliseconds since 1970. */
  updatedAt: number;
  paletteId?: string;
}

export type ProgrammerValues = Record<string, Record<string, ProgrammerValue>>;

/** Raw output of a running fixture macro. */
export interface FixtureMacroOutput {
  runId: string;
  /** The window that plays it. */
  windowId: string;
  name: string;
  values: { break: number; offset: number; value: number }[];
}

export interface Programmer {
  /** True when the programmer's output must not reach the stage. */
  blind: boolean;
  values: ProgrammerValues;
  fixtureMacroDmx?: Record<string, FixtureMacroOutput>;
  /** Where a fade or an undo has led what it took out of the programmer. The light may never have got a picture of that. */
  released?: ProgrammerValues;
  /** Older value maps, shared and never changed in place. */
  undoStack: ProgrammerValues[];
  redoStack: ProgrammerValues[];
}
