import { dataUrlToBytes } from '../core/bytes';
import type { XmlElement } from '../core/xml';
import type { ChannelSet } from '../records/fixture-types';
import type { GdtfColour, GdtfEmitter, GdtfWheel, GdtfWheelSlot } from '../records/gdtf';
import { numberText } from './geometry-writer';
import { addElement } from './xml-editing';

// The wheels and light sources that channels refer to, for types whose own file is gone.

const colourText = (colour: GdtfColour | undefined) =>
  colour && [colour.x, colour.y, colour.luminance].map(numberText).join(',');

export function writeWheels(
  list: XmlElement,
  wheels: readonly GdtfWheel[],
  addFile: (name: string, data: Uint8Array) => void,
): void {
  for (const { name, slots } of wheels) {
    const wheel = addElement(list, 'Wheel', { Name: name });
    for (const slot of slots) writeSlot(wheel, slot, addFile);
  }
}

function writeSlot(
  wheel: XmlElement,
  { name, colour, imageFileName, imageUrl, prismFacetTransforms = [], animationSystem }: GdtfWheelSlot,
  addFile: (name: string, data: Uint8Array) => void,
): void {
  const picture = imageFileName?.replace(/^.*[/\\]/s, '').replace(/\.[a-z]+$/i, '');
  const type = /^data:image\/([a-z]+)/.exec(imageUrl ?? '')?.[1];
  if (picture && imageUrl && type) addFile(`wheels/${picture}.${type}`, dataUrlToBytes(imageUrl));
  const slot = addElement(wheel, 'Slot', { Name: name, Color: colourText(colour), MediaFileName: picture });
  for (const { rotation, colour: facetColour } of prismFacetTransforms) {
    const rows = [0, 3, 6].map(
      (start) =>
        `{${rotation
          .slice(start, start + 3)
          .map(numberText)
          .join(',')}}`,
    );
    addElement(slot, 'Facet', { Color: colourText(facetColour), Rotation: rows.join('') });
  }
  if (!animationSystem) return;
  const point = (numbers: readonly number[]) => numbers.map(numberText).join(',');
  const { p1, p2, p3, radius } = animationSystem;
  addElement(slot, 'AnimationSystem', { P1: point(p1), P2: point(p2), P3: point(p3), Radius: radius });
}

export function writeEmitters(list: XmlElement, emitters: readonly GdtfEmitter[]): void {
  for (const { name, colour, dominantWavelength, measurements } of emitters) {
    const emitter = addElement(list, 'Emitter', {
      Name: name,
      Color: colourText(colour),
      DominantWaveLength: dominantWavelength,
    });
    for (const { physical, luminousIntensity } of measurements) {
      addElement(emitter, 'Measurement', { Physical: physical, LuminousIntensity: luminousIntensity });
    }
  }
}

/** The place on the wheel that looks like this set, counted from 1. */
export function findSlotPlace(
  wheels: readonly GdtfWheel[],
  wheelName: string | undefined,
  { imageFileName, colour, prismFacets }: ChannelSet,
): number | undefined {
  if (!imageFileName && !colour && !prismFacets) return undefined;
  const slots = wheels.find(({ name }) => name === wheelName)?.slots ?? [];
  const place = slots.findIndex(
    (slot) =>
      slot.imageFileName === imageFileName &&
      slot.prismFacets === prismFacets &&
      colourText(slot.colour) === colourText(colour),
  );
  return place < 0 ? undefined : place + 1;
}
