/*
 * Checks the editor's helpers that turn attribute texts into numbers and that write edits back.
 * Nearly all tests read one parsed description. The edits answer with a new document and leave the
 * given one as it was, so each test can start from the same description, and a chain of edits has
 * to pass on the latest result.
 */
import { expect, it } from 'vitest';
import { parseGdtfXml } from '../../../domain/gdtf-document/description';
import { nodeOf } from '../../../domain/gdtf-document/testing';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { readPathPoint, writeBeamRadius } from './animation-path';
import {
  facetProjectedAngle,
  facetProjectedScale,
  formatFacetRotation,
  parseFacetRotation,
  turnedFacet,
} from './facets';
import { colourSpacePoints, gamutPoints, responseCurve, spectrumPoints } from './light-data';
import {
  checkImage,
  drawingBox,
  drawingViews,
  findImageAsset,
  fixtureImage,
  removeDrawing,
  removeMesh,
  setDrawing,
  setFixtureImage,
  setImage,
  setMesh,
} from './media';
import { moveMatrix, readPlacement, turnMatrix } from './position';
import { dropPosition } from './wheel-slots';

/**
 * Good values stand beside ones to be left out: a Green x of 1.2, a gamut point with one number,
 * an energy of -1 and a measurement without a wavelength.
 */
const document = parseGdtfXml(
  `<GDTF DataVersion="1.2"><FixtureType Thumbnail="photo.png"><Wheels><Wheel Name="W"><Slot Name="A"/><Slot Name="B"/><Slot Name="C"/></Wheel></Wheels>
  <PhysicalDescriptions><ColorSpace Mode="Custom" Red="0.6,0.3" Green="1.2,0.3"/><Gamuts><Gamut Points="0.6,0.3,1 0.3,0.6,1 0.1"/></Gamuts>
  <Emitters><Emitter><Measurement><MeasurementPoint WaveLength="600" Energy="1"/><MeasurementPoint WaveLength="500" Energy="2"/><MeasurementPoint WaveLength="400" Energy="-1"/><MeasurementPoint Energy="1"/></Measurement></Emitter></Emitters>
  <DMXProfiles><DMXProfile><Point DMXPercentage="50" CFC0="10" CFC1="100"/></DMXProfile></DMXProfiles></PhysicalDescriptions>
  <Models><Model Name="Head"/></Models></FixtureType></GDTF>`,
);
const file = (name: string, type = '') => ({ name, type, size: 10 });

it('places and turns a part without touching what was not edited', () => {
  // An empty matrix counts as unturned and unmoved. The offset is given in thousandths of what the
  // matrix holds: 250 is written as 0.25, in the last column of the axis's row.
  expect(moveMatrix('', 2, 250)).toBe('{1,0,0,0}{0,1,0,0}{0,0,1,0.25}{0,0,0,1}');
  const turned = turnMatrix(moveMatrix('', 2, 250), 2, 90);
  expect(turned).toBe('{0,-1,0,0}{1,0,0,0}{0,0,1,0.25}{0,0,0,1}');
  // The index serves as the axis. Each turn sets its angle and doesn't add to it: the third axis
  // stood at 90 and ends at 50.
  const askew = [20, -35, 50].reduce((matrix, angle, axis) => turnMatrix(matrix, axis as 0 | 1 | 2, angle), turned);
  expect(readPlacement(askew)).toEqual({ x: 0, y: 0, z: 250, rotation: [20, -35, 50] });
  expect(readPlacement('{1,2,3}')).toEqual({ x: 0, y: 0, z: 0, rotation: [0, 0, 0] });
});

it('turns a facet and keeps its size', () => {
  // Two rows are enough, as the third is filled in as 0,0,1. The rounding allows for a cosine of
  // 90 degrees that isn't exactly 0.
  const matrix = turnedFacet(parseFacetRotation('{2,0,0}{0,2,0}'), 90, 2);
  expect(matrix.map((value) => Math.round(value))).toEqual([0, 2, 0, -2, 0, 0, 0, 0, 1]);
  const read = parseFacetRotation(formatFacetRotation(matrix));
  expect([facetProjectedAngle(read), facetProjectedScale(read)]).toEqual([90, 2]);
});

it('drops a slot where it is shown, counted without itself', () => {
  const wheel = nodeOf(document, 'Wheel');
  const [a = '', , c = ''] = ['A', 'B', 'C'].map((name) => nodeOf(document, 'Slot', name).id);
  // Without A the order is B, C, so after C is place 2, and before B is place 0, though B is shown
  // at 1.
  expect([dropPosition(wheel, a, 2, true), dropPosition(wheel, c, 0, false), dropPosition(wheel, a, 1, false)]).toEqual(
    [2, 0, 0],
  );
});

it('reads the path of an animation wheel, and refuses a beam without a size', () => {
  // Half a point isn't kept: one missing or unreadable number makes both 0.
  expect([readPathPoint('0.2;0.3'), readPathPoint('0.2'), readPathPoint('a,1')]).toEqual([
    [0.2, 0.3],
    [0, 0],
    [0, 0],
  ]);
  expect(() => writeBeamRadius(document, nodeOf(document, 'Slot'), '0')).toThrow('Enter a radius greater than zero.');
});

it('reads the numbers of colours and light, and leaves out what is none', () => {
  expect(colourSpacePoints(nodeOf(document, 'ColorSpace')).primaries).toEqual([{ x: 0.6, y: 0.3, name: 'R' }]);
  expect(gamutPoints(nodeOf(document, 'Gamut'))).toHaveLength(2);
  // The points come sorted by wavelength, not in the order of the file.
  expect(spectrumPoints(nodeOf(document, 'Measurement')).map(({ wavelength }) => wavelength)).toEqual([500, 600]);
  const curve = responseCurve(nodeOf(document, 'DMXProfile'));
  // The index is the percentage. Before the first point the output equals the input; from 50 on it
  // is 10 + 100 × (1 − 0.5) = 60 at full.
  expect([curve[49]?.value, curve[50]?.value, curve[100]?.value]).toEqual([49, 10, 60]);
});

it('puts a picture where the format looks for it', () => {
  expect(() => checkImage('MediaFileName', file('a.jpg', 'image/jpeg'))).toThrow('must be PNG files');
  const slot = nodeOf(document, 'Slot');
  const pictured = setImage(document, slot, 'MediaFileName', file('stars.png'), 'AAAA');
  expect(Object.keys(pictured.assets)).toEqual(['wheels/stars.png']);
  expect(attributeOf(nodeOf(pictured, 'Slot'), 'MediaFileName')).toBe('stars');
  // The search passes over the folder in front and the case of letters.
  expect(findImageAsset(pictured, 'MediaFileName', 'Maker/STARS')).toBe('wheels/stars.png');
  // Another picture of that name leaves the first slot its own.
  const second = setImage(pictured, nodeOf(pictured, 'Slot', 'B'), 'MediaFileName', file('Stars.png'), 'BBBB');
  expect(second.assets).toEqual({ 'wheels/stars.png': 'AAAA', 'wheels/Stars 2.png': 'BBBB' });
  expect(attributeOf(nodeOf(second, 'Slot', 'B'), 'MediaFileName')).toBe('Stars 2');

  const fixtureType = nodeOf(document, 'FixtureType');
  const shown = setFixtureImage(document, fixtureType, 'png', file('new.png'), 'AAAA');
  // The name already in Thumbnail is kept, whatever the chosen file is called.
  expect(fixtureImage(shown, nodeOf(shown, 'FixtureType'), 'png')).toBe('photo.png');
});

it('keeps the name of a model as long as one of its files is left', () => {
  const [top] = drawingViews;
  if (!top) throw new Error('There are three views.');
  // Looked up afresh after each edit. The first edit below can't use it, because current has no
  // value until that edit is done.
  const model = () => nodeOf(current, 'Model');
  // The file is stored under the model's name, with its extension in small letters.
  let current = setMesh(document, nodeOf(document, 'Model'), undefined, file('body.3DS'), 'AAAA');
  current = setDrawing(current, model(), top, 'AAAA');
  expect(Object.keys(current.assets)).toEqual(['models/3ds/Head.3ds', 'models/svg/Head.svg']);
  current = removeMesh(current, model(), 'models/3ds/Head.3ds');
  expect(attributeOf(model(), 'File')).toBe('Head');
  current = removeDrawing(current, model(), 'models/svg/Head.svg');
  expect(attributeOf(model(), 'File')).toBe('');
});

// A box without width is passed over, and 1024 by 1024 stands in when no size is given either.
// Units such as mm are dropped.
it.each([
  ['<svg viewBox="10 20 300 400">', [10, 20, 300, 400]],
  ["<svg viewbox='0,0,0,9'>", [0, 0, 1024, 1024]],
  ['<svg width="50mm" height="60">', [0, 0, 50, 60]],
])('finds the box of the drawing %s', (text, [x, y, width, height]) => {
  expect(drawingBox(text)).toEqual({ x, y, width, height });
});
