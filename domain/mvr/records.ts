import type { DmxBreakPatch } from '../records/patch';
import type { MvrScene, SceneObject } from '../records/scene';

/** A lamp of a scene file. */
export interface MvrFixture {
  uuid?: string;
  name: string;
  fixtureId?: string;
  fixtureNumber?: number;
  gdtfSpec?: string;
  gdtfMode?: string;
  /** As the file has it: "x,y,Y". */
  colour?: string;
  /** 0 and 0 for a lamp that has no address. */
  universe?: number;
  address?: number;
  /** Where its DMX breaks from the second on start, as the show has them. */
  dmxBreaks?: Record<string, DmxBreakPatch>;
  positionId?: string;
  layerId?: string;
  classId?: string;
  networkProtocol?: 'artnet' | 'sacn' | 'other';
  powerSourceId?: string;
  powerConnector?: string;
  powerCircuit?: string;
  /** In the console's scene. */
  matrix: number[];
}

export interface MvrImportResult {
  showObjects: SceneObject[];
  fixtures: MvrFixture[];
  scene: MvrScene;
  /** For the operator, each once. */
  warnings: string[];
  provider?: string;
  version?: string;
}
