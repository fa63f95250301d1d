import { expect, it } from 'vitest';
import { parseGdtfXml, serialiseGdtfXml } from './description';
import { canonicalGdtfNode, collectSubtree } from './tree';

const declaration = '<?xml version="1.0" encoding="UTF-8"?>';

it('writes everything back as it was read', () => {
  const root = [
    '<GDTF DataVersion="1.2" xmlns:own="urn:x">\n  <!-- by hand -->',
    '<?tool a="1"?><?bare?>',
    '<FixtureType Name="A &amp; &quot;B&quot; &lt;&#10;&#9;" own:Odd="1" __proto__="x"><own:Extra/>',
    '<Models><![CDATA[<raw> & ]]></Models>1 &lt; 2 &gt; 0&#13;</FixtureType>\n</GDTF>',
  ].join('');
  const document = parseGdtfXml(`\uFEFF<?xml version="1.0"?>\n<!-- gone -->${root}<!-- gone -->`);
  expect(serialiseGdtfXml(document)).toBe(declaration + root);
});

it('gives nodes of their own to each reading', () => {
  const [one, other] = ['b="2" a="1"', 'a="1"\n b="2"'].map((attributes) =>
    parseGdtfXml(`<GDTF><FixtureType ${attributes}>\n<Models/> </FixtureType></GDTF>`),
  );
  const ids = [one, other].flatMap((document) => (document ? collectSubtree(document.root).map(({ id }) => id) : []));
  expect(new Set(ids).size).toBe(10);
  expect(one && canonicalGdtfNode(one.root)).toEqual(other && canonicalGdtfNode(other.root));
});

it('reads plain files as any other', () => {
  const plain = [
    '<GDTF DataVersion="1.2"><!-- a --><FixtureType\r\n  Name=\'1\t&#x41;&apos;&#66;\'>\r\n',
    ' <Models></Models>a &lt; b<Wheels /></FixtureType ></GDTF>\n',
  ].join('');
  const own = parseGdtfXml(`<?xml version="1.0" encoding="UTF-8"?>\n${plain}`);
  // An instruction is left to the reader that knows everything.
  const other = parseGdtfXml(`<?own?>${plain}`);
  expect(serialiseGdtfXml(own)).toBe(serialiseGdtfXml(other));
  expect(own.root.children[1]?.attrs).toEqual({ Name: "1 A'B" });
  expect(canonicalGdtfNode(own.root)).toEqual(canonicalGdtfNode(other.root));
});

const invalid = 'Choose a valid GDTF description with one fixture type.';
const unsupported = 'This fixture contains an unsupported XML declaration or is too large.';

it.each([
  ['<GDTF><FixtureType></GDTF>', invalid],
  ['', invalid],
  ['<gdtf><FixtureType/></gdtf>', invalid],
  ['<GDTF/>', invalid],
  ['<GDTF><FixtureType a="1" a="1"/></GDTF>', invalid],
  ['<GDTF><FixtureType a="&own;"/></GDTF>', invalid],
  ['<GDTF><FixtureType/></GDTF><GDTF/>', invalid],
  ['<GDTF><FixtureType/></GDTF>a', invalid],
  ['<GDTF><FixtureType/>', invalid],
  ['<GDTF><FixtureType/><FixtureType/></GDTF>', invalid],
  [`<GDTF><FixtureType/>${'<a>'.repeat(20_000)}${'</a>'.repeat(20_000)}</GDTF>`, invalid],
  ['<GDTF><FixtureType/><!-- <!doctype --></GDTF>', unsupported],
  ['<!DOCTYPE x [<!ENTITY a "b">]><GDTF><FixtureType/></GDTF>', unsupported],
  [`<GDTF><FixtureType/></GDTF>${' '.repeat(12_000_000)}`, unsupported],
])('refuses %.60s', (text, message) => {
  expect(() => parseGdtfXml(text)).toThrow(message);
});

it('writes what can be read again, whatever was typed or stands in a draft', () => {
  const document = parseGdtfXml('<GDTF><FixtureType/></GDTF>');
  const node = (tag: string, text: string) => ({ id: text, tag, attrs: { target: 'x' }, children: [], text });
  const root = {
    ...document.root,
    attrs: { Name: 'a\u0001\uFFFEb', 'own:Odd': '1' },
    children: [
      ...document.root.children,
      node('#comment', 'a--b-'),
      node('#cdata', 'a]]>b'),
      node('#instruction', 'a?>b'),
    ],
  };
  const written = parseGdtfXml(serialiseGdtfXml({ ...document, root })).root;
  expect(written.attrs).toEqual({ Name: 'ab', 'own:Odd': '1', 'xmlns:own': 'urn:own' });
  expect(written.children.slice(1).map(({ text }) => text)).toEqual(['a- -b- ', 'a]]', '>b', 'a? >b']);
});
