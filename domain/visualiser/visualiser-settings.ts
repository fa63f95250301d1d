import { memoised } from '../core/identity';
import { isRecord } from '../core/maps';
import { clampNumber } from '../core/numbers';
import { finiteOr, oneOf } from '../core/read';
import { trimmedText } from '../core/text';
import type { Fixture, FixtureVisualiserSettings } from '../records/patch';
import type { UserSetting } from '../records/show';
import { readShowSetting, type ShowSettingKey } from '../show/settings';

type Gel = NonNullable<FixtureVisualiserSettings['gel']>;

export const gelCatalogue: readonly Required<Gel>[] = [
  { id: 'lee-201', name: 'LEE 201 Full CTB', colour: '#d8edff' },
  { id: 'lee-202', name: 'LEE 202 Half CTB', colour: '#e3f2ff' },
  { id: 'lee-203', name: 'LEE 203 Quarter CTB', colour: '#edf7ff' },
  { id: 'lee-103', name: 'LEE 103 Straw', colour: '#fff0ad' },
  { id: 'lee-106', name: 'LEE 106 Primary Red', colour: '#ff3038' },
  { id: 'lee-119', name: 'LEE 119 Dark Blue', colour: '#2848b8' },
  { id: 'lee-124', name: 'LEE 124 Dark Green', colour: '#2a9a55' },
  { id: 'rosco-r02', name: 'Rosco R02 Bastard Amber', colour: '#ffd3a0' },
  { id: 'rosco-r27', name: 'Rosco R27 Medium Red', colour: '#e7383f' },
  { id: 'rosco-r80', name: 'Rosco R80 Primary Blue', colour: '#315ac7' },
  { id: 'rosco-r90', name: 'Rosco R90 Dark Yellow Green', colour: '#7fb448' },
];

/** How all 3D views of a show draw. */
export interface VisualiserSettings {
  grid: boolean;
  labels: boolean;
  beams: boolean;
  haze: boolean;
  /** Share of the light that a metre of haze scatters. */
  hazeDensity: number;
  beamExposure: number;
  quality: 'low' | 'medium' | 'high';
  /** Pixels drawn for each one of the screen, in one direction. */
  resolution: 0.5 | 1 | 1.5 | 2;
  /** One beam for each emitter of a fixture's model, in place of one for the fixture. */
  physicalEmitters: boolean;
  debug: boolean;
}

const standardSettings: Readonly<VisualiserSettings> = {
  grid: true,
  labels: false,
  beams: true,
  haze: true,
  hazeDensity: 0.018,
  beamExposure: 1,
  quality: 'medium',
  resolution: 1,
  physicalEmitters: false,
  debug: false,
};

/** Whatever is missing or can't be is as usual; numbers that go too far stop at their end. */
export function normaliseVisualiserSettings(
  values: Readonly<Partial<Record<keyof VisualiserSettings, unknown>>> = {},
): VisualiserSettings {
  const flag = (key: 'grid' | 'labels' | 'beams' | 'haze' | 'physicalEmitters' | 'debug') =>
    typeof values[key] === 'boolean' ? values[key] : standardSettings[key];
  return {
    grid: flag('grid'),
    labels: flag('labels'),
    beams: flag('beams'),
    haze: flag('haze'),
    hazeDensity: clampNumber(finiteOr(values.hazeDensity, standardSettings.hazeDensity), 0, 0.08),
    beamExposure: clampNumber(finiteOr(values.beamExposure, standardSettings.beamExposure), 0.05, 2),
    quality: oneOf(['low', 'medium', 'high'] as const, values.quality, standardSettings.quality),
    resolution: oneOf([0.5, 1, 1.5, 2] as const, values.resolution, standardSettings.resolution),
    physicalEmitters: flag('physicalEmitters'),
    debug: flag('debug'),
  };
}

/** The same record as long as the show says the same. */
export const readVisualiserSettings = memoised((userSettings: readonly UserSetting[]): VisualiserSettings => {
  const read = (key: ShowSettingKey) => readShowSetting(userSettings, key);
  return normaliseVisualiserSettings({
    grid: read('visualiser3dGrid'),
    labels: read('visualiser3dLabels'),
    beams: read('visualiser3dBeams'),
    haze: read('visualiser3dHaze'),
    hazeDensity: read('visualiser3dHazeDensity'),
    beamExposure: read('visualiser3dBeamExposure'),
    quality: read('visualiser3dQuality'),
    resolution: read('visualiser3dResolution'),
    physicalEmitters: read('visualiser3dPhysicalEmitters'),
    debug: read('visualiser3dDebug'),
  });
});

/** How the visualisers show a fixture; nothing when everything is as its type says. */
export function normaliseFixtureVisualiserSettings(value: unknown): FixtureVisualiserSettings | undefined {
  if (!isRecord(value)) return undefined;
  const settings: FixtureVisualiserSettings = {};
  const beamAngle = numberWithin(value.beamAngle, 0.1, 160);
  const focus = numberWithin(value.focus, 0, 100);
  const intensityScale = numberWithin(value.intensityScale, 0, 400);
  const gel = normaliseGel(value.gel);
  if (beamAngle !== undefined) settings.beamAngle = beamAngle;
  if (focus !== undefined) settings.focus = focus;
  if (intensityScale !== undefined && intensityScale !== 100) settings.intensityScale = intensityScale;
  if (gel) settings.gel = gel;
  return Object.keys(settings).length > 0 ? settings : undefined;
}

/** "#rgb" and "#rrggbb" as "#rrggbb" in small letters. */
export function normaliseGelColour(value: unknown): string | undefined {
  const digits = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(trimmedText(value))?.[1]?.toLowerCase();
  return digits && `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`;
}

export function fixtureGelName(fixture: Pick<Fixture, 'visualiserSettings'>): string | undefined {
  return settingsOf(fixture)?.gel?.name;
}

export function fixtureGelColour(fixture: Pick<Fixture, 'visualiserSettings'>, fallback: string): string {
  return settingsOf(fixture)?.gel?.colour ?? fallback;
}

export function fixtureIntensityScale(fixture: Pick<Fixture, 'visualiserSettings'>, value: number): number {
  const scale = settingsOf(fixture)?.intensityScale;
  return scale === undefined ? value : (value * scale) / 100;
}

function settingsOf(fixture: Pick<Fixture, 'visualiserSettings'>): FixtureVisualiserSettings | undefined {
  return normaliseFixtureVisualiserSettings(fixture.visualiserSettings);
}

function normaliseGel(value: unknown): Gel | undefined {
  if (!isRecord(value)) return undefined;
  const colour = normaliseGelColour(value.colour);
  const name = trimmedText(value.name).slice(0, 80);
  if (!colour || !name) return undefined;
  return typeof value.id === 'string' ? { id: value.id, name, colour } : { name, colour };
}

/** Dialogs give numbers as text; an empty field gives nothing. */
function numberWithin(value: unknown, min: number, max: number): number | undefined {
  if (value === undefined || value === null || value === '' || typeof value === 'object') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? clampNumber(number, min, max) : undefined;
}
