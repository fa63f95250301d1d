/*
 * Gathers the show, programmer, highlight, playback levels and options from the app's stores into
 * one input for the output engine. Derived parts are kept beside the objects they were made from
 * and made again only when those differ. So `at` can tell by identity alone whether anything is
 * new, and counts `controlRevision` up if it is.
 */
import { slimShowForEngine } from '../../../domain/engine/engine-show';
import type { OutputEngineInput, OutputEngineOptions } from '../../../domain/engine/runtime';
import { applyHighlight } from '../../../domain/programmer/highlight';
import type { Programmer } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import { isSameShowContent, showWithoutSelection } from '../../../domain/show/comparison';
import type { App } from '../app';
import { pixelMapperAudio } from '../pixel-audio';

export const showForEngine = (show: Show): Show => slimShowForEngine(showWithoutSelection(show));

/**
 * What the output is calculated from. Each part stays the very same object until something in it changes that the light
 * follows: selecting a fixture, for one, does not make a new show here.
 */
export class EngineInputs {
  private show: { from: Show; made: Show } | undefined;
  private highlight: { from: Programmer; show: Show; fixtureId: string; made: Programmer } | undefined;
  private options: OutputEngineOptions = {};
  private latest: OutputEngineInput | undefined;

  constructor(private readonly app: App) {}

  /** The present input; a new revision when anything in it but the time is new. */
  at(effectTime: number): OutputEngineInput {
    const { latest } = this;
    const show = this.engineShow();
    const programmer = this.app.programmer.getState().live;
    const highlight = this.engineHighlight();
    const runtimeLevels = this.app.playback.getState().levels;
    const options = this.engineOptions();
    // `effectTime` is left out: two calls for times 1 and 2 with nothing else new give two input
    // objects with the same revision. On the first call there is no latest input, so the
    // comparison fails and the revision becomes 1.
    const isSame =
      latest?.show === show &&
      latest.programmer === programmer &&
      latest.highlight === highlight &&
      latest.runtimeLevels === runtimeLevels &&
      latest.options === options;
    const controlRevision = (latest?.controlRevision ?? 0) + (isSame ? 0 : 1);
    this.latest = { show, programmer, highlight, runtimeLevels, effectTime, options, controlRevision };
    return this.latest;
  }

  private engineShow(): Show {
    const { show } = this.app.show.getState();
    // A show with equal content replaces `from` while `made` stays, so the next call with that
    // show passes the quick identity check and needs no comparison of contents.
    if (this.show && (this.show.from === show || isSameShowContent(this.show.from, show))) this.show.from = show;
    else this.show = { from: show, made: showForEngine(show) };
    return this.show.made;
  }

  private engineHighlight(): Programmer | undefined {
    const { live, highlightedFixtureId: fixtureId } = this.app.programmer.getState();
    // What was made last is kept, so highlighting the same fixture again with show and programmer
    // unchanged gives back the same object.
    if (fixtureId === null) return undefined;
    const { show } = this.app.show.getState();
    const last = this.highlight;
    if (last?.from === live && last.show === show && last.fixtureId === fixtureId) return last.made;
    const made = applyHighlight(show, live, fixtureId);
    this.highlight = { from: live, show, fixtureId, made };
    return made;
  }

  private engineOptions(): OutputEngineOptions {
    const { effectPhaseOffsets, layerPhaseOffsets } = this.app.playback.getState();
    const { level } = pixelMapperAudio(this.app).getState();
    const last = this.options;
    // The options start out empty, and a missing level counts as 0, so a level of 0 alone makes no
    // new object.
    if (
      (last.pixelMapperAudioLevel ?? 0) !== level ||
      last.effectSpeedPhaseOffsets !== effectPhaseOffsets ||
      last.pixelMapperLayerPhaseOffsets !== layerPhaseOffsets
    ) {
      this.options = {
        pixelMapperAudioLevel: level,
        effectSpeedPhaseOffsets: effectPhaseOffsets,
        pixelMapperLayerPhaseOffsets: layerPhaseOffsets,
      };
    }
    return this.options;
  }
}
