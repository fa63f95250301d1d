import type { RuntimeLevels } from '../../records/playback';
import type { Programmer } from '../../records/programmer';
import type { Show } from '../../records/show';
import { updateCueListFades } from '../cue-list-fades';
import { fixtureMacroChannels } from '../fixture-macros';
import { type EffectRun, gatherPlaybackEffects, gatherProgrammerEffects } from '../gather/effect-runs';
import { gatherLayers } from '../gather/layers';
import type { Moment } from '../gather/moment';
import { gatherPixelLooks, type PixelLook } from '../gather/pixel-looks';
import { turnedEffects } from '../leading';
import { newlyReleased, updateLtpPlaybackState } from '../playback-state';
import type { EngineOptions, LastPicture } from '../records';
import { takeTurns } from '../turns';
import { arrange } from './arrangement';
import { colourBelow } from './colour-below';
import { effectPlan } from './effect-plan';
import { drivenSlots } from './effect-shares';
import { type EffectStage, sourceAt } from './effect-stage';
import { applyEffect } from './effects';
import { goalsOf } from './finished-fades';
import type { HeldSlots } from './held-slots';
import { isSame } from './kept-sheets';
import { findKeptSince, goesOn } from './kept-since';
import { held, inherited, LabelTable, nobody } from './labels';
import { leadHeads } from './leading';
import {
  applyColourMasters,
  applyVirtualDimmers,
  ColourLevels,
  dimPicture,
  fixtureFactors,
  lightScales,
} from './light';
import type { EngineMemory } from './memory';
import { mergeLayers } from './merge';
import type { MergeLists } from './merge-lists';
import { applyOptions } from './options';
import { applyPixelLook } from './pixels';
import { dimmedAbove, findSlot, type Plan } from './plan';
import { ShowPlanner } from './planned-show';
import { LayerPlayer } from './played-layers';
import { BlockResult } from './result';
import { ResultMemory, type ResultSizes } from './result-memory';
import { darkLimit, SheetMaker } from './sheets';
import { withFixtureValues, writeChannels } from './writer';

/** What lies over the merged layers, and what was taken from the show to find it. */
interface Gathered {
  moment: Moment<Float64Array>;
  effects: EffectRun<Float64Array>[];
  looks: PixelLook[];
}

/**
 * The output calculation on numbered attributes. What gives values becomes layers of columns; these are arranged when one
 * comes, goes or changes place, and after that a frame is a few loops over arrays. When nothing differs from the last
 * calculation, its result still holds.
 */
export class OutputEngine {
  private readonly planner = new ShowPlanner();
  private labels = new LabelTable();
  private plan?: Plan;
  private maker?: SheetMaker;
  private player?: LayerPlayer;
  private scales?: { dependsOn: readonly unknown[]; scales: Float64Array };
  /** Blocks of results that nobody reads any more. */
  private readonly spareBlocks: ArrayBuffer[] = [];

  /** Joined labels grow with every new mix of sources: beyond `mostLabels` the table starts over. */
  constructor(private readonly mostLabels = 20_000) {}

  reuse(blocks: readonly ArrayBuffer[]): void {
    this.spareBlocks.push(...blocks);
  }

  calculate(
    show: Show,
    programmer: Programmer,
    runtimeLevels: RuntimeLevels,
    time: number,
    options: EngineOptions,
    memory: EngineMemory,
  ): BlockResult {
    const programmerLive = !programmer.blind || options.previewBlind === true;
    const moment = { show, programmer, programmerLive, runtimeLevels, time, playbackState: memory.tracking };
    try {
      return this.calculateMoment(moment, options, memory);
    } catch (error) {
      memory.startOver();
      throw error;
    }
  }

  private calculateMoment(moment: Moment<Float64Array>, options: EngineOptions, memory: EngineMemory): BlockResult {
    const { show, programmer, programmerLive, runtimeLevels } = moment;
    const { playbackState: _, ...now } = moment;
    const plan = this.prepare(show, memory);
    const heldSlots = memory.held as HeldSlots;
    takeTurns(now, memory.tracking, lastPicture(show, plan, memory, this.maker), (inputs) => {
      heldSlots.glimpse(() => this.update({ ...inputs, playbackState: memory.tracking }, memory));
      memory.merged.isCurrent = false;
      return (values) => heldSlots.findUngiven(values, memory.arrangement?.free ?? [], memory.merged);
    });
    const { gathered, hasChanged } = this.update(moment, memory);
    memory.tracking.last = now;
    const inputs = [show, runtimeLevels, programmerLive ? programmer : programmerLive, ...Object.values(options)];
    const isStill =
      !hasChanged &&
      gathered.effects.length === 0 &&
      memory.phases.sets.size === 0 &&
      !memory.leading.beside &&
      gathered.looks.length === 0 &&
      !show.masters.some(({ colourTransition }) => colourTransition) &&
      isSame(memory.inputs, inputs);
    memory.inputs = inputs;
    memory.equalResults = isStill ? memory.equalResults + 1 : 0;
    // A change may show in what is held one calculation later.
    if (memory.equalResults > 1 && memory.lastResult) return memory.lastResult;

    this.layOver(plan, gathered, options, memory);
    memory.lastResult = this.finish(plan, moment, memory);
    return memory.lastResult;
  }

  /** Brings the layers and their merged values up to a moment. */
  private update(moment: Moment<Float64Array>, memory: EngineMemory): { gathered: Gathered; hasChanged: boolean } {
    const { tracking } = memory;
    const picture = lastPicture(moment.show, this.plan as Plan, memory, this.maker);
    updateLtpPlaybackState(moment, tracking, picture);
    updateCueListFades(moment, tracking, picture);
    tracking.shown.clear();
    const effects = gatherPlaybackEffects(moment);
    if (moment.programmerLive) effects.push(...gatherProgrammerEffects(moment));
    const gathered: Gathered = { moment, effects, looks: gatherPixelLooks(moment) };
    return { gathered, hasChanged: this.updateLayers(gathered, memory) };
  }

  private prepare(show: Show, memory: EngineMemory): Plan {
    const plan = this.planner.plan(show);
    if (this.plan !== plan || this.labels.rows.length > this.mostLabels) {
      // All numbers start over, and with them everything that was made from them.
      this.plan = plan;
      this.labels = new LabelTable();
      this.maker = new SheetMaker(plan);
      this.player = new LayerPlayer(this.maker, this.labels);
    }
    memory.adopt(plan, this.labels);
    return plan;
  }

  /** True when anything in the merged values differs. */
  private updateLayers({ moment, effects, looks }: Gathered, memory: EngineMemory): boolean {
    const { show, programmer, programmerLive } = moment;
    const plan = this.plan as Plan;
    const gathered = gatherLayers(moment);
    const { layers } = gathered;
    memory.cueLists = gathered.cueLists;
    const player = this.player as LayerPlayer;
    const all = [...layers, ...effects, ...looks];
    const update = player.play(show, gathered, programmerLive ? programmer : undefined, all, memory);
    const { isRearranged, hasMoved, finished } = update;
    if (isRearranged || !memory.arrangement) {
      this.maker?.tracker.keepOnly(show.cueLists);
      memory.arrangement = arrange(plan, memory.layers, this.labels);
    }
    const { merged, arrangement } = memory;
    const released = newlyReleased(programmer, programmerLive, memory.tracking);
    if (finished.length + released.length > 0) {
      memory.held?.finish(arrangement.free, goalsOf(plan, finished, released, memory.tracking.travels));
    }
    const isOld = isRearranged || hasMoved || !merged.isCurrent;
    if (isOld) mergeLayers(plan, arrangement, merged.value, merged.source);
    merged.isCurrent = true;
    return isOld;
  }

  /** Held values, home, effects and pixels. */
  private layOver(
    plan: Plan,
    { moment, effects, looks }: Gathered,
    options: EngineOptions,
    memory: EngineMemory,
  ): void {
    const { show, runtimeLevels, time } = moment;
    const { value, source, merged, arrangement, phases } = memory;
    const heldSlots = memory.held as HeldSlots;
    const lists = memory.lists as MergeLists;
    const { tracker } = this.maker as SheetMaker;
    if (!arrangement) throw new Error('The layers have not been arranged.');
    value.set(merged.value);
    source.set(merged.source);
    heldSlots.apply(arrangement.free, value, source);
    showFixtureValues(plan, value, source);
    heldSlots.leadHome(arrangement.free, memory.tracking.travels, time, value);
    const { positions, centres } = memory;
    for (let place = 0; place < positions.length; place++) {
      const slot = plan.positions[place] as number;
      const isGiven = (source[slot] || sourceAt(source, plan.parent[slot] as number)) !== nobody;
      positions[place] = value[slot] as number;
      centres[slot] = isGiven ? (value[slot] as number) : Number.NaN;
    }

    lists.start(memory.layers, arrangement);
    if (effects.length > 0 || looks.length > 0) {
      const stage: EffectStage = {
        show,
        plan,
        time,
        options,
        value,
        source,
        centres,
        labels: this.labels,
        lists,
        phases,
        tracker,
        below: (slot) => colourBelow(plan, memory, slot),
        speedScales: fixtureFactors(show, runtimeLevels, plan, 'speed'),
        sizeScales: fixtureFactors(show, runtimeLevels, plan, 'size'),
      };
      for (const run of effects) applyEffect(stage, run);
      for (const look of looks) applyPixelLook(stage, look, runtimeLevels);
    }
    phases.finish(time);
    heldSlots.restPixels(arrangement.free, value, source);
    passToCells(plan, value, source);
    const turned = turnedEffects(memory.leading, effects).map((effect) => effectPlan(show, plan, effect).writes);
    leadHeads(plan, memory, turned, time);
    const driven = effects.map((run) => drivenSlots(run, effectPlan(show, plan, run.record), tracker));
    heldSlots.store(value, source, merged, arrangement.free, driven, looks.length > 0 ? this.labels : undefined);
  }

  /** From here on everything happens in the result's own memory. */
  private finish(
    plan: Plan,
    { show, programmer, programmerLive, runtimeLevels, time }: Moment<Float64Array>,
    memory: EngineMemory,
  ): BlockResult {
    const { labels, planner } = this;
    const options = planner.options(show, plan);
    const phaseSets = Array.from(memory.phases.sets.values(), ({ key, targets }) => ({ key, targets }));
    const block = this.takeBlock({
      slots: plan.size,
      fixtures: plan.fixtures.length,
      positions: plan.positions.length,
      phases: phaseSets.reduce((sum, { targets }) => sum + targets.length, 0),
      options: options.touched.length,
      channels: show.dmxUniverses.length * 512,
    });
    const { value, source, scales, channels } = block;
    value.set(memory.value);
    source.set(memory.source);
    block.positions.set(memory.positions);
    memory.phases.write(block.phase, block.speedScale, time);

    const levels = new ColourLevels(plan, memory.layers, memory.arrangement?.reach, memory.lists as MergeLists);
    applyVirtualDimmers(plan.virtualDimmers, value, source, labels, levels);
    applyColourMasters(show, runtimeLevels, time, plan, value, source, labels);
    applyOptions(options, value, block.beforeOptions);
    scales.set(this.lightScales(show, runtimeLevels, plan));
    channels.fill(0);
    const writer = planner.writer(show, plan);
    withFixtureValues(plan, value, source, () => {
      writeChannels(writer, value, source, scales, show.blackout, channels);
    });
    const macros = programmerLive ? fixtureMacroChannels(show, programmer) : [];
    for (const macro of macros) {
      const frame = writer.universes.lastIndexOf(macro.universe);
      if (frame >= 0) channels[frame * 512 + macro.address - 1] = macro.value;
    }
    return new BlockResult({ show, plan, planner, labels: labels.rows, memory: block, macros, phaseSets });
  }

  /** Kept while nobody touches a master. */
  private lightScales(show: Show, runtimeLevels: RuntimeLevels, plan: Plan): Float64Array {
    const { masters, groups, playbacks, grandMaster } = show;
    const dependsOn = [plan, masters, groups, playbacks, grandMaster, runtimeLevels];
    if (!this.scales || !isSame(this.scales.dependsOn, dependsOn)) {
      this.scales = { dependsOn, scales: lightScales(show, runtimeLevels, plan) };
    }
    return this.scales.scales;
  }

  private takeBlock(sizes: ResultSizes): ResultMemory {
    const length = ResultMemory.byteLength(sizes);
    for (let block = this.spareBlocks.pop(); block; block = this.spareBlocks.pop()) {
      if (block.byteLength === length) return new ResultMemory(sizes, block);
    }
    return new ResultMemory(sizes);
  }
}

function lastPicture(show: Show, plan: Plan, memory: EngineMemory, maker?: SheetMaker): LastPicture<Float64Array> {
  const heldSlots = memory.held as HeldSlots;
  return {
    crossfadeStart: (lightsLamps, others) => heldSlots.findCrossfadeStart(lightsLamps, others),
    lit: (look, order) => heldSlots.litFor(look, order),
    shownBy: (id) => memory.shownBy(id),
    keptSince: (...next) => maker && findKeptSince(show, plan, maker, ...next),
    goesOn: (running, ...next) => maker && goesOn(plan, maker, running, ...next),
    effectsOf: (look) => heldSlots.effectsOf(look),
    givenBeside: (looks) => memory.givenBeside(looks),
    beneath: (lit, own, above) =>
      lit.map((value, slot) => {
        const isGiven = (values: Float64Array) => !Number.isNaN(values[slot] ?? Number.NaN);
        return isGiven(lit) && isGiven(own) && above.some(isGiven) ? (own[slot] as number) : value;
      }),
    withImplied: (values, next) =>
      heldSlots.withImplied(values, () => next && maker?.tracker.track(next.cueList, next.stepIndex).origin),
    isLit: (values, targetId) => (values[findSlot(plan, targetId, 'dimmer')] ?? 0) > darkLimit,
    dim: (values, share) => dimPicture(plan, values, share),
    drivenBy: (effects) => {
      const driven = new Float64Array(plan.size).fill(Number.NaN);
      for (const effect of effects) for (const slot of effectPlan(show, plan, effect).writes.slot) driven[slot] = 1;
      return driven;
    },
    findLeaps: (...pictures) => heldSlots.findLeaps(...pictures),
  };
}

/** A cell that nothing drives stands where its fixture stands. */
function showFixtureValues({ cells, parent }: Plan, value: Float64Array, source: Int32Array): void {
  for (let place = 0; place < cells.length; place++) {
    const slot = cells[place] as number;
    if (source[slot] !== nobody || Number.isNaN(value[slot] as number)) continue;
    const shared = value[parent[slot] as number] as number;
    if (!Number.isNaN(shared)) value[slot] = shared;
  }
}

/** A value that drives a whole fixture is its cells' own where they have none. */
function passToCells({ cells, parent, flags }: Plan, value: Float64Array, source: Int32Array): void {
  for (let place = 0; place < cells.length; place++) {
    const slot = cells[place] as number;
    const from = parent[slot] as number;
    const by = source[from] as number;
    if (by <= held || (source[slot] as number) > held) continue;
    value[slot] = (flags[slot] as number) & dimmedAbove ? 100 : (value[from] as number);
    source[slot] = by | inherited;
  }
}
