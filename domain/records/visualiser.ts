import type { SceneObject, Vector3 } from './scene';

/** Where a fixture stands: percent of the 20 m by 15 m plan, and metres and degrees in space. */
export interface VisualiserLayoutPosition {
  x: number;
  y: number;
  rotation: number;
  position3D?: Vector3;
  rotation3D?: Vector3;
  elevation?: number;
  rotationX?: number;
  rotationZ?: number;
}

export interface VisualiserLayout {
  id: string;
  name: string;
  fixtures: Record<string, VisualiserLayoutPosition>;
  fixtureIds?: string[];
  individualFixtureIds?: string[];
  locationIds?: string[];
  groupIds?: string[];
  showObjects: SceneObject[];
}
