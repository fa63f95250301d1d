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

/** The light that a beam geometry gives. */
export interface GdtfBeam {
  luminousFlux?: number;
  colorTemperature?: number;
  beamAngle?: number;
  fieldAngle?: number;
  beamRadius?: number;
  colorRenderingIndex?: number;
  powerConsumption?: number;
}

/** A part of the fixture's body. The order of the fields counts: stored cell layouts hold a hash of their JSON text. */
export interface GdtfGeometry {
  name: string;
  /** "Geometry", "Axis", "Beam", "GeometryReference" and others. */
  type: string;
  model?: string;
  /** The name of the geometry that a reference stands for. */
  reference?: string;
  beam?: GdtfBeam;
  /** Column by column; the 13th to 15th numbers are the position in metres. */
  matrix: number[];
  children: GdtfGeometry[];
}
