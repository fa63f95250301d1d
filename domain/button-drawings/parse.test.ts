/*
 * Feeds small SVG texts to the sanitiser and compares the exact text or error that comes back.
 * Helpers wrap a fragment in a root element and take the result out of it again, so that a table
 * row holds just the part it is about. The last two tests stand on either side of the limits.
 */
import { expect, test } from 'vitest';
import { parseButtonSvgCached, sanitiseButtonSvg } from './parse';

const svg = (content: string, attributes = 'viewBox="0 0 10 10"') =>
  `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`;
const path = '<path d="M0 0h1"></path>';

/** What is left inside the root element. */
const inside = (content: string) => /^<svg [^>]*>(.*)<\/svg>$/.exec(sanitiseButtonSvg(svg(content)))?.[1];

test('writes one form, which stays as it is', () => {
  // The root has no viewBox, so 24px and 12 give "0 0 24 12". The encoded line break in the path
  // data becomes a space.
  const source = svg(`<!-- a --> <path stroke="red" d="M0 0&#10;h1" fill="none"/>text`, 'width="24px" height="12"');
  const canonical =
    '<svg fill="#ffffff" height="100%" viewBox="0 0 24 12" width="100%" xmlns="http://www.w3.org/2000/svg">' +
    '<path d="M0 0 h1" fill="none" stroke="red"></path></svg>';
  expect(sanitiseButtonSvg(source)).toBe(canonical);
  // The canonical text must come back unchanged, or a stored drawing would differ from itself once
  // it is read again.
  expect(sanitiseButtonSvg(canonical)).toBe(canonical);
  expect(sanitiseButtonSvg(`\`\`\`svg\n${source}\n\`\`\``)).toBe(canonical);
});

// A plain path stands beside or around the unwanted parts, to show that these are left out without
// refusing the drawing.
test.each([
  ['scripts and pictures', `<script>alert(1)</script><image href="x.png"/><text>a</text>${path}`, path],
  ['foreign elements', `<g xmlns="http://www.w3.org/1999/xhtml"><path d="M1 1"/></g>${path}`, path],
  ['links and events', '<path d="M0 0h1" onclick="alert(1)" href="#a" xmlns:x="x" x:fill="red"/>', path],
  ['gradients', '<path d="M0 0h1" fill="url(#paint)" stroke="url (http://a.b/c)"/>', path],
  ['addresses', '<path d="M0 0h1" id="javascript:alert(1)" transform="url(x)" clip-path="url(http://a.b#c)"/>', path],
  ['unknown styles', '<path d="M0 0h1" style="fill: url(#a); background: url(http://a.b); filter: blur(1px)"/>', path],
])('drops %s', (_, content, expected) => {
  expect(inside(content)).toBe(expected);
});

test('keeps styles, colours and references within the drawing', () => {
  // Styles are read after attributes, so the rgba fill replaces blue.
  expect(inside('<path fill="blue" style="fill: rgba(0, 50%, 1, .5); stroke-width:2"/>')).toBe(
    '<path fill="rgba(0, 50%, 1, .5)" stroke-width="2"></path>',
  );
  expect(inside('<path clip-path="url(#clip-1)" id="a &amp; &quot;b&quot;"/>')).toBe(
    '<path clip-path="url(#clip-1)" id="a &amp; &quot;b&quot;"></path>',
  );
});

/**
 * Puts the path at the given depth, with the root at 0: nested(33) has 32 groups and the path at
 * 33.
 */
const nested = (depth: number) => '<g>'.repeat(depth - 1) + path + '</g>'.repeat(depth - 1);

// Padding counts, as the length is measured before trimming. The 18,000 levels take about 126,000
// characters, so it is their depth that is refused, not their length.
test.each([
  ['no text', 5, 'SVG must be smaller than 128 KB.'],
  ['too long a text', svg(path).padEnd(131_073), 'SVG must be smaller than 128 KB.'],
  ['entities', `<!doctype svg [<!ENTITY a "b">]>${svg(path)}`, 'SVG document types and entities are not supported.'],
  ['another document', '<html></html>', 'Choose a valid SVG image.'],
  ['a broken one', '<svg><path></svg>', 'Choose a valid SVG image.'],
  ['deep nesting', svg(nested(33)), 'SVG is too complex for a palette button.'],
  ['very deep nesting', svg(nested(18_000)), 'SVG is too complex for a palette button.'],
  ['many elements', svg(path.repeat(2000)), 'SVG is too complex for a palette button.'],
  ['a flat view box', svg(path, 'viewBox="0 0 10 0"'), 'SVG has an invalid viewBox.'],
  ['text only', svg('<text>GO</text>'), 'SVG must contain vector shapes or paths (not a bitmap or text).'],
])('refuses %s', (_, source, message) => {
  expect(() => sanitiseButtonSvg(source)).toThrow(message);
  expect(parseButtonSvgCached(source)).toBeUndefined();
});

test('accepts drawings up to the limits', () => {
  expect(parseButtonSvgCached(svg(path).padEnd(131_072))).toBeDefined();
  expect(parseButtonSvgCached(svg(nested(32)))).toBeDefined();
  // With the root these are 2000 elements, the most that pass.
  expect(parseButtonSvgCached(svg(path.repeat(1999)))).toBeDefined();
});
