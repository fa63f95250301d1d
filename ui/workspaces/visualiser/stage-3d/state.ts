import type { Personality } from '../../../../domain/records/fixture-types';
import type { Fixture } from '../../../../domain/records/patch';
import type { Dimensions, MvrAsset, SceneObject, Vector3 } from '../../../../domain/records/scene';
import type { FixtureBeam } from '../../../../domain/visualiser/beam-sources';
import type { FixtureKind } from '../../../../domain/visualiser/fixture-kinds';
import type { GdtfFixtureModel } from '../../../../domain/visualiser/gdtf-models';
import type { LampOutput } from '../../../../domain/visualiser/lamp-output';
import type { VisualiserSettings } from '../../../../domain/visualiser/visualiser-settings';
import type { StagePick } from '../../../commands/visualiser/selection';

// What the 3D view is told by React: only what changes with the show, the selection and the settings. The light itself
// comes from the frames of the output.

export interface StageState {
  fixtures: readonly StageFixture[];
  selectedFixtureIds: readonly string[];
  selectedShowObjectId?: string;
  selectedShowObjectIds: readonly string[];
  /** The handles move the selected objects alone. */
  fixturesStay?: boolean;
  showObjects: readonly SceneObject[];
  /** How the arrows of the selection are turned, as a matrix; nothing where they go along the stage. */
  axes?: readonly number[];
  /** Files that models of the scene refer to. */
  assets?: readonly MvrAsset[];
  /** Where it sits: radians around the stage, 0 where Z grows. */
  audience?: number;
  /** Of the stage, where a plan has it elsewhere than around zero: metres. */
  middle?: Pick<Vector3, 'x' | 'z'>;
  /** Another number whenever anything above is another. */
  revision: number;
}

export interface StageFixture {
  id: string;
  /** The part of its model to mark: a geometry's name, or "model:" and a model's name. */
  geometrySelection?: string;
  name: string;
  number: number;
  kind: FixtureKind;
  selected: boolean;
  transform: StageTransform;
  /** It stands on its base: its light goes up where a hanging one's goes down. */
  standing?: boolean;
  /** Metres from zero to the floor or the deck under one that stands. */
  floor?: number;
  /** Metres. */
  physical: Dimensions;
  model?: GdtfFixtureModel;
  emitters: readonly StageEmitter[];
  /** Whose channels say what it does. Without it `output` does. */
  patched?: { fixture: Fixture; personality: Personality };
  output?: LampOutput;
}

/** Metres, and radians about X, Y and Z in this order. */
export interface StageTransform {
  position: Vector3;
  rotation: Vector3;
}

export interface StageEmitter extends Partial<LampOutput> {
  id: string;
  geometry?: string;
  /** Metres. */
  sourceRadius?: number;
  /** What tells its light from that of the others. */
  beam?: FixtureBeam;
}

export interface StageEditing {
  /** Handles move and turn what is selected. */
  enabled: boolean;
  selectionEnabled: boolean;
  mode: 'translate' | 'rotate';
  /** Moves in steps of 0.1 m, turns in steps of 15 degrees. */
  snap: boolean;
}

/** Where one drag has put things. It comes once, when the handle is let go: one change, one undo step. */
export interface StageMoves {
  fixtures: { id: string; position: Vector3; rotation: Vector3 }[];
  objects: { id: string; matrix: number[] }[];
}

export type StageViewName = 'perspective' | 'top' | 'front' | 'back' | 'left' | 'right';

/** The camera of one view, as its panel keeps it. */
export interface StageCamera {
  position: Vector3;
  target: Vector3;
  /** Degrees. */
  fieldOfView: number;
  projection: 'perspective' | 'orthographic';
  renderStyle: 'shaded' | 'wireframe';
}

export interface Visualiser3DHandle {
  setView(view: StageViewName, projection: StageCamera['projection']): void;
  fitAll(): void;
  fitHall(): void;
  fitSelection(): void;
  camera(): StageCamera | undefined;
  setCamera(camera: StageCamera): void;
}

export interface Visualiser3DProps {
  state: StageState;
  settings: VisualiserSettings;
  /** A hidden view draws nothing. */
  visible: boolean;
  /** Another key is another scene: the camera starts anew. */
  sessionKey: string;
  /** The camera frames everything whenever the scene changes. */
  autoFit?: boolean;
  /** A soft light on everything, to look at a lamp and not at its beam. */
  previewLighting?: boolean;
  editing: StageEditing;
  camera?: StageCamera;
  /** Until the first picture is there. */
  loadingText?: string;
  onSelect(pick: StagePick): void;
  onTransform(moves: StageMoves): void;
  /** The first picture is about to be there. */
  onReady?(): void;
  /** The operator has moved the camera, and let go. */
  onCamera?(camera: StageCamera): void;
  /** This computer can't draw it. The sentence says so; the 2D view takes over. */
  onUnavailable?(sentence: string): void;
}
