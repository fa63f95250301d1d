/*
 * Takes canvas output through svgFromCanvas and then the sanitiser, and checks that the line
 * styles survive both.
 */
import { expect, test } from 'vitest';
import { svgFromCanvas } from './from-canvas';
import { sanitiseButtonSvg } from './parse';

test('a dashed rectangle is dashed in its drawing, and as thick as it was drawn', () => {
  const written = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 400"><desc>A canvas</desc>
    <g transform="matrix(1 0 0 1 300 200)"><rect style="stroke: rgb(255,255,255); stroke-width: 16; stroke-dasharray: 48 28.8;
    stroke-miterlimit: 1; fill: none;" vector-effect="non-scaling-stroke" width="90" height="40"/>
    <line style="stroke: #fff; stroke-dasharray: none" x2="9"/></g></svg>`;
  // The sanitiser takes no dash pattern from a style, so the pattern is here only because it
  // became an attribute first. The line's "none" is not carried over.
  expect(sanitiseButtonSvg(svgFromCanvas(written))).toContain(
    '<rect fill="none" height="40" stroke="rgb(255,255,255)" stroke-dasharray="48 28.8" stroke-miterlimit="1" ' +
      'stroke-width="16" width="90"></rect><line stroke="#fff" x2="9"></line>',
  );
});
