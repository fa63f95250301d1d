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
  /** Undo has switched Blind on again, for these values alone. */
  isBlindBack?: boolean;
  values: ProgrammerValues;
  fixtureMacroDmx?: Record<string, FixtureMacroOutput>;
  /** Where a fade or an undo has led what it took out of the programmer. The light may never have got a picture of that. */
  released?: ProgrammerValues;
  /** Their value maps are shared and never changed in place. */
  undoStack: FormerHand[];
  redoStack: FormerHand[];
}

/** What the programmer held, and whether Blind kept it off the stage. */
export type FormerHand = Pick<Programmer, 'blind' | 'values'>;
