/*
 * Describes drawings of the rig: the settings they share, the finished sheets and templates for
 * scene objects. A sheet keeps its SVG beside the paper, scale and source fingerprint it belongs
 * to. The show and scene records import types from here in turn; that circle does no harm because
 * type imports are gone at run time.
 */
import type { Dimensions, SceneObjectKind } from './scene';
import type { Show } from './show';

/**
 * Lists what is hidden, not what is shown: two empty lists hide nothing, and a newly added layer
 * or class is visible until its id is put in.
 */
export interface SceneVisibility {
  hiddenLayerIds: string[];
  hiddenClassIds: string[];
}

export interface RigDrawingSettings {
  paperSize: 'A4' | 'A3' | 'A2' | 'A1' | 'A0' | 'Letter' | 'Legal' | 'Tabloid';
  /**
   * 'auto' is a choice for the settings only; a sheet has to hold landscape or portrait, so it
   * must be resolved before one is stored.
   */
  orientation: 'auto' | 'landscape' | 'portrait';
  scaleMode: 'auto' | 'manual';
  scale: number;
  marginMm: number;
  labelSizeMm: number;
  symbolSizeMm: number;
  trussStyle: 'box' | 'ladder' | 'pipe' | 'simple';
  keyPosition: 'right' | 'bottom';
  titleBlock: boolean;
  showFixtureId: boolean;
  showAddress: boolean;
  showPower: boolean;
  showKey: boolean;
  showSchedule: boolean;
  venue: string;
  revision: string;
  company: string;
  designer: string;
  notes: string;
  visibleCategories: SceneObjectKind[];
  sceneVisibility: SceneVisibility;
}

export interface RigSheet {
  id: string;
  positionId: string;
  kind: 'position' | 'whole-rig-plan' | 'whole-rig-elevation';
  projection?: 'top' | 'vertical';
  name: string;
  generatedAt: string;
  sourceFingerprint: string;
  stale: boolean;
  paperSize: RigDrawingSettings['paperSize'];
  orientation: 'landscape' | 'portrait';
  scale: number;
  fixtureCount: number;
  svg: string;
  /**
   * When absent, the sheet has no visibility of its own, which differs from two empty lists.
   */
  sceneVisibilityOverride?: SceneVisibility;
}

export interface SceneObjectTemplate {
  kind: SceneObjectKind;
  name: string;
  dimensions?: Dimensions;
  properties?: Record<string, unknown>;
}

export interface RigDrawings {
  settings: RigDrawingSettings;
  sheets: RigSheet[];
  customObjectTemplates: SceneObjectTemplate[];
}

/** What sheets are drawn from. */
export type RigShow = Pick<
  Show,
  | 'name'
  | 'fixtures'
  | 'personalities'
  | 'patchLocations'
  | 'powerSources'
  | 'sceneObjects'
  | 'mvrScene'
  | 'visualiserLayout'
  | 'visualiserLayouts'
  | 'activeVisualiserLayoutId'
  | 'rigDrawings'
> & {
  /** Where nothing in a plan tells where the audience sits, sheets say so. */
  isAudienceAssumed?: boolean;
};
