export type PowerPhase = 1 | 2 | 3;

export interface PowerSource {
  id: string;
  name: string;
  type?: string;
  connector: string;
  voltage: number;
  phase?: PowerPhase;
  ratingAmps: number;
  cableLengthMetres?: number;
  circuitNumber?: number;
  /** The trunk that feeds this circuit. */
  parentSourceId?: string;
  /** False for trunks: fixtures go on their circuits. */
  assignable?: boolean;
  presetId?: string;
  location?: string;
  notes?: string;
}
