import { expect, test } from 'vitest';
import { normaliseVisualiserSettings, readVisualiserSettings } from './visualiser-settings';

const usual = {
  ...{ grid: true, labels: false, beams: true, haze: true, physicalEmitters: false, debug: false },
  ...{ hazeDensity: 0.018, beamExposure: 1, quality: 'medium', resolution: 1 },
};

test('settings that go too far stop at their end, and what can not be is as usual', () => {
  expect(normaliseVisualiserSettings()).toEqual(usual);
  const wrong = { grid: 0, labels: 'yes', quality: 'ultra', resolution: 3, hazeDensity: Number.NaN, beamExposure: '1' };
  expect(normaliseVisualiserSettings(wrong)).toEqual(usual);
  expect(normaliseVisualiserSettings({ hazeDensity: 5, beamExposure: 0, resolution: 0.5, haze: false })).toEqual({
    ...usual,
    ...{ hazeDensity: 0.08, beamExposure: 0.05, resolution: 0.5, haze: false },
  });
});

test('a show keeps them under their own keys', () => {
  const stored = [
    { key: 'visualiser3dLabels', value: true },
    { key: 'visualiser3dQuality', value: 'high' },
    { key: 'visualiser3dHazeDensity', value: 0.04 },
  ];
  expect(readVisualiserSettings(stored)).toEqual({ ...usual, labels: true, quality: 'high', hazeDensity: 0.04 });
});
