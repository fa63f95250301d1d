import { expect, test } from 'vitest';
import {
  labelFromCamelCase,
  labelFromId,
  nameWords,
  normaliseIdentityText,
  normaliseMatchKey,
  normaliseSearchText,
} from './text';

test('labels of ids and keys', () => {
  expect(labelFromId('cue-only')).toBe('Cue Only');
  expect(labelFromId('artnet-sacn')).toBe('ArtTimeCode');
  expect(labelFromCamelCase('goboRotate')).toBe('Gobo Rotate');
});

test('names are compared without case, gaps and plurals', () => {
  expect(normaliseIdentityText('  MAC \t Viper ')).toBe('mac viper');
  expect(normaliseSearchText(' Warm_White--Spot\t2 ')).toBe('warm white spot 2');
  expect(normaliseMatchKey('Gobo 1_Pos')).toBe('gobo1pos');
  expect(nameWords('Front Spots, bus & LEDs')).toEqual(['front', 'spot', 'bus', 'led']);
});
