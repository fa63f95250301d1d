import { expect, test } from 'vitest';
import { encodeSharingParts, fillTexts } from './shared-texts';

test('equal parts are written once, and are one record for whoever reads them', () => {
  const range = () => ({ label: 'Open', from: 0, to: 255, wheel: { name: 'Gobos', slots: ['Breakup', 'Leaves'] } });
  const record = { channels: [range(), range(), { range: range() }], marks: ['=:0', '=:1'], none: undefined };
  const bytes = encodeSharingParts(record);
  const text = new TextDecoder().decode(bytes);
  expect(text.match(/Breakup/g)).toHaveLength(1);
  const read = fillTexts(JSON.parse(text)) as typeof record;
  expect(read).toEqual({ channels: record.channels, marks: record.marks });
  expect(read.channels[0]).toBe(read.channels[1]);
  expect(encodeSharingParts(structuredClone(record))).toEqual(bytes);
});
