import type { Vector3 } from './scene';

export type TrussChord = 'front' | 'middle' | 'rear';

export interface DmxBreakPatch {
  universe: number;
  address: number;
}

export type OptionCurve = 'linear' | 'ease-in' | 'ease-out' | 'ease-in-out';

/** What the output does with one attribute of a patched fixture. */
export interface FixtureAttributeOption {
  frozen?: boolean;
  freezeValue?: number;
  invert?: boolean;
  curve?: OptionCurve;
  offset?: number;
  lowerLimit?: number;
  upperLimit?: number;
}

export interface FixtureVisualiserSettings {
  beamAngle?: number;
  focus?: number;
  /** Percent; 100 is never stored. */
  intensityScale?: number;
  gel?: { id?: string; name: string; colour: string };
}

/** One patched fixture. */
export interface Fixture {
  id: string;
  fixtureNumber: number;
  name: string;
  manufacturer: string;
  model: string;
  mode: string;
  personalityId: string;
  universe: number;
  address: number;
  /** Patch of DMX breaks 2 and up; break 1 is `universe` and `address`. */
  dmxBreaks?: Record<string, DmxBreakPatch>;
  locationId?: string;
  trussChord?: TrussChord;
  typeColour: string;
  typeIcon: string;
  selected: boolean;
  /** An empty list on a selected multi-cell fixture means the whole fixture. */
  selectedSegmentIds?: string[];
  powerConnector?: string;
  powerLoadAmps?: number;
  powerSourceId?: string;
  powerCircuit?: string;
  powerBreakout?: string;
  notes?: string;
  visualiserSettings?: FixtureVisualiserSettings;
  attributeOptions?: Record<string, FixtureAttributeOption>;
  swapPanTilt?: boolean;
  fixtureFrozen?: boolean;
  freezeValues?: Record<string, number>;
  layerId?: string;
  classId?: string;
  mvrUuid?: string;
  /** What the last plan calls it, "L1", where that isn't a number. */
  planId?: string;
  networkProtocol?: string;
  networkPort?: number | string;
}

export type PatchLayoutType =
  'straight-truss' | 'curve-up' | 'curve-down' | 'circle-truss' | 'vertical-boom' | 'upstage-floor' | 'downstage-floor';

/** Where fixtures hang or stand. */
export interface PatchLocation {
  id: string;
  name: string;
  layoutType: PatchLayoutType;
  /** What a plan has taken it for. Where it is something else now, somebody has chosen that. */
  plannedLayoutType?: PatchLayoutType;
  /** The uuid of its position in the last plan, where that isn't its id. */
  mvrUuid?: string;
  lengthMeters: number;
  order: number;
  sceneObjectId?: string;
  visualiserX?: number;
  visualiserY?: number;
  visualiserRotation?: number;
  /** Degrees on the plan, where the desk has put it onto a stage that lies elsewhere than its own. */
  stageTurn?: number;
  /** The fixtures along it as they hung when one of them left: an empty id is a gap. */
  slots?: string[];
}

export type MappingReason = 'key' | 'gdtf' | 'name' | 'group' | 'colour-model';

export interface AttributeMapping {
  sourceKey: string;
  targetKey: string;
  confidence: number;
  reason: MappingReason;
}

/** How a fixture was turned in a layout, in degrees. */
export interface OriginalTurn {
  layoutId: string;
  fixtureId: string;
  rotation3D: Vector3;
}

/** A temporary exchange of fixtures for others, with the way back. */
export interface FixtureExchange {
  id: string;
  mode?: 'temporary';
  originalFixtures?: Fixture[];
  /** Older single form. */
  originalFixture?: Fixture;
  replacementFixtureIds?: string[];
  /** Older single form. */
  fixtureId?: string;
  replacementPersonalityId: string;
  attributeMappings?: Pick<AttributeMapping, 'sourceKey' | 'targetKey' | 'confidence'>[];
  /** How values were converted, as `markConversion` tells it. */
  conversionMark?: number;
  /** Of the originals that don't hand on how they are turned. Missing in older files. */
  originalTurns?: OriginalTurn[];
  createdAt?: string;
  [key: string]: unknown;
}
