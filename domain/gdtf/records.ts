export interface FixtureMacroValue {
  /** Channels within the break, most significant first. */
  offsets: number[];
  break: number;
  value: number;
  bytes: number;
}

export interface FixtureMacroStep {
  /** Seconds. */
  duration: number;
  values: FixtureMacroValue[];
}

export interface FixtureMacro {
  id: string;
  name: string;
  steps: FixtureMacroStep[];
}
