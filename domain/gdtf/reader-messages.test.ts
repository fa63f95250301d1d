import { expect, it } from 'vitest';
import { bytesToDataUrl } from '../core/bytes';
import { createAssetIndex } from './assets';
import { parseGdtfDescription } from './description';
import { FixtureParts, splitFixture } from './reader-messages';

it('brings a fixture whole to the page, and each picture once', () => {
  const picture = 'x'.repeat(1_200_000);
  const set = '<ChannelSet Name="Dots"/>';
  const functions = `<ChannelFunction Wheel="W">${set}</ChannelFunction><ChannelFunction Wheel="W">${set}</ChannelFunction>`;
  const mode = `<DMXMode><DMXChannel Offset="1"><LogicalChannel Attribute="Gobo1">${functions}</LogicalChannel></DMXChannel></DMXMode>`;
  const read = () =>
    parseGdtfDescription(
      `<FixtureType><Wheels><Wheel Name="W"><Slot Name="Dots" MediaFileName="dots"/></Wheel></Wheels>${mode}${mode}
        <Models><Model File="body" Length="1" Width="1" Height="1"/></Models></FixtureType>`,
      'spot.gdtf',
      createAssetIndex([{ name: 'dots.png', url: picture }]),
      createAssetIndex([{ name: 'body.glb', url: 'data:model' }]),
    );
  const archive = Uint8Array.from({ length: 800_000 }, (_, index) => index % 251);
  const parts = new FixtureParts();
  const messages = [...splitFixture(read(), archive)].map((part) => structuredClone(part));
  expect(JSON.stringify(messages).length).toBeLessThan(2 * picture.length + archive.length);
  expect(messages.map((message) => parts.add(message)).at(-1)).toEqual({
    ...read(),
    archiveDataUrl: bytesToDataUrl(archive, 'application/zip'),
  });
});
