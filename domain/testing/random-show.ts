// Shows in which everything happens that the engine knows: the fast engine must follow the plain one through all of it.

import { applyShowCuePosition, pauseShowCue, startShowCue, stopShowCue } from '../cues/show-cues';
import { replaceCueListSteps } from '../cues/steps';
import { advanceCueList, goCueList, jumpToCueListStep, releaseCueListRuntime } from '../cues/transport';
import { normaliseCustomEffect } from '../effects/custom-effect';
import { effectLibrary } from '../effects/library';
import { mutateLiveShowState } from '../engine/live-show';
import type { EngineOptions } from '../engine/records';
import { createDefaultPixelLayers, pixelBlendModes, pixelGenerators } from '../pixel-mapper/layers';
import { upsertExecutor } from '../playback/executors';
import { unset } from '../programmer/released';
import type { Cue, CueList, CueListStep, CueValue, CueValues, Priority, ValueTiming } from '../records/cues';
import type { CustomEffect, EffectInstance } from '../records/effects';
import type { Fixture, FixtureAttributeOption } from '../records/patch';
import type { PixelMapperCell, PixelMapperLayer, PixelMapperSnapshot } from '../records/pixel-mapper';
import type { Master, Playback, RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { Random } from './random';
import { randomTypes } from './random-types';
import { cue, cueList, effect, fixture, master, playback, programmer, show, step } from './records';

/**
 * Repeated entries are weights: 'normal' is three of the seven.
 */
const priorities: Priority[] = ['low', 'normal', 'normal', 'normal', 'high', 'programmer', 'very-high'];
const faderModes = ['normal', 'normal', 'normal', 'fade-to-fader'] as const;

/**
 * A show and its operator, driven by one seed. Every choice is drawn from the same `Random`, and
 * the clock is a plain field, so a run depends on the seed and the number of `next` calls. Adding,
 * removing or moving a single draw therefore changes everything after it for a given seed. The
 * caller reads `show`, `programmer`, `levels`, `options` and `time` between the calls. Edits
 * replace records by copies, while transport moves go through `mutateLiveShowState`.
 */
export class RandomShow {
  show: Show = show({});
  programmer: Programmer = programmer();
  /**
   * By playback id. A playback that is missing here has not had its fader moved yet.
   */
  levels: RuntimeLevels = {};
  options: EngineOptions = {};
  /** Seconds. */
  time = 1000;
  private readonly random: Random;
  /**
   * One counter for all kinds of id, so step numbers have gaps where cues, effects or cells took a
   * number.
   */
  private made = 0;

  /**
   * `build` needs the random source, and it reads `time` for start times, which the field
   * initialiser has set by then.
   */
  constructor(seed: number) {
    this.random = new Random(seed);
    this.build();
  }

  /**
   * Milliseconds, for the cue, playback and programmer functions; effects and colour transitions
   * take `time` in seconds. Rounded because steps such as 0.033 add up to fractions.
   */
  private get now(): number {
    return Math.round(this.time * 1000);
  }

  private id(kind: string): string {
    this.made++;
    return `${kind}-${this.made}`;
  }

  /** Mostly one thing happens, then time goes on. */
  next(): void {
    const { random } = this;
    // The outer call runs the event, as `pickEvent` only chooses it. In the other 30% only the
    // clock may move.
    if (random.chance(0.7)) this.pickEvent()();
    // The step can be 0, so several events can fall on the same moment.
    this.time += random.pick([0, 0.016, 0.033, 0.033, 0.2, 1]);
  }

  /**
   * Draws an event by weight. The weights add up to 104, so a draw of 0.25 leaves 26: the first
   * entry takes 24, the second brings it below zero, and `moveFader` is chosen.
   */
  private pickEvent(): () => void {
    const events: [number, () => void][] = [
      [24, () => this.moveCueList()],
      [22, () => this.moveFader()],
      [12, () => this.changeProgrammer()],
      [6, () => this.editPlayback()],
      [5, () => this.changeEffects()],
      [4, () => this.changeMasters()],
      [3, () => this.changePixelMapper()],
      [3, () => this.moveShowCue()],
      [7, () => this.editFixture()],
      [3, () => this.editPatch()],
      [6, () => this.editCues()],
      [4, () => this.correctTimes()],
      [3, () => this.changeOutput()],
      [2, () => this.changeOptions()],
    ];
    let left = this.random.next() * events.reduce((sum, [weight]) => sum + weight, 0);
    for (const [weight, event] of events) {
      left -= weight;
      if (left < 0) return event;
    }
    // Reached only if rounding leaves `left` at zero or above after the last weight.
    return () => {};
  }

  /**
   * A shallow copy: the parts not named keep their identity, so a comparison by reference sees
   * just what was changed. The argument is worked out before the call, so records made in one call
   * cannot see each other in `this.show`.
   */
  private change(fields: Partial<Show>): void {
    this.show = { ...this.show, ...fields };
  }

  /**
   * For functions that write into the records they are given. They get the show that
   * `mutateLiveShowState` passes them, and its result becomes the current show.
   */
  private live(mutate: (show: Show) => void): void {
    this.show = mutateLiveShowState(this.show, mutate, '');
  }

  /**
   * Changes one record at a random place and keeps the other objects as they are. An empty list
   * gives an empty list and `change` is not called.
   */
  private replace<T>(list: readonly T[], change: (record: T) => T): T[] {
    const place = this.random.below(list.length);
    return list.map((record, at) => (at === place ? change(record) : record));
  }

  // What the show consists of

  private build(): void {
    // The order matters, because later records pick from earlier ones through `this.show`: targets
    // need the fixtures, show cues need the cue lists, and playbacks need cues, cue lists and
    // masters. That is why there are several calls of `change` and not one.
    const { random } = this;
    let address = 1;
    const fixtures = Array.from({ length: 2 + random.below(8) }, (_, place) => {
      const type = random.pick(randomTypes);
      // Sometimes steps back three addresses, so that a fixture begins inside the channels of the
      // one before it. The first stays at 1.
      if (random.chance(0.1)) address = Math.max(1, address - 3);
      // A few fixtures name a personality that the show doesn't have. The address still moves on
      // by the footprint of the type that was drawn.
      const made = fixture(`f${place + 1}`, random.chance(0.03) ? 'missing' : type.id, address, {
        universe: random.pick([1, 1, 2, 9]),
        ...(random.chance(0.7) && { dmxBreaks: { 2: { universe: 2, address: 100 + 10 * place } } }),
      });
      address += type.footprint;
      return made;
    });
    this.show = show({ fixtures, personalities: randomTypes });
    // Writes into the new show directly. Playback `pb2` refers to this executor by its id 'key'.
    upsertExecutor(this.show, 1, { id: 'key', fadeIn: 1, fadeOut: 2 });
    this.change({ groups: [this.group(1), this.group(2)] });
    // The values of a palette may themselves name 'p1', 'p2' or 'gone', so palettes can point to
    // each other, to themselves or to nothing.
    this.change({
      palettes: ['p1', 'p2'].map((id, place) => ({
        id,
        number: place + 1,
        name: id,
        type: place ? 'all' : 'colour',
        mode: 'programmed',
        values: this.values(0.8),
        effects: [],
        updatedAt: 0,
      })),
      pixelMapperLayouts: [this.layout('l1'), this.layout('l2')],
    });
    this.change({ pixelMapperPalettes: [{ id: 'pp1', number: 1, name: 'Pixels', ...this.snapshot() }] });
    this.change({ cues: Array.from({ length: 3 }, () => this.cue()) });
    this.change({ cueLists: Array.from({ length: 4 }, () => this.cueList()) });
    this.change({
      masters: Array.from({ length: random.below(5) }, (_, place) => this.master(`m${place + 1}`)),
      showCues: [this.showCue()],
    });
    // A few shows get 60 playbacks, the rest 6.
    const handles = random.chance(0.03) ? 60 : 6;
    this.change({ playbacks: Array.from({ length: handles }, (_, place) => this.playback(`pb${place + 1}`)) });
    if (random.chance(0.3)) this.change({ effects: [this.effect()] });
  }

  /**
   * Ids of whole fixtures and of their cells, written as `f1.` and the segment's id. A fixture
   * whose personality is missing gives only its own id.
   */
  private targets(): string[] {
    return this.show.fixtures.flatMap(({ id, personalityId }) => {
      const type = randomTypes.find((candidate) => candidate.id === personalityId);
      return [id, ...(type?.segments ?? []).map((segment) => `${id}.${segment.id}`)];
    });
  }

  /**
   * Attribute keys that make sense for a target, and some that may not. A cell gets only its own
   * attributes; a whole fixture gets its own and those of all its segments. Targets without a
   * known type, such as 'ghost', borrow the first random type.
   */
  private keys(targetId: string): string[] {
    const [fixtureId = '', cellId] = targetId.split('.');
    const { personalityId } = this.show.fixtures.find(({ id }) => id === fixtureId) ?? {};
    const type = randomTypes.find(({ id }) => id === personalityId) ?? randomTypes[0];
    const cell = type?.segments?.find(({ id }) => id === cellId);
    const attributes = cell?.attributes ?? [
      ...(type?.attributes ?? []),
      ...(type?.segments?.flatMap((segment) => segment.attributes) ?? []),
    ];
    // The set removes keys that several segments share. 'dimmer' and 'unknown' are there for every
    // target, whether its type has them or not.
    return [...new Set([...attributes.map(({ key }) => key), 'dimmer', 'unknown'])];
  }

  /**
   * Each field is left out at times, because a missing time and a time of 0 are different cases:
   * `fadeTime` is absent in 30%, and 0 in half of the rest.
   */
  private timing(): ValueTiming {
    const { random } = this;
    const timing: ValueTiming = {};
    if (random.chance(0.7)) timing.fadeTime = random.pick([0, random.next() * 2]);
    if (random.chance(0.3)) timing.delayTime = random.next();
    if (random.chance(0.3)) timing.fadeOutTime = random.next() * 2;
    if (random.chance(0.2)) timing.delayOutTime = random.next();
    if (random.chance(0.5)) timing.curve = random.pick(['linear', 'ease-in', 'ease-out', 'ease-in-out', 'step']);
    return timing;
  }

  private values(density: number): CueValues {
    const { random } = this;
    const values: CueValues = {};
    // `density` sets how many of the targets get values. Now and then 'ghost' joins them, a target
    // that matches no fixture.
    for (const targetId of [...random.some(this.targets(), density), ...(random.chance(0.1) ? ['ghost'] : [])]) {
      values[targetId] = Object.fromEntries(
        random.some(this.keys(targetId), 0.6).map((key) => {
          // One value in a hundred lies outside 0 to 100.
          const value: CueValue = { value: random.chance(0.01) ? random.pick([-20, 130]) : random.percent() };
          // 'gone' is a palette id that the show never has, so the reference leads nowhere.
          if (random.chance(0.15)) value.paletteId = random.pick(['p1', 'p2', 'gone']);
          if (random.chance(0.15)) value.timing = this.timing();
          return [key, value];
        }),
      );
    }
    return values;
  }

  private cue(): Cue {
    const { random } = this;
    const id = this.id('cue');
    // A function and not a value, so that fade in and fade out are drawn separately.
    const time = () => random.pick([0, 0, 0.5, 2, random.next() * 3]);
    // This is the imported `cue`, not this method. Where a chance fails, `false` is spread, which
    // adds nothing: the optional field is then absent, not undefined.
    return cue(this.values(0.5), {
      id,
      name: random.pick([id, 'Verse']),
      fixtureTimings: Object.fromEntries(random.some(this.targets(), 0.1).map((target) => [target, this.timing()])),
      effects: random.chance(0.2) ? [this.effect()] : [],
      fadeIn: time(),
      fadeOut: time(),
      delayIn: random.pick([0, 0, 0.4]),
      delayOut: random.pick([0, 0, 0.4]),
      priority: random.pick(priorities),
      ...(random.chance(0.15) && { pixelMapper: this.snapshot() }),
      ...(random.chance(0.2) && { playbackReferences: this.references() }),
    });
  }

  /**
   * A reference may miss twice over: 'gone' is no playback, and the step number is a guess below
   * 60 that may belong to no step, or to one in another list.
   */
  private references(): Cue['playbackReferences'] {
    const { random } = this;
    return random.some(['pb1', 'pb2', 'pb3', 'pb4', 'gone'], 0.3).map((playbackId) => ({
      playbackId,
      level: random.percent(),
      ...(random.chance(0.4) && { cueListStepId: `step-${random.below(60)}` }),
    }));
  }

  private step(): CueListStep {
    const { random } = this;
    // Taken before the cue is made, so a step's number is lower than that of its cue.
    const id = this.id('step');
    // Start times lie on half seconds from 0 to 3.5, so two steps can share one, and they need not
    // rise along the list. A link may name a step that doesn't exist.
    return step(id, this.cue(), {
      label: random.pick(['', '', 'Chorus']),
      trackingMode: random.pick([
        'state',
        'state',
        'state',
        'track',
        'cue-only',
        'block',
        'solo',
        'solo-excluding-shapes',
      ]),
      fadeTime: random.pick([0, 0, 1.5]),
      delayTime: random.pick([0, 0, 0.3]),
      mark: random.chance(0.1),
      release: random.chance(0.08),
      ...(random.chance(0.4) && { timecodeStart: random.below(8) / 2 }),
      ...(random.chance(0.05) && { linkStepId: `step-${random.below(60)}` }),
    });
  }

  /**
   * Has at least one step, which `editCues` also keeps to when it removes steps.
   */
  private cueList(): CueList {
    const { random } = this;
    const id = this.id('list');
    return cueList(
      id,
      Array.from({ length: 1 + random.below(5) }, () => this.step()),
      {
        name: random.pick([id, 'Song']),
        moveInDark: random.pick(['off', 'early', 'late']),
        mode: random.pick(['manual', 'manual', 'manual', 'timecode']),
        timecodeOffset: random.pick([0, 0, 1.5]),
        direction: random.pick(['forward', 'forward', 'reverse']),
        releaseBehaviour: random.pick(['timed', 'timed', 'preserve', 'immediate']),
        loop: random.chance(0.6),
        autoRelease: random.chance(0.2),
        autoReset: random.chance(0.2),
        priority: random.pick(priorities),
        faderMode: random.pick(faderModes),
      },
    );
  }

  private playback(id: string): Playback {
    const { random } = this;
    const assignedType = random.pick(['cue', 'cue', 'cue-list', 'cue-list', 'cue-list', 'master', 'empty'] as const);
    // The records that each kind of assignment can choose from. The list is empty for 'empty', and
    // also for 'master' in a show without masters; the `?.` below then leaves `assignedId`
    // undefined.
    const assignable = { cue: this.show.cues, 'cue-list': this.show.cueLists, master: this.show.masters, empty: [] };
    // `activatedAt` lies 0, 1 or 5 seconds back, so fades may be under way or over from the start.
    // The executor depends on the id alone, so `pb2` keeps it when `editPlayback` makes it anew.
    return playback(id, {
      label: random.pick(['', id]),
      level: random.pick([0, 100, 50]),
      priority: random.pick(priorities),
      faderMode: random.pick(faderModes),
      colourMode: random.pick(['add', 'add', 'replace']),
      assignedType,
      assignedId: random.pick<{ id: string }>(assignable[assignedType])?.id,
      activatedAt: this.now - random.pick([0, 1000, 5000]),
      ...(id === 'pb2' && { faderExecutorId: 'key' }),
      ...(random.chance(0.15) && { pixelMapperPaletteId: 'pp1' }),
      ...(random.chance(0.2) && { masterMin: 20, masterMax: 80 }),
    });
  }

  /**
   * Members are targets, so a group can hold single cells beside whole fixtures.
   */
  private group(number: number) {
    return { id: `g${number}`, number, name: `Group ${number}`, fixtureIds: this.random.some(this.targets(), 0.4) };
  }

  private master(id: string): Master {
    const { random } = this;
    // Whole fixtures only, unlike groups. Members and exclusions are drawn separately, so a
    // fixture can be in both lists.
    const fixtureIds = this.show.fixtures.map((each) => each.id);
    // The level is left out in a fifth of the masters, and 150 goes beyond full.
    return master(id, random.pick(['intensity', 'speed', 'size', 'colour', 'grand']), {
      ...(random.chance(0.8) && { level: random.pick([100, 50, 0, 150]) }),
      fixtureIds: random.some(fixtureIds, 0.4),
      groupIds: random.chance(0.4) ? ['g1', 'gone'] : [],
      excludedFixtureIds: random.some(fixtureIds, 0.2),
      excludedGroupIds: random.chance(0.2) ? ['g2'] : [],
      pixelLayerIds: random.chance(0.4) ? ['pixel-layer-1'] : [],
      colourPaletteId: random.pick(['p1', 'p2', 'gone']),
    });
  }

  private effect(): EffectInstance {
    const { random } = this;
    const definition = random.pick(effectLibrary);
    const targets = random.some(this.targets(), 0.4);
    // Drawn once, before the parameters: it decides whether the third choice of speed is 0.2 or 2.
    const slow = random.chance(0.5);
    // A fifth address group 1 by its number, with up to two more targets that may be in the group
    // as well. Start times are in seconds and up to 5 seconds old. The pause is spread after
    // `enabled` and so switches the effect off, while a fade out is set to begin one second from
    // now.
    return effect(definition.id, random.chance(0.2) ? ['group:1', ...targets.slice(0, 2)] : targets, {
      id: this.id('effect'),
      name: random.pick(['Move', definition.name]),
      enabled: random.chance(0.95),
      startedAt: this.time - random.next() * 5,
      distributionScope: random.pick(['fixture', 'emitter']),
      runMode: random.pick(['infinite', 'infinite', 'single', 'count']),
      runCount: 1 + random.below(3),
      syncMode: random.pick(['free', 'free', 'bpm', 'tapTempo']),
      tapDivision: random.pick(['halfBeat', 'beat', '4beats']),
      bpm: random.pick([120, 87]),
      ...(random.chance(0.3) && { fixtureOrderMode: 'custom' }),
      ...(random.chance(0.1) && { pausedAt: this.time, enabled: false }),
      ...(random.chance(0.2) && { fadeInStartedAt: this.time, fadeInDuration: 1 }),
      ...(random.chance(0.1) && { fadeOutStartedAt: this.time + 1, fadeOutDuration: 1, fadeOutFromLevel: 0.8 }),
      parameters: {
        ...definition.defaultParameters,
        speed: random.pick([0, 1, slow ? 0.2 : 2, -0.5]),
        size: random.next(),
        offset: random.pick([0, 0, random.next() - 0.5]),
        phase: random.pick([0, 90]),
        spread: random.pick([0, 180, 360]),
        direction: random.pick(['normal', 'normal', 'reverse', 'inward', 'outward', 'random']),
        groupSize: random.pick([0, 0, 2]),
        blocks: random.pick([0, 0, 2]),
        wings: random.pick([0, 0, 2]),
        fade: random.pick([0.15, 0, 1]),
        dutyCycle: random.pick([0.5, 0.2]),
        ...(random.chance(0.4) && { baseValues: {} }),
        ...(definition.id === 'custom' && { customEffect: this.customEffect() }),
      },
    });
  }

  private customEffect(): CustomEffect {
    const { random } = this;
    const attributes = random.some(['dimmer', 'pan', 'colour', 'zoom', 'cyan'], 0.5).map((attribute) => ({
      attribute,
      spread: random.pick([0, 360]),
      direction: random.pick(['normal', 'random', 'inward']),
      distributionScope: random.pick(['fixture', 'emitter']),
    }));
    // The list of attributes may be empty.
    return normaliseCustomEffect({ duration: 1, durationUnit: random.pick(['seconds', 'beats']), attributes });
  }

  // The pixel mapper

  private layout(id: string) {
    const { random } = this;
    // Cells reach half a unit beyond the 8 by 4 layout on each side, so some lie outside it. The
    // slice keeps the end of the list: 0 gives segments -1, 0 and 1, and 2 gives only 1, so a
    // chosen fixture has at least one cell.
    const cells: PixelMapperCell[] = random.some(this.show.fixtures, 0.6).flatMap(({ id: fixtureId }) =>
      [-1, 0, 1].slice(random.below(3)).map((segment) => ({
        id: this.id('cell'),
        fixtureId,
        segment,
        x: random.next() * 9 - 0.5,
        y: random.next() * 5 - 0.5,
      })),
    );
    return { id, name: id, width: 8, height: 4, cells };
  }

  /**
   * 'gone' names no layout, so a snapshot can lack its cells.
   */
  private snapshot(): PixelMapperSnapshot {
    return {
      layoutId: this.random.pick(['l1', 'l1', 'l2', 'gone']),
      bpm: 120,
      layers: createDefaultPixelLayers().map((layer) => this.layer(layer)),
    };
  }

  /**
   * Keeps the id and any other field of the default layer that isn't drawn here; masters and phase
   * offsets refer to a layer by id.
   */
  private layer(layer: PixelMapperLayer): PixelMapperLayer {
    const { random } = this;
    return {
      ...layer,
      enabled: random.chance(0.5),
      generator: random.pick(pixelGenerators).id,
      blendMode: random.pick(pixelBlendModes).id,
      opacity: random.pick([1, 1, 0.5]),
      speed: random.pick([0, 0.2, 2]),
      colourA: random.pick(['#ff245b', '#ffffff', '#000000']),
      colourB: random.pick(['#001018', '#000000', '#00ff00']),
      blur: random.pick([0, 0, 0, 20]),
    };
  }

  private changePixelMapper(): void {
    const { random } = this;
    const { pixelMapper, pixelMapperPalettes, pixelMapperLayouts } = this.show;
    if (random.chance(0.6)) {
      const enabled = random.chance(0.5);
      const masterOpacity = random.pick([1, 1, 0.5]);
      // The two drawn fields come last, so that the snapshot cannot override them. The rest of the
      // old pixel mapper state stays.
      this.change({ pixelMapper: { ...pixelMapper, ...this.snapshot(), enabled, masterOpacity } });
    } else if (random.chance(0.5)) {
      // Each palette draws its own snapshot and keeps its id, number and name.
      this.change({ pixelMapperPalettes: pixelMapperPalettes.map((each) => ({ ...each, ...this.snapshot() })) });
    } else this.change({ pixelMapperLayouts: this.replace(pixelMapperLayouts, ({ id }) => this.layout(id)) });
  }

  // What the operator does

  private moveCueList(): void {
    const { random, now } = this;
    // An index and not the list itself, because the change must be made to the list that the
    // callback is given.
    const place = random.below(this.show.cueLists.length);
    this.live(({ cueLists }) => {
      const list = cueLists[place];
      if (!list) return;
      // The thresholds add up: 60% go, 10% back, 10% jump, 15% release. The last 5% only set which
      // step comes next, without running it.
      const move = random.next();
      if (move < 0.6) goCueList(list, now);
      else if (move < 0.7) advanceCueList(list, -1, now);
      else if (move < 0.8) jumpToCueListStep(list, random.below(list.steps.length), now);
      else if (move < 0.95) releaseCueListRuntime(list, now);
      else list.nextStepIndex = random.below(list.steps.length);
    });
  }

  private moveFader(): void {
    const { random } = this;
    const { id, level } = random.pick(this.show.playbacks);
    // The handle's last fader position, or the playback's own level if it has not been moved.
    const last = this.levels[id]?.fader ?? level;
    // Besides jumps to the ends or anywhere, small moves of 5 from the last position, kept within
    // 0 and 100.
    const fader = random.pick([0, 100, random.next() * 100, Math.max(0, last - 5), Math.min(100, last + 5)]);
    // The whole entry is replaced, so a flash lasts until this handle moves again without one.
    this.levels = { ...this.levels, [id]: { fader, ...(random.chance(0.1) && { flash: 100 }) } };
  }

  private changeProgrammer(): void {
    const { random, now } = this;
    // 10% clear the values, 15% switch blind, 5% change the macros, and the other 70% set or
    // release something. Clearing leaves `released` as it is.
    const kind = random.next();
    if (kind < 0.1) this.programmer = { ...this.programmer, values: {} };
    else if (kind < 0.25) this.programmer = { ...this.programmer, blind: !this.programmer.blind };
    else if (kind < 0.3) {
      // One byte for each of the two DMX breaks, both at offset 1.
      const values = [1, 2].map((dmxBreak) => ({ break: dmxBreak, offset: 1, value: random.below(256) }));
      const macros = {
        [random.pick(this.show.fixtures).id]: { windowId: 'window-1', runId: 'run', name: 'Reset', values },
      };
      // Half the time the macros are cleared; otherwise the new one replaces any that ran on
      // another fixture.
      this.programmer = { ...this.programmer, fixtureMacroDmx: random.chance(0.5) ? {} : macros };
    } else {
      const target = random.pick(this.targets());
      // A copy, because the `delete` below would otherwise change the programmer that was already
      // handed out.
      const values = { ...this.programmer.values };
      const key = random.pick(this.keys(target));
      const source = random.pick(['manual', 'palette', 'locate', 'fan'] as const);
      const value = { value: random.percent(), source, updatedAt: now - random.pick([0, 0, 3000]) };
      let { released } = this.programmer;
      // A quarter of the time, all that the target holds moves to `released`: a value of 30
      // becomes 70, or `unset` in three of ten. This must be read before the target is deleted.
      // The new object replaces the old one, so only the latest target is in it, with an empty
      // entry if it held nothing.
      if (random.chance(0.25)) {
        // As at the end of a fade, or after undo.
        const left = Object.entries(values[target] ?? {}).map(([key, value]) => [
          key,
          { ...value, value: random.chance(0.3) ? unset : 100 - value.value, updatedAt: now },
        ]);
        released = { [target]: Object.fromEntries(left) };
        delete values[target];
      } else values[target] = { ...values[target], [key]: value };
      this.programmer = { ...this.programmer, values, released };
    }
  }

  private editPlayback(): void {
    const { random, now } = this;
    // All five choices are built before one is picked, so the draws of the unused ones count too.
    // Two of the five only activate the playback again; the third makes it anew but keeps its
    // activation time, and the fourth sets that as well.
    const change = (each: Playback): Playback =>
      random.pick<Playback>([
        { ...each, activatedAt: now },
        { ...each, activatedAt: now },
        { ...this.playback(each.id), activatedAt: each.activatedAt },
        this.playback(each.id),
        { ...each, priority: random.pick(priorities) },
      ]);
    this.change({ playbacks: this.replace(this.show.playbacks, change) });
  }

  private changeEffects(): void {
    const { random } = this;
    const { effects } = this.show;
    const kind = random.next();
    // Adding keeps the last two effects, so there are never more than three. An empty list gets an
    // effect instead of a change.
    if (kind < 0.3) this.change({ effects: [] });
    else if (kind < 0.7 || effects.length === 0) this.change({ effects: [...effects.slice(-2), this.effect()] });
    else {
      // A whole effect is drawn just for its parameters. It may be of another kind than the one
      // that receives them, which then runs with parameters it doesn't expect.
      const { parameters } = this.effect();
      const changed = random.pick<Partial<EffectInstance>>([
        { parameters },
        { enabled: false, pausedAt: this.time },
        { enabled: true, pausedAt: undefined },
      ]);
      this.change({ effects: this.replace(effects, (each) => ({ ...each, ...changed })) });
    }
  }

  private changeMasters(): void {
    const { random } = this;
    const { masters } = this.show;
    // A show can be built without masters, and there is nothing to change then.
    if (masters.length === 0) return;
    // One or the other end of the transition may name a palette that doesn't exist.
    const [fromPaletteId, toPaletteId] = random.pick([
      ['p1', 'p2'] as const,
      ['p1', 'gone'] as const,
      ['gone', 'p2'] as const,
    ]);
    // Seconds, while `activatedAt` below is in milliseconds.
    const transition = { fromPaletteId, toPaletteId, startedAt: this.time, duration: 1 };
    const change = (each: Master): Master =>
      random.pick<Master>([
        { ...each, level: random.percent(), activatedAt: this.now },
        { ...each, level: random.percent(), activatedAt: this.now },
        { ...each, colourTransition: each.colourTransition ? undefined : transition },
        this.master(each.id),
      ]);
    this.change({ masters: this.replace(masters, change) });
  }

  private showCue(): Show['showCues'][number] {
    const { random } = this;
    // The songs run from 0 to 3.5 and from 4 to 7.5, with a gap of half a second between them.
    return {
      id: 'show-cue',
      name: 'Show',
      songs: this.show.cueLists.slice(0, 2).map(({ id }, place) => ({
        id: `song-${place}`,
        name: id,
        cueListId: id,
        masterStartTime: 4 * place,
        duration: 3.5,
        enabled: true,
        notes: '',
      })),
      timecodeSource: random.pick(['internal', 'internal', 'ltc']),
      frameRate: 25,
      playbackMode: 'timecode',
      position: 0,
      running: false,
    };
  }

  private moveShowCue(): void {
    const { random, now } = this;
    this.live((live) => {
      const [showCue] = live.showCues;
      if (!showCue) return;
      // 40% start, 15% pause, 15% stop, and the other 30% jump.
      const move = random.next();
      if (move < 0.4) startShowCue(live, showCue, now);
      else if (move < 0.55) pauseShowCue(live, showCue, now);
      else if (move < 0.7) stopShowCue(live, showCue, now);
      else {
        // Up to 8 seconds, so a jump can land in either song, in the gap or after the end.
        // `startedAt` moves along, so that time is counted from the new position.
        showCue.position = random.next() * 8;
        showCue.startedAt = now;
        applyShowCuePosition(live, showCue, showCue.position, now);
      }
    });
  }

  // What changes while the show is being made

  private editFixture(): void {
    const { random } = this;
    // One option for all the keys it is given to. When both limits are set, the lower one, 20,
    // stays below the upper one, 75.
    const option: FixtureAttributeOption = {
      invert: random.chance(0.4),
      frozen: random.chance(0.2),
      freezeValue: 33,
      ...(random.chance(0.5) && { curve: random.pick(['linear', 'ease-in', 'ease-out', 'ease-in-out']) }),
      ...(random.chance(0.5) && { offset: 10 }),
      ...(random.chance(0.5) && { upperLimit: 75 }),
      ...(random.chance(0.2) && { lowerLimit: 20 }),
    };
    // One of ten edits, all drawn before the choice. Half of the new addresses lie in the first
    // 30, where they readily overlap others; the rest go up to 520, past the 512 channels of a DMX
    // universe. Freezing and unfreezing both set the same `freezeValues`.
    const change = (each: Fixture): Fixture => ({
      ...each,
      ...random.pick<Partial<Fixture>>([
        { attributeOptions: Object.fromEntries(random.some(this.keys(each.id), 0.3).map((key) => [key, option])) },
        { attributeOptions: undefined },
        { fixtureFrozen: !each.fixtureFrozen, freezeValues: { pan: 12, red: 80, dimmer: 60 } },
        { swapPanTilt: !each.swapPanTilt },
        { dmxBreaks: { 2: { universe: random.pick([1, 2]), address: 1 + random.below(500) } } },
        { universe: random.pick([1, 2, 9]) },
        { fixtureNumber: 1 + random.below(20) },
        { address: 1 + random.below(random.pick([30, 520])) },
        { personalityId: random.pick(randomTypes).id },
        { name: 'Renamed' },
      ]),
    });
    this.change({ fixtures: this.replace(this.show.fixtures, change) });
  }

  private editPatch(): void {
    const { random } = this;
    const { fixtures, personalities } = this.show;
    const edit = random.below(4);
    // Takes away the first fixture but leaves at least two. Cues, groups and effects still name
    // it. With just two fixtures, this case falls through to the home values at the end.
    if (edit === 0 && fixtures.length > 2) this.change({ fixtures: fixtures.slice(1) });
    else if (edit === 1) this.change({ fixtures: fixtures.toReversed() });
    else if (edit === 2) {
      // The id has a dash, as in `f-120`, and so cannot clash with `f1` and the others made by
      // `build`.
      const added = fixture(this.id('f'), random.pick(randomTypes).id, 1 + random.below(400));
      this.change({ fixtures: [...fixtures, added] });
    } else {
      // New home values change what a fixture shows where nothing controls it, without any change
      // to the fixture itself.
      const change = (type: (typeof personalities)[number]) => ({
        ...type,
        attributes: type.attributes.map((each) => ({ ...each, homeValue: random.percent() })),
      });
      this.change({ personalities: this.replace(personalities, change) });
    }
  }

  private editCues(): void {
    const { random } = this;
    const { cueLists, cues, palettes, groups } = this.show;
    const kind = random.next();
    if (kind < 0.2) {
      // Cues that refer to this palette keep their own values; only the palette's content is new.
      this.change({ palettes: this.replace(palettes, (each) => ({ ...each, values: this.values(0.8) })) });
    } else if (kind < 0.35) this.change({ cues: this.replace(cues, (each) => ({ ...this.cue(), id: each.id })) });
    else if (kind < 0.45) this.change({ groups: this.replace(groups, ({ number }) => this.group(number)) });
    else if (kind < 0.6) {
      // A whole list is made for its settings, and its steps and id are dropped. The ids it used
      // are gone, so later numbers jump.
      const settings = this.cueList();
      const { moveInDark, direction, loop, priority, faderMode, name } = settings;
      const change = (each: CueList) => ({ ...each, moveInDark, direction, loop, priority, faderMode, name });
      this.change({ cueLists: this.replace(cueLists, change) });
    } else {
      const change = (each: CueList): CueList => {
        const place = random.below(each.steps.length);
        // A new cue in the same step, a new step under the old id, a step more, a step less, or
        // the order reversed. The last step is never removed. Keeping the id matters to links and
        // playback references that name the step.
        const steps = random.pick([
          each.steps.map((old, at) => (at === place ? { ...old, cue: this.cue() } : old)),
          each.steps.map((old, at) => (at === place ? { ...this.step(), id: old.id } : old)),
          each.steps.toSpliced(place, 0, this.step()),
          each.steps.length > 1 ? each.steps.toSpliced(place, 1) : each.steps,
          each.steps.toReversed(),
        ]);
        // `replaceCueListSteps` writes into the list it gets, so it is given a copy and the list
        // in the former show keeps its steps.
        const changed = { ...each };
        replaceCueListSteps(changed, steps);
        return changed;
      };
      this.change({ cueLists: this.replace(cueLists, change) });
    }
  }

  private correctTimes(): void {
    const { random } = this;
    const { cueLists, cues } = this.show;
    // Changes the times but not the content: targets, keys and values stay, and a fifth of the
    // values get a new timing. The cue it draws serves only for its times, and `delayOut` and
    // `priority` remain.
    const correct = (each: Cue): Cue => {
      const { fadeIn, fadeOut, delayIn, fixtureTimings } = this.cue();
      const retimed = Object.entries(each.values).map(([targetId, inner]) => [
        targetId,
        Object.fromEntries(
          Object.entries(inner).map(([key, value]) => [
            key,
            random.chance(0.8) ? value : { ...value, timing: this.timing() },
          ]),
        ),
      ]);
      return { ...each, fadeIn, fadeOut, delayIn, fixtureTimings, values: Object.fromEntries(retimed) };
    };
    if (random.chance(0.3)) this.change({ cues: this.replace(cues, correct) });
    else {
      // The time of the step and those of its cue change together, in one step of one list.
      const change = (each: CueListStep) => ({ ...each, fadeTime: random.pick([0, 1.5, 4]), cue: correct(each.cue) });
      const changeList = (each: CueList) => ({ ...each, steps: this.replace(each.steps, change) });
      this.change({ cueLists: this.replace(cueLists, changeList) });
    }
  }

  private changeOutput(): void {
    const { random } = this;
    // The order varies, and `[1]` leaves out universe 2, which some fixtures use. Universe 9 is in
    // none of them.
    const universes = random.pick([[1, 2], [1, 2], [2, 1], [1]]);
    // Rarely the show gets a new id with the same content, as if another show had been opened.
    this.change({
      grandMaster: random.pick([100, 100, 50]),
      blackout: random.chance(0.2),
      ...(random.chance(0.2) && {
        dmxUniverses: universes.map((universe) => ({ universe }) as Show['dmxUniverses'][number]),
      }),
      ...(random.chance(0.02) && { id: this.id('show') }),
    });
  }

  private changeOptions(): void {
    const { random } = this;
    const effects = this.show.effects.map(({ id, startedAt }) => `${id}:${startedAt}`);
    // A key is made of the effect's id, its start time and the target, so offsets stop matching
    // once an effect starts at another time.
    const keys = effects.flatMap((start) => this.targets().map((target) => `${start}:${target}`));
    // Replaces all options at once, so offsets from an earlier call don't linger. About half the
    // keys get one, and the others have no entry.
    this.options = {
      pixelMapperAudioLevel: random.next(),
      effectSpeedPhaseOffsets: Object.fromEntries(random.some(keys, 0.5).map((key) => [key, random.next()])),
      pixelMapperLayerPhaseOffsets: random.chance(0.5) ? { 'pixel-layer-1': random.next() } : {},
    };
  }
}
