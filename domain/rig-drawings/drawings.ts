/*
 * Holds the paper sizes and default settings of rig drawings and keeps the stored ones in order.
 * Whatever comes from outside passes through normaliseRigDrawings, which gives settings their
 * defaults and drops entries of a wrong form; new shows take the same way with nothing stored.
 * Before saving, the pictures are emptied in a copy, whereas removing the sheets of positions
 * changes the show itself.
 */
import { isRecord } from '../core/maps';
import { asObject } from '../core/read';
import type { RigDrawingSettings, RigDrawings, RigSheet, SceneObjectTemplate } from '../records/rig-drawings';
import type { SceneObjectKind } from '../records/scene';
import type { Show } from '../records/show';
import { sceneObjectKinds } from '../stage/objects';
import { normaliseSceneVisibility } from './visibility';

/** Millimetres of a sheet that stands upright. */
export const paperSizes: Readonly<
  Record<RigDrawingSettings['paperSize'], { width: number; height: number; label: string }>
> = {
  A4: { width: 210, height: 297, label: 'A4' },
  A3: { width: 297, height: 420, label: 'A3' },
  A2: { width: 420, height: 594, label: 'A2' },
  A1: { width: 594, height: 841, label: 'A1' },
  A0: { width: 841, height: 1189, label: 'A0' },
  Letter: { width: 215.9, height: 279.4, label: 'US Letter' },
  Legal: { width: 215.9, height: 355.6, label: 'US Legal' },
  Tabloid: { width: 279.4, height: 431.8, label: 'US Tabloid' },
};

/**
 * Also the pattern for checking: a stored setting must have the same typeof as its default here. A
 * new setting therefore needs an entry, or its type goes unchecked.
 */
const defaultRigDrawingSettings: Readonly<RigDrawingSettings> = {
  paperSize: 'A3',
  orientation: 'auto',
  scaleMode: 'auto',
  scale: 50,
  marginMm: 12,
  labelSizeMm: 2.5,
  symbolSizeMm: 8,
  trussStyle: 'box',
  keyPosition: 'right',
  titleBlock: true,
  showFixtureId: true,
  showAddress: true,
  showPower: true,
  showKey: true,
  showSchedule: true,
  venue: '',
  revision: 'A',
  company: '',
  designer: '',
  notes: '',
  visibleCategories: [...sceneObjectKinds],
  sceneVisibility: { hiddenLayerIds: [], hiddenClassIds: [] },
};

export function createRigDrawings(): RigDrawings {
  return normaliseRigDrawings(undefined);
}

/** Rig drawings from a file or another window. Settings that are missing, or are something else, take their defaults. */
export function normaliseRigDrawings(value: unknown): RigDrawings {
  const stored = asObject(value);
  const settings = asObject(stored.settings);
  // The settings whose stored type doesn't fit, missing ones included. A scale stored as the text
  // "50" is among them, because its default is a number.
  const usual = Object.entries(defaultRigDrawingSettings).filter(([key, own]) => typeof settings[key] !== typeof own);
  // Later spreads win: defaults, then what is stored, then defaults again where the type was
  // wrong. The two fields after them are objects, for which typeof says too little, so they get
  // checks of their own. An empty list of categories stays empty and isn't replaced by the full
  // one.
  return {
    settings: {
      ...defaultRigDrawingSettings,
      ...settings,
      ...Object.fromEntries(usual),
      visibleCategories: Array.isArray(settings.visibleCategories)
        ? settings.visibleCategories.filter(isSceneObjectKind)
        : [...sceneObjectKinds],
      sceneVisibility: normaliseSceneVisibility(settings.sceneVisibility),
    },
    sheets: Array.isArray(stored.sheets) ? stored.sheets.filter(isSheet).map(normaliseSheet) : [],
    customObjectTemplates: Array.isArray(stored.customObjectTemplates)
      ? stored.customObjectTemplates.filter(isTemplate)
      : [],
  };
}

/** The form that is saved: drawings are made again from the show, so their pictures stay out of its file. */
export function clearRigSheetRenders(rigDrawings: RigDrawings): RigDrawings {
  // The picture becomes empty text and isn't removed, because isSheet drops a sheet without a text
  // in svg when the file is read again.
  const sheets = rigDrawings.sheets.map((sheet) => ({
    ...sheet,
    svg: '',
    sourceFingerprint: '',
    generatedAt: '',
    stale: true,
  }));
  return { ...rigDrawings, sheets };
}

/** Positions that are gone have no sheet. Changes the show. */
export function removePositionSheets(show: Pick<Show, 'rigDrawings'>, positionIds: ReadonlySet<string>): void {
  const { rigDrawings } = show;
  // Leaves the array itself untouched when no sheet goes.
  if (!rigDrawings.sheets.some(({ positionId }) => positionIds.has(positionId))) return;
  rigDrawings.sheets = rigDrawings.sheets.filter(({ positionId }) => !positionIds.has(positionId));
}

function isSceneObjectKind(value: unknown): value is SceneObjectKind {
  return sceneObjectKinds.some((kind) => kind === value);
}

function isTemplate(value: unknown): value is SceneObjectTemplate {
  return isRecord(value) && typeof value.name === 'string' && isSceneObjectKind(value.kind);
}

/** What the list of sheets writes. */
const listedFields = ['id', 'name', 'fixtureCount', 'scale'];

/**
 * A listed field may be missing, but an object in place of a text or number costs the sheet its
 * place.
 */
function isSheet(value: unknown): value is RigSheet {
  return isRecord(value) && typeof value.svg === 'string' && !listedFields.some((field) => isRecord(value[field]));
}

function normaliseSheet(sheet: RigSheet): RigSheet {
  // A sheet without an override must stay without one.
  if (!sheet.sceneVisibilityOverride) return sheet;
  return { ...sheet, sceneVisibilityOverride: normaliseSceneVisibility(sheet.sceneVisibilityOverride) };
}
