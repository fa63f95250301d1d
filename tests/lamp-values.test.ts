import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { beforeAll, describe, expect, test } from 'vitest';
import { attributePercentFromDmx, physicalValueAtPercent } from '../domain/fixtures/physical-values';
import { readGdtfArchive } from '../domain/gdtf/archive';
import { createPersonalitiesFromGdtf } from '../domain/gdtf/fixture-types';
import type { Attribute, Personality } from '../domain/records/fixture-types';
import {
  activeGobosFromDmx,
  goboRotationFromDmx,
  irisFromDmx,
  prismFromDmx,
  prismRotationFromDmx,
  strobeFromDmx,
} from '../domain/visualiser/beam-from-dmx';
import { LampLight } from '../domain/visualiser/display-colour';
import { createLampReader } from '../domain/visualiser/lamp-reader';
import { lampCellValueCount, lampValue, lampValueCount } from '../domain/visualiser/lamp-values';

/** Fixture files of makers, which are not part of the project. */
const folder = path.resolve('../shared/files');

const degrees = 180 / Math.PI;

const typesOf = async (name: string) => {
  const fixture = await readGdtfArchive(new Uint8Array(readFileSync(path.join(folder, name))), name);
  const modes = fixture.modes.map((mode) => mode.name);
  return createPersonalitiesFromGdtf(fixture, modes);
};

/** Fills a row, and gives a number of it by name. */
function fastReading(personality: Personality) {
  const images: (string | undefined)[] = [];
  const reader = createLampReader(personality, (_, imageUrl) => images.push(imageUrl) - 1);
  return (bytes: Uint8Array, address: number) => {
    const values = new Float32Array(lampValueCount);
    reader.read(bytes, address - 1, values, 0, new Float32Array(lampCellValueCount), 0);
    const row = (name: keyof typeof lampValue) => values[lampValue[name]] ?? Number.NaN;
    return { row, image: images[row('gobo')] };
  };
}

describe.skipIf(!existsSync(folder))("a maker's moving head", () => {
  let spot: Personality;
  beforeAll(async () => {
    [spot] = (await typesOf('allWorking.gdtf')) as [Personality];
  });

  /** Bytes by attribute name; the rest stays at home. */
  const bytesOf = (values: Record<string, number>) => {
    const bytes = new Uint8Array(512);
    for (const { gdtf, channel, homeValue } of spot.attributes) {
      bytes[99 + channel] = values[gdtf?.attributeName ?? ''] ?? Math.round(homeValue * 2.55);
    }
    return bytes;
  };

  test('does what its bytes say', () => {
    const read = fastReading(spot);
    const look = (values: Record<string, number>) => {
      const { row, image } = read(bytesOf({ Dimmer: 255, ...values }), 101);
      const angle = (name: keyof typeof lampValue) => Math.round(row(name) * degrees);
      return { row, image, angle };
    };
    const ends = [0, 255].map((Pan) => look({ Pan, Tilt: Pan }).angle);
    expect(ends.map((angle) => angle('pan'))).toEqual([270, -268]);
    expect(look({ Pan: 0, Tilt: 0 }).angle('tilt')).toBe(-125);
    expect([0, 255].map((Zoom) => look({ Zoom }).row('zoom'))).toEqual([55, 11]);

    const gobo = look({ Gobo1: 20, Gobo2Pos: 0 });
    const shaken = look({ Gobo1: 175 });
    expect(gobo.image).toMatch(/^data:image/);
    expect(shaken.image).toBe(gobo.image);
    expect([gobo, shaken].map(({ row }) => row('goboShakeSpeed') > 0)).toEqual([false, true]);
    expect(look({ Gobo2: 40, Gobo2Pos: 255 }).angle('goboSpeed')).toBe(-1063);

    expect([127, 128].map((Prism1) => look({ Prism1 }).row('prism'))).toEqual([1, 3]);
    const shutter = [0, 4, 103, 104, 251].map((Shutter1) => {
      const { row } = look({ Shutter1 });
      return [row('intensity') > 0, row('strobeHz'), row('strobeRandom')];
    });
    expect(shutter).toEqual([
      [false, 0, 0],
      [true, 1, 0],
      [true, 12, 0],
      [true, 0, 0],
      [true, 10, 1],
    ]);
  });
});

describe.skipIf(!existsSync(folder))('lamps of makers', () => {
  test.each(['allWorking.gdtf', 'WrongDmxValue.gdtf', 'LED_PAR_64_RGBW.gdtf'])(
    'of %s are read alike one subject at a time and all at once',
    async (file) => {
      let seed = 1;
      const random = () => {
        seed = (seed * 16807) % 2147483647;
        return seed % 256;
      };
      for (const personality of await typesOf(file)) {
        const { attributes, segments = [] } = personality;
        const readRow = fastReading(personality);
        const angleOf = (name: string, read: (attribute: Attribute) => number, range: number) => {
          const attribute = attributes.find(({ key }) => key === name);
          return attribute ? physicalValueAtPercent(attribute, read(attribute), -range, range) : 0;
        };
        for (let round = 0; round < 300; round++) {
          const bytes = Uint8Array.from({ length: 512 }, random);
          const read = (attribute: Attribute) => attributePercentFromDmx(attribute, bytes, 31);
          const { row, image } = readRow(bytes, 31);
          const gobos = activeGobosFromDmx(attributes, read);
          const strobe = strobeFromDmx(attributes, read);
          const isClosed = strobe.style === 'closed';
          const plain = {
            ...{
              pan: angleOf('pan', read, 270),
              tilt: angleOf('tilt', read, 135),
              iris: irisFromDmx(attributes, read),
            },
            ...{ prism: prismFromDmx(attributes, read).facets, strobeHz: strobe.hz, strobeDuty: strobe.dutyCycle },
            prismSpeed: prismFromDmx(attributes, read).active ? prismRotationFromDmx(attributes, read).speed : 0,
            goboSpeed: gobos[0] ? goboRotationFromDmx(attributes, read, gobos[0].wheel).speed : 0,
          };
          for (const [name, value] of Object.entries(plain)) {
            const isAngle = /pan|tilt|Speed/.test(name);
            expect(row(name as keyof typeof lampValue) * (isAngle ? degrees : 1), name).toBeCloseTo(value, 2);
          }
          expect(image).toBe(gobos[0]?.imageUrl);
          if (segments.length > 0) continue;
          const { red, green, blue } = new LampLight(attributes).read(read);
          const shown = [red, green, blue].map((percent) => percent * 2.55);
          expect(row('intensity') * 255).toBeCloseTo(isClosed ? 0 : Math.max(...shown), -0.5);
        }
      }
    },
  );
});
