import { lampCells } from '../fixtures/lasers';
import type { Attribute, Personality } from '../records/fixture-types';
import type { WheelSlotLook } from '../records/gdtf';
import { animationLook, animationWheelOf, strobeDutyCycle } from './beam-from-dmx';
import { type FixtureBeam, resolveFixtureBeams } from './beam-sources';
import { LampLight, lampLights } from './display-colour';
import { buildGdtfFixtureModel } from './gdtf-models';
import type { LampStretch } from './lamp-functions';
import { LampOptics, type WheelState, withFallbacks } from './lamp-optics';
import { type GoboNumbers, type LampReader, lampCellCount, lampCellValueCount, lampValue } from './lamp-values';
import { type LiveAttribute, LiveChannels, readLive } from './live-channels';

/** With a beam, reads what comes out of that emitter of the fixture alone. */
export function createLampReader(personality: Personality, gobos: GoboNumbers, beam?: FixtureBeam): LampReader {
  return new Reader(personality, gobos, beam);
}

const defaultZoom = 32.5;
const radians = Math.PI / 180;
const bladeEnds = ['blade1A', 'blade1B', 'blade2A', 'blade2B', 'blade3A', 'blade3B', 'blade4A', 'blade4B'] as const;

interface Picture {
  number: number;
  look: WheelSlotLook;
}

class Reader implements LampReader {
  readonly cellCount: number;
  readonly hasZoom: boolean;
  readonly hasFocus: boolean;
  private readonly lights: readonly LampLight[];
  private readonly optics: LampOptics;
  private readonly pictures = new Map<LampStretch, Picture>();
  private readonly zoom: number;
  private readonly channels: LiveChannels;
  /** Linear red, green and blue of the light at hand. */
  private readonly colour = new Float64Array(3);
  private readonly sum = new Float64Array(3);

  constructor(personality: Personality, gobos: GoboNumbers, beam: FixtureBeam | undefined) {
    const copies = new Map<Attribute, LiveAttribute>();
    const live = (attributes: readonly Attribute[] = []) =>
      attributes.map((attribute) => {
        const copy = copies.get(attribute) ?? { ...attribute, percent: attribute.homeValue };
        copies.set(attribute, copy);
        return copy;
      });
    const attributes = live(beam?.attributes ?? personality.attributes);
    const segments = beam
      ? []
      : (personality.segments ?? []).map((cell) => ({ ...cell, attributes: live(cell.attributes) }));
    // What only cells have is read from the first of them.
    const others = beam ? live(beam.fallbackAttributes) : segments[0]?.attributes;
    this.lights = beam
      ? [new LampLight(attributes, others, beam.masterDimmerChannel)]
      : lightsAcross({ ...personality, attributes, segments });
    this.cellCount = this.lights.length > 1 ? Math.min(lampCellCount, this.lights.length) : 0;
    this.optics = new LampOptics(withFallbacks(attributes, others));
    const { physical } = beam ?? resolveFixtureBeams(personality, buildGdtfFixtureModel(personality))[0] ?? {};
    this.zoom = physical?.fieldAngle ?? physical?.beamAngle ?? defaultZoom;
    for (const { slot, device, wheel } of this.optics.pictures) {
      const look = device === 'gobo' ? slot.look : animationLook(slot, wheel, personality.metadata?.wheels);
      this.pictures.set(slot, { number: gobos(slot.slot, look.imageUrl), look });
    }

    const lit = this.lights.flatMap((light) => light.attributes);
    const used = new Set([...this.optics.attributes, ...lit]);
    const patched = [...copies.values()].filter((attribute) => attribute.channel > 0 && used.has(attribute));
    this.channels = new LiveChannels(patched, this.optics.wayAttributes);
    this.optics.read(readLive);
    this.hasZoom = this.optics.zoom !== undefined;
    this.hasFocus = this.optics.focus !== undefined;
  }

  get breaks() {
    return this.channels.breaks;
  }

  get home() {
    return this.channels.home;
  }

  get uses() {
    return this.channels.uses;
  }

  read(
    bytes: Uint8Array,
    start: number,
    values: Float32Array,
    valuesStart: number,
    cells: Float32Array,
    cellsStart: number,
  ): void {
    this.channels.read(bytes, start);
    const optics = this.optics.read(readLive);
    this.writeLight(values, valuesStart, cells, cellsStart);
    this.writeWay(values, valuesStart);
    const { blades } = optics;
    const at = valuesStart;
    values[at + lampValue.zoom] = optics.zoom ?? this.zoom;
    values[at + lampValue.iris] = optics.iris;
    values[at + lampValue.focus] = optics.focus ?? 0.5;
    values[at + lampValue.frost] = optics.frost;
    values[at + lampValue.goboScale] = optics.goboScale;
    values[at + lampValue.goboX] = optics.goboX;
    values[at + lampValue.goboY] = optics.goboY;
    values[at + lampValue.strobeHz] = optics.strobeHz;
    values[at + lampValue.strobeDuty] = strobeDutyCycle(optics.strobeStyle);
    values[at + lampValue.strobeRandom] = optics.strobeStyle.startsWith('random') ? 1 : 0;
    for (const name of bladeEnds) values[at + lampValue[name]] = blades[name];
    values[at + lampValue.frameAngle] = blades.rotation * radians;
    this.writeGobos(values, at);
    this.writePrism(values, at);
  }

  readWay(bytes: Uint8Array, start: number, values: Float32Array, valuesStart: number): void {
    this.channels.readWay(bytes, start);
    this.optics.readWay(readLive);
    this.writeWay(values, valuesStart);
  }

  private writeWay(values: Float32Array, start: number): void {
    values[start + lampValue.pan] = (this.optics.pan ?? 0) * radians;
    values[start + lampValue.tilt] = (this.optics.tilt ?? 0) * radians;
  }

  private writeLight(values: Float32Array, valuesStart: number, cells: Float32Array, cellsStart: number): void {
    const { lights, sum, colour, cellCount } = this;
    const open = this.optics.strobeStyle === 'closed' ? 0 : 1;
    sum.fill(0);
    if (cellCount > 0) cells.fill(0, cellsStart, cellsStart + lampCellValueCount);
    for (let index = 0; index < lights.length; index++) {
      this.readColour(lights[index] as LampLight, open);
      for (let channel = 0; channel < 3; channel++)
        sum[channel] = at(sum, channel) + at(colour, channel) / lights.length;
      if (cellCount === 0) continue;
      const cell = Math.floor((index * cellCount) / lights.length);
      const first = Math.ceil((cell * lights.length) / cellCount);
      const next = Math.ceil(((cell + 1) * lights.length) / cellCount);
      const start = cellsStart + cell * 4;
      for (let channel = 0; channel < 3; channel++) {
        cells[start + channel] = at(cells, start + channel) + at(colour, channel) / (next - first);
      }
      cells[start + 3] = 1;
    }
    const brightest = Math.max(at(sum, 0), at(sum, 1), at(sum, 2));
    const scale = brightest > 0 ? 1 / brightest : 0;
    values[valuesStart + lampValue.intensity] = brightest;
    values[valuesStart + lampValue.red] = at(sum, 0) * scale;
    values[valuesStart + lampValue.green] = at(sum, 1) * scale;
    values[valuesStart + lampValue.blue] = at(sum, 2) * scale;
  }

  /** Hues are as on the screen's colour keys; a dimmer at half gives half the light. */
  private readColour(light: LampLight, open: number): void {
    const { red, green, blue } = light.read(readLive);
    const brightest = Math.max(red, green, blue);
    const level = (open * brightest) / 100;
    this.colour[0] = level === 0 ? 0 : level * linearShare(red / brightest);
    this.colour[1] = level === 0 ? 0 : level * linearShare(green / brightest);
    this.colour[2] = level === 0 ? 0 : level * linearShare(blue / brightest);
  }

  /** Two pictures fit into a beam: those of the first two gobo wheels, or of a gobo wheel and an animation wheel. */
  private writeGobos(values: Float32Array, start: number): void {
    const { gobos, animations } = this.optics;
    const first = nextInBeam(gobos, undefined);
    const second = first && nextInBeam(gobos, first);
    const animation = nextInBeam(animations, undefined);
    values[start + lampValue.gobo] = this.pictureOf(first)?.number ?? -1;
    values[start + lampValue.goboAngle] = (first?.angle ?? 0) * radians;
    values[start + lampValue.goboSpeed] = (first?.speed ?? 0) * radians;
    values[start + lampValue.goboShake] = (first?.shake ?? 0) * radians;
    values[start + lampValue.goboShakeSpeed] = first?.shakeSpeed ?? 0;

    const disc = animation && animationWheelOf(animation, this.pictureOf(animation)?.look ?? {});
    const other = animation ?? second;
    values[start + lampValue.gobo2] = this.pictureOf(other)?.number ?? -1;
    values[start + lampValue.gobo2Angle] = (other?.angle ?? 0) * radians + (disc ? Math.atan2(disc.y, disc.x) : 0);
    values[start + lampValue.gobo2Speed] = (other?.speed ?? 0) * radians;
    values[start + lampValue.gobo2Shift] = disc ? Math.hypot(disc.x, disc.y) : 0;
    values[start + lampValue.gobo2Scale] = disc?.radius ?? 1;
  }

  private writePrism(values: Float32Array, start: number): void {
    const prism = nextInBeam(this.optics.prisms, undefined);
    values[start + lampValue.prism] = prism?.slot?.facets ?? 1;
    values[start + lampValue.prismAngle] = (prism?.angle ?? 0) * radians;
    values[start + lampValue.prismSpeed] = (prism?.speed ?? 0) * radians;
  }

  private pictureOf(wheel: WheelState | undefined): Picture | undefined {
    return wheel?.slot && this.pictures.get(wheel.slot);
  }
}

const at = (numbers: Float32Array | Float64Array, index: number) => numbers[index] ?? 0;

/** From a share of the screen's brightest value to a share of light. */
export const linearShare = (share: number) => (share >= 1 ? 1 : share <= 0 ? 0 : share ** 2.2);

/** The first wheel with something in the beam, or the first after another one. */
function nextInBeam(wheels: readonly WheelState[], after: WheelState | undefined): WheelState | undefined {
  let isPast = after === undefined;
  for (const wheel of wheels) {
    if (isPast && wheel.slot) return wheel;
    isPast ||= wheel === after;
  }
  return undefined;
}

/** The lights of the cells as they stand side by side, when that is known. */
function lightsAcross(type: Personality): readonly LampLight[] {
  const lights = lampLights(type);
  const places = lampCells(type).map(({ cellLayout }) =>
    cellLayout?.geometryResolved ? cellLayout.physicalX : Number.NaN,
  );
  if (places.length !== lights.length || places.some(Number.isNaN)) return lights;
  return lights
    .map((light, index) => ({ light, x: places[index] ?? 0 }))
    .sort((a, b) => a.x - b.x)
    .map(({ light }) => light);
}
