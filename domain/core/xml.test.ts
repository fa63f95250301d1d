import { expect, test } from 'vitest';
import { childElements, parseXml, writeXml } from './xml';

test('reads and writes a document as it stands', () => {
  const text = '<a b="1 &amp; 2" a="&lt;"> <b/><!-- note --><c><![CDATA[<x>]]></c><b>é</b></a>';
  const root = parseXml(`\uFEFF<?xml version="1.0"?>${text}`).documentElement;
  if (!root) throw new Error('no root');
  expect(writeXml(root)).toBe(text);
  expect(childElements(root).map((child) => child.localName)).toEqual(['b', 'c', 'b']);
  expect(childElements(root, 'b').map((child) => child.textContent)).toEqual(['', 'é']);
});

test.each(['', 'plain text', '<a>', '<a><b></a></b>', '<a b=1/>', '<a b/>', '<a/><b/>', '<a>&unknown;</a>'])(
  'refuses %j',
  (text) => {
    expect(() => parseXml(text)).toThrow();
  },
);
