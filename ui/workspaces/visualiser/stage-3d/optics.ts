import { lampCellValueCount, lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';
import { beamNumbers, bounceFields } from './beam-rows';
import { type Frame, frameAt, panFrame, placeFrame, tiltFrame } from './frames';
import { blackBody, filamentLevel, shutterShare } from './light';

/** A place where light leaves a fixture: what never changes while a show runs. */
export interface BeamSource {
  /** Which lamp's numbers it follows. */
  row: number;
  /** The yoke at pan 0 in the world, the head at tilt 0 in the yoke, the lens in the head. Light leaves along -Y. */
  yoke: Frame;
  head: Frame;
  lens: Frame;
  /** Metres. */
  lensRadius: number;
  /** Kilolumens at full, open white. */
  flux: number;
  /** 0 for an even field with a hard edge, 1 for a bell-shaped wash. */
  bell: number;
  tungsten: boolean;
  /** Metres along which a bar shines, each cell with a colour of its own; 0 for a round beam. */
  length: number;
  cells: number;
}

/** Records that are made in one go in the same way are read in a third of the time. */
const sideBySide = (source: BeamSource): BeamSource => ({
  row: source.row,
  yoke: source.yoke.slice(),
  head: source.head.slice(),
  lens: source.lens.slice(),
  lensRadius: source.lensRadius,
  flux: source.flux,
  bell: source.bell,
  tungsten: source.tungsten,
  length: source.length,
  cells: source.cells,
});

/** Beams end at the walls of the hall. */
const longestBeam = 26;

/** Turns what lamps do into beams. Makes no object while it works. */
export class BeamWriter {
  beams = new Float32Array(64 * beamNumbers);
  /** How many rows of `beams` are lit. */
  count = 0;
  /** Some light is another a moment later, with the very same values. */
  isMoving = false;
  /** Kilolumens of all lamps, also between their flashes. */
  power = 0;
  /** Colour of the light that lands on each field of the floor, four numbers each. */
  readonly bounce = new Float32Array(bounceFields * 4);
  /** Of the stage, around which these fields lie. */
  middle = { x: 0, z: 0 };
  /** Share of light that each gobo lets through, by its number. The lamp is open while its gobo is on its way. */
  coverage: ArrayLike<number> = [];
  private filaments = new Float32Array(0);
  private sources: readonly BeamSource[] = [];
  /** What the lamp of each source did last. */
  private known = new Float32Array(0);
  /** The source whose light a row of `beams` still is in the next picture, if the lamp does the same; else below 0. */
  private writers = new Int32Array(64);
  /** Where the light of each source lands: its field of the floor, or below 0. */
  private fields = new Int8Array(0);

  follow(sources: readonly BeamSource[]): void {
    this.sources = sources.map(sideBySide);
    // Those that were only moved go on glowing.
    if (this.filaments.length !== sources.length) this.filaments = new Float32Array(sources.length).fill(-1);
    this.known = new Float32Array(sources.length * lampValueCount);
    this.fields = new Int8Array(sources.length);
    this.writers.fill(-1);
  }

  /** `now` in seconds; `frame` is how long the last picture was there. */
  write(values: Float32Array, cells: Float32Array, now: number, frame: number): void {
    this.bounce.fill(0);
    this.count = 0;
    this.isMoving = false;
    this.power = 0;
    for (let index = 0; index < this.sources.length; index++) {
      const source = this.sources[index];
      if (source) this.writeSource(source, index, values, cells, now, frame);
    }
    this.writers.fill(-1, this.count);
  }

  private writeSource(
    source: BeamSource,
    index: number,
    values: Float32Array,
    cells: Float32Array,
    now: number,
    frame: number,
  ): void {
    const row = source.row * lampValueCount;
    const isBar = source.length > 0;
    const hz = at(values, row + V.strobeHz);
    const isStrobing = hz > 0;
    // The cells of a bar bring brightness and colour along.
    const dimmed = at(values, row + V.intensity);
    if (dimmed > 0) this.power += source.flux * dimmed;
    let level = isBar ? Math.sign(dimmed) : dimmed;
    if (isStrobing) {
      level *= shutterShare(hz, at(values, row + V.strobeDuty), now, frame, at(values, row + V.strobeRandom) > 0);
      if (dimmed > 0) this.isMoving = true;
    }
    for (let index = 0; index < 3; index++) colour[index] = isBar ? 1 : at(values, row + V.red + index);
    const wanted = level;
    if (source.tungsten) level = this.glow(index, level, frame);
    if (!(level > 1e-4)) return;
    const isTurning = turns(values, row);
    if (isTurning) this.isMoving = true;
    const isLasting = !isStrobing && !isTurning && level === wanted && this.hasGobos(values, row);

    const news = this.compare(index, values, row);
    const facets = Math.max(1, Math.min(8, Math.floor(at(values, row + V.prism))));
    const power = source.flux * level;
    if (news === 'nothing' && this.isWrittenBy(index, facets)) {
      this.count += facets;
      this.land(source, index, cells, power);
      return;
    }

    placeFrame(pan(source.yoke, at(values, row + V.pan)), source.head, head);
    tiltFrame(head, at(values, row + V.tilt));
    placeFrame(head, source.lens, lens);
    this.fields[index] = landingField(this.middle);
    const open = Math.tan(Math.min(1.2, (Math.max(0.5, at(values, row + V.zoom)) * Math.PI) / 360));
    for (let facet = 0; facet < facets; facet++) {
      for (let axis = 0; axis < 3; axis++) {
        down[axis] = -at(lens, 3 + axis);
        across[axis] = at(lens, axis);
      }
      if (facets > 1) {
        const turn = at(values, row + V.prismAngle) + at(values, row + V.prismSpeed) * now;
        bend(turn + (facet / facets) * 2 * Math.PI, 0.085 + open * 0.35);
      }
      this.makeRoom();
      const start = this.count * beamNumbers;
      if (news === 'light' || this.writers[this.count] !== index) {
        this.writeLight(start, source, values, row, open, power / facets, now);
      }
      writeWay(this.beams, start);
      // One number that is none would spread over the whole picture.
      const isSound = isSoundRow(this.beams, start);
      this.writers[this.count] = isLasting && isSound ? index : -1;
      if (isSound) this.count++;
    }
    this.land(source, index, cells, power);
  }

  /** What its lamp does that it didn't do before. */
  private compare(index: number, values: Float32Array, row: number): 'nothing' | 'way' | 'light' {
    const { known } = this;
    const start = index * lampValueCount;
    let news: 'nothing' | 'way' | 'light' = 'nothing';
    for (let column = 0; column < lampValueCount; column++) {
      const value = at(values, row + column);
      if (known[start + column] === value) continue;
      known[start + column] = value;
      const isWay = column === V.pan || column === V.tilt;
      if (news !== 'light') news = isWay ? 'way' : 'light';
    }
    return news;
  }

  /** The next rows are still as this source wrote them. */
  private isWrittenBy(index: number, rows: number): boolean {
    for (let row = this.count; row < this.count + rows; row++) if (this.writers[row] !== index) return false;
    return true;
  }

  /** None is on its way any more. */
  private hasGobos(values: Float32Array, row: number): boolean {
    const [first, second] = [at(values, row + V.gobo), at(values, row + V.gobo2)];
    return (first < 0 || this.gobo(first) >= 0) && (second < 0 || this.gobo(second) >= 0);
  }

  /** What a filament that follows the level shines with; it reddens as it dims. Colours `colour`. */
  private glow(index: number, wanted: number, frame: number): number {
    const last = at(this.filaments, index);
    // The first picture shows it as it is.
    let level = last < 0 ? wanted : filamentLevel(last, wanted, frame);
    if (Math.abs(level - wanted) > 1e-3) this.isMoving = true;
    else level = wanted;
    this.filaments[index] = level;
    blackBody(3200 * Math.max(0.02, level) ** 0.1235, white);
    // The eye is at home between tungsten and daylight.
    colour[0] = at(colour, 0) * Math.min(1, at(white, 0));
    colour[1] = at(colour, 1) * Math.min(1, at(white, 1) * 1.18);
    colour[2] = at(colour, 2) * Math.min(1, at(white, 2) * 1.6);
    return level;
  }

  /** All numbers of a row but those of `writeWay`. */
  private writeLight(
    start: number,
    source: BeamSource,
    values: Float32Array,
    row: number,
    open: number,
    power: number,
    now: number,
  ): void {
    const { beams } = this;
    const iris = at(values, row + V.iris) || 1;
    const frost = at(values, row + V.frost);
    const whole = open * (1 + frost * 0.6) + frost * 0.05;
    const half = source.length / 2;
    const scale = half ? power / (4 * whole) : power / (Math.PI * whole * whole);
    const gobo = this.gobo(at(values, row + V.gobo));

    beams[start + slopeAt] = whole * iris;
    beams[start + nearAt] = source.lensRadius / whole;
    texel(beams, start, 3, at(colour, 0) * scale, at(colour, 1) * scale, at(colour, 2) * scale, source.lensRadius);
    const focus = 1 / (2.5 * 12 ** at(values, row + V.focus));
    const defocus = (source.lensRadius * 0.9) / Math.max(whole, 0.02);
    texel(beams, start, 4, 0.012 + frost * 0.8, focus, defocus, Math.min(1, source.bell + frost));
    const shake = at(values, row + V.goboShake) * Math.sin(2 * Math.PI * at(values, row + V.goboShakeSpeed) * now);
    const turn = at(values, row + V.goboAngle) + at(values, row + V.goboSpeed) * now + shake;
    const size = iris / (at(values, row + V.goboScale) || 1);
    texel(beams, start, 5, gobo, Math.cos(turn) * size, Math.sin(turn) * size, source.row);
    const passes = half ? source.cells : (this.coverage[gobo] ?? 1);
    texel(beams, start, 6, at(values, row + V.goboX), at(values, row + V.goboY), half, passes);
    for (let blade = 0; blade < 4; blade++) writeBlade(beams, start + 28 + blade * 3, values, row, blade, iris);
    const gobo2 = this.gobo(at(values, row + V.gobo2));
    // The second picture turns about its own middle, beside which the beam may stand.
    const turn2 = at(values, row + V.gobo2Angle) + at(values, row + V.gobo2Speed) * now;
    const size2 = iris * (at(values, row + V.gobo2Scale) || 1);
    const shift = at(values, row + V.gobo2Shift) / size2;
    texel(beams, start, 10, gobo2, Math.cos(turn2) * size2, Math.sin(turn2) * size2, shift);
  }

  private gobo(number: number): number {
    return (this.coverage[number] ?? 0) > 0 ? number : -1;
  }

  private makeRoom(): void {
    if ((this.count + 1) * beamNumbers <= this.beams.length) return;
    const { beams, writers } = this;
    this.beams = new Float32Array(beams.length * 2);
    this.beams.set(beams);
    this.writers = new Int32Array(writers.length * 2).fill(-1);
    this.writers.set(writers);
  }

  private land(source: BeamSource, index: number, cells: Float32Array, power: number): void {
    const field = (this.fields[index] ?? -1) * 4;
    if (field < 0) return;
    // A cell in the middle speaks for the bar.
    const cell = source.row * lampCellValueCount + (source.cells >> 1) * 4;
    for (let index = 0; index < 3; index++) {
      const light = at(colour, index) * power * (source.length > 0 ? at(cells, cell + index) : 1);
      if (light > 0) this.bounce[field + index] = at(this.bounce, field + index) + light;
    }
  }
}

const at = (numbers: Float32Array, index: number): number => numbers[index] ?? 0;

/** A gobo or a prism goes round. */
function turns(values: Float32Array, row: number): boolean {
  const gobo = at(values, row + V.gobo) >= 0 && (at(values, row + V.goboSpeed) || at(values, row + V.goboShake));
  const second = at(values, row + V.gobo2) >= 0 && at(values, row + V.gobo2Speed);
  const prism = at(values, row + V.prism) > 1 && at(values, row + V.prismSpeed);
  return Boolean(gobo || second || prism);
}

const colour = new Float32Array(3);
const white = new Float32Array(3);
const yoke = frameAt();
const head = frameAt();
const lens = frameAt();
const down = new Float32Array(3);
const across = new Float32Array(3);

function pan(base: Frame, angle: number): Frame {
  yoke.set(base);
  panFrame(yoke, angle);
  return yoke;
}

/** A facet of a prism bends the whole picture sideways. Changes `down` and `across`. */
function bend(turn: number, angle: number): void {
  const ax = at(down, 0);
  const ay = at(down, 1);
  const az = at(down, 2);
  const rx = at(across, 0);
  const ry = at(across, 1);
  const rz = at(across, 2);
  const cos = Math.cos(turn) * angle;
  const sin = Math.sin(turn) * angle;
  const x = ax + rx * cos + (ay * rz - az * ry) * sin;
  const y = ay + ry * cos + (az * rx - ax * rz) * sin;
  const z = az + rz * cos + (ax * ry - ay * rx) * sin;
  const length = Math.hypot(x, y, z);
  set(down, x / length, y / length, z / length);
  const along = (rx * x + ry * y + rz * z) / (length * length);
  const width = Math.hypot(rx - x * along, ry - y * along, rz - z * along);
  set(across, (rx - x * along) / width, (ry - y * along) / width, (rz - z * along) / width);
}

function set(vector: Float32Array, x: number, y: number, z: number): void {
  vector[0] = x;
  vector[1] = y;
  vector[2] = z;
}

function texel(beams: Float32Array, start: number, index: number, a: number, b: number, c: number, d: number): void {
  const place = start + index * 4;
  beams[place] = a;
  beams[place + 1] = b;
  beams[place + 2] = c;
  beams[place + 3] = d;
}

/** In a row of numbers: how fast the beam widens, and how far its tip lies behind the lens. */
const slopeAt = 3;
const nearAt = 7;

/** Where a beam with this light comes from, and where it goes. */
function writeWay(beams: Float32Array, start: number): void {
  const slope = at(beams, start + slopeAt);
  const near = at(beams, start + nearAt);
  const y = at(lens, 10);
  const dx = at(down, 0);
  const dy = at(down, 1);
  const dz = at(down, 2);
  texel(beams, start, 0, at(lens, 9) - dx * near, y - dy * near, at(lens, 11) - dz * near, slope);
  texel(beams, start, 1, dx, dy, dz, near);
  texel(beams, start, 2, at(across, 0), at(across, 1), at(across, 2), near + reach(y, dy, slope));
}

/** The field of the floor that the lens looks at; below 0 when it looks up. */
function landingField(middle: BeamWriter['middle']): number {
  const dy = -at(lens, 4);
  if (!(dy < -0.1)) return -1;
  const way = at(lens, 10) / -dy;
  const column = Math.max(0, Math.min(3, Math.floor((at(lens, 9) - at(lens, 3) * way - middle.x + 10) / 5)));
  return at(lens, 11) - at(lens, 5) * way < middle.z ? column : column + 4;
}

/** Where the beam's axis leaves the hall, so that nothing is drawn beneath the floor. */
function reach(height: number, dy: number, slope: number): number {
  if (dy > -0.02) return longestBeam;
  const floor = Math.max(0, height);
  return Math.min(longestBeam, (floor + 0.3) / -dy + (slope * floor) / (dy * dy) + 0.5);
}

/** A blade is a straight edge through its two ends. One that isn't in lies far outside. */
function writeBlade(beams: Float32Array, to: number, values: Float32Array, row: number, blade: number, iris: number) {
  const a = at(values, row + V.blade1A + blade * 2);
  const b = at(values, row + V.blade1A + blade * 2 + 1);
  if (a + b < 1e-3) {
    beams[to] = 0;
    beams[to + 1] = 1;
    beams[to + 2] = 9 / iris;
    return;
  }
  const side = at(values, row + V.frameAngle) + (blade * Math.PI) / 2;
  const slant = Math.atan2(a - b, 2);
  beams[to] = Math.sin(side + slant);
  beams[to + 1] = Math.cos(side + slant);
  beams[to + 2] = ((1 - (a + b)) * Math.cos(slant)) / iris;
}

function isSoundRow(beams: Float32Array, start: number): boolean {
  let sum = 0;
  for (let index = start; index < start + beamNumbers; index++) sum += at(beams, index);
  return Number.isFinite(sum);
}
