import type { PowerSource } from './power';
import type { RigDrawingSettings } from './rig-drawings';

export interface Vector3 {
  x: number;
  y: number;
  z: number;
}

export interface AssetBounds {
  min: Vector3;
  max: Vector3;
}

export interface Dimensions {
  width: number;
  height: number;
  depth: number;
}

export type SceneObjectKind =
  | 'stage'
  | 'floor'
  | 'truss'
  | 'pipe'
  | 'scenery'
  | 'venue'
  | 'wall'
  | 'drape'
  | 'leg'
  | 'border'
  | 'tab'
  | 'cyc'
  | 'screen'
  | 'led-wall'
  | 'ground-support'
  | 'door'
  | 'window'
  | 'stairs'
  | 'platform'
  | 'audience'
  | 'dance-floor'
  | 'pit'
  | 'barrier'
  | 'custom';

/** An element of the stage. Metres, Y up; the matrix is column-major. */
export interface SceneObject {
  id: string;
  name: string;
  /** A name that an import made up, for lists. Until somebody gives another, sheets and files say what the plan says. */
  placeholderName?: string;
  /** What the plan itself calls it, if anything. */
  planName?: string;
  kind: SceneObjectKind;
  /** What the import took it for. Another kind is what somebody has chosen. */
  plannedKind?: SceneObjectKind;
  source: 'mvr' | 'glb' | 'gltf' | '3ds' | 'proxy';
  sourceFile?: string;
  matrix: number[];
  assetFormat?: 'glb' | 'gltf' | '3ds';
  assetDataUrl?: string;
  assetBounds?: AssetBounds;
  dimensions?: Dimensions;
  warning?: string;
  parentId?: string;
  layerId?: string;
  classId?: string;
  /** The patch location to which a plan gives this piece of steel. */
  locationId?: string;
  visible: boolean;
  locked: boolean;
  drawingVisible: boolean;
  notes?: string;
  colour?: string;
  material?: string;
  transparency: number;
  wireframe: boolean;
  mvrTag?: string;
  mvrUuid?: string;
  preservedXml?: string;
  properties?: Record<string, unknown>;
}

interface MvrLayer {
  id: string;
  name: string;
  matrix: number[];
  visible: boolean;
}

export interface MvrNode {
  id: string;
  tagName: string;
  name: string;
  parentId?: string;
  layerId?: string;
  classId?: string;
  positionId?: string;
  matrix: number[];
  fixtureId?: string;
  preservedXml?: string;
}

export interface MvrAsset {
  fileName: string;
  mimeType: string;
  dataUrl: string;
}

/** What an imported scene file held, kept so that it can be written back. */
export interface MvrScene {
  version: string;
  provider: string;
  providerVersion?: string;
  sourceFile?: string;
  importedAt?: string;
  /** Its lamps below zero stand there. Shows from before that was so have them at zero. */
  lampsBelowZero?: boolean;
  /** Its lamps got their gels from it. In shows from before that was so, one without a gel has lost none. */
  gaveGels?: boolean;
  layers: MvrLayer[];
  classes: { id: string; name: string }[];
  positions: { id: string; name: string }[];
  nodes: MvrNode[];
  assets: MvrAsset[];
  userDataXml?: string;
  auxDataXml?: string;
  kestrane?: {
    powerSources?: PowerSource[];
    drawingSettings?: RigDrawingSettings;
    sceneObjectProperties?: Record<string, Record<string, unknown>>;
    sceneObjectKinds?: Record<string, SceneObjectKind>;
  };
}
