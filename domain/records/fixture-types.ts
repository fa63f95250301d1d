import type {
  FixtureMacro,
  GdtfChannelSet,
  GdtfEmitter,
  GdtfGeometry,
  GdtfModel,
  GdtfPower,
  GdtfWheel,
  ShareRevision,
  WheelSlotLook,
} from './gdtf';

/** The order is also the sort order of attribute controls. */
export type AttributeGroup =
  | 'intensity'
  | 'position'
  | 'colour'
  | 'beam'
  | 'gobo'
  | 'focus'
  | 'shutter'
  | 'prism'
  | 'frost'
  | 'control'
  | 'effects';

/** The banks of the attribute editor. */
export type AttributeFamily = 'dimmer' | 'position' | 'colour' | 'beam' | 'gobo' | 'shape' | 'control';

export interface AttributePreset extends WheelSlotLook {
  label: string;
  /** Percent. */
  value: number;
}

export interface ChannelSet extends GdtfChannelSet {
  /** Percent of `dmxFrom`. */
  value: number;
}

/** What a GDTF file says about a function of a channel. */
interface FunctionDetails {
  attributeName?: string;
  wheel?: string;
  emitter?: string;
  featureGroup?: string;
  feature?: string;
  originalName?: string;
  functionName?: string;
  /** Another attribute that must lie in `modeFrom`..`modeTo` for this function to apply. */
  modeMaster?: string;
  modeMasterAttribute?: string;
  modeFrom?: number;
  modeTo?: number;
  physicalFrom?: number;
  physicalTo?: number;
  unit?: string;
  snap?: boolean;
  fade?: boolean;
  channelSets?: ChannelSet[];
}

export interface ChannelFunction extends FunctionDetails {
  label: string;
  dmxFrom: number;
  dmxTo: number;
  defaultDmx?: number;
  /** Percent of `defaultDmx`. */
  value?: number;
}

export interface GdtfAttributeDetails extends FunctionDetails {
  dmxBreak?: number;
  sourceChannel?: string;
  geometry?: string;
  displayName?: string;
  dmxFrom?: number;
  dmxTo?: number;
  channelFunctions?: ChannelFunction[];
}

/** Where values for a channel are kept: the cell follows the fixture's id, and is empty for the fixture itself. */
export interface AttributeSlot {
  cell: string;
  key: string;
}

/** One controllable function of a fixture type. All values are percentages. */
export interface Attribute {
  key: string;
  name: string;
  group: AttributeGroup;
  /** First channel from the start of the attribute's DMX break; 0 means that it has none. */
  channel: number;
  fineChannel?: number;
  fineChannels?: number[];
  resolution?: 8 | 16 | 24 | 32;
  defaultValue: number;
  homeValue: number;
  locateValue: number;
  highlightValue?: number;
  min: number;
  max: number;
  presets?: AttributePreset[];
  gdtf?: GdtfAttributeDetails;
  /** Where earlier imports of the file kept its values, if that was elsewhere. */
  formerSlot?: AttributeSlot;
}

export interface CellLayout {
  version: 1;
  structure: string;
  geometry: string;
  source: 'geometry' | 'fallback';
  /** Moved by hand. */
  custom: boolean;
}

export interface CellLayoutCell {
  cellUUID: string;
  geometryUUID?: string;
  layoutX: number;
  layoutY: number;
  physicalX: number;
  physicalY: number;
  physicalZ: number;
  geometryResolved: boolean;
}

/** One cell of a multi-cell fixture type. */
export interface Segment {
  id: string;
  name: string;
  attributes: Attribute[];
  /** Null for none, absent for the automatic choice. */
  masterDimmerChannel?: number | null;
  cellLayout?: CellLayoutCell;
}

export interface PersonalityMetadata {
  fixtureType?: string;
  thumbnailFileName?: string;
  symbolFileName?: string;
  symbolUrl?: string;
  source?: 'local' | 'gdtf-share';
  shareRevision?: ShareRevision;
  wheels?: GdtfWheel[];
  physicalDimensions?: { width?: number; height?: number; depth?: number; unit?: string };
  /** Null once it was cleared, so that no older copy brings it back. */
  physicalWeightKg?: number | null;
  gdtfPower?: GdtfPower;
  gdtfModels?: GdtfModel[];
  gdtfGeometries?: GdtfGeometry[];
  gdtfEmitters?: GdtfEmitter[];
  gdtfRootGeometry?: string;
  gdtfPanGeometry?: string;
  gdtfTiltGeometry?: string;
  gdtfBeamGeometry?: string;
  fixtureMacros?: FixtureMacro[];
  gdtfBreakFootprints?: Record<string, number>;
  gdtfArchiveDataUrl?: string;
  gdtfArchiveOwnerId?: string;
  gdtfEditorDocument?: unknown;
  gdtfEditorModeId?: string;
  manualImport?: { fileName?: string; extractedPages?: number; sourcePage?: number };
  visualiserDimensions?: { width: number; height: number; depth: number };
  [key: string]: unknown;
}

export interface ImportReport {
  importedAt?: string;
  sourceFile?: string;
  sourceRevisionId?: string;
  sourceUuid?: string;
  gdtfVersion?: string;
  manufacturer?: string;
  fixtureName?: string;
  importedModes?: unknown;
  skippedModes?: unknown;
  importedAttributes?: unknown;
  importedWheels?: unknown;
  warnings?: string[];
  errors?: string[];
  importerVersion?: string;
}

/** A fixture type: one DMX mode of one fixture model. */
export interface Personality {
  id: string;
  sourceType?: 'gdtf' | 'custom';
  sourceFile?: string;
  sourceRevisionId?: string;
  sourceUuid?: string;
  shortName?: string;
  longName?: string;
  gdtfVersion?: string;
  manufacturer: string;
  model: string;
  mode: string;
  footprint: number;
  icon: string;
  colour: string;
  thumbnailUrl?: string;
  thumbnailFileName?: string;
  symbolUrl?: string;
  symbolFileName?: string;
  importedAt?: string;
  updatedAt?: string;
  attributes: Attribute[];
  segments?: Segment[];
  cellLayout?: CellLayout;
  metadata?: PersonalityMetadata;
  warnings?: string[];
  importReport?: ImportReport;
}

/** How a saved show names a fixture type of the library. */
export interface PersonalityReference {
  id: string;
  sourceType?: string;
  sourceFile?: string;
  sourceRevisionId?: string;
  sourceUuid?: string;
  manufacturer: string;
  model: string;
  mode: string;
  /** The show keeps values where the type has them now, and no longer where earlier imports had them. */
  hasMoved?: true;
}

/** What can be controlled of a fixture: the attributes of the whole and those of its cells. */
export type CelledType = Pick<Personality, 'attributes' | 'segments'>;
