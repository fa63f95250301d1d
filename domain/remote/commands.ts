import type { CellArrangement } from '../gdtf/cell-layout';

// What a phone can ask for. Ids are those of the snapshot; a fraction is a number from 0 to 1.

/** The desk's own choice counts when it is absent or empty: the highlighted fixture, else the selected ones. */
interface Targets {
  fixtureIds?: string[];
}

interface OfPlayback {
  playbackId: string;
}
interface OfCueList {
  cueListId: string;
}
interface OfShowCue {
  showCueId: string;
}
interface OfSong extends OfShowCue {
  songId: string;
}
interface OfFixture {
  fixtureId: string;
}
/** A fraction. */
interface Level {
  value: number;
}
type Nothing = Record<never, never>;
/** Of a finger that moves lamps. Without these a command is complete in itself. */
interface Stroke<Value> {
  /** Where the finger was before: its way adds to what others do with the same lamps meanwhile. */
  from?: Value;
  /** False when it sets off. All that follows is one step to undo with that. */
  goesOn?: boolean;
}
interface Position {
  pan?: number;
  tilt?: number;
}

/** The fields of each command. */
export interface MavrinCommands {
  'playback.level': OfPlayback & Level;
  /** Above 0 it is pressed. */
  'playback.flash': OfPlayback & Level;
  'playback.release': OfPlayback;
  /** The grand master. */
  'master.set': Level;
  'blackout.set': { value: boolean };

  'cue.go': OfCueList;
  'cue.back': OfCueList;
  'cue.pause': OfCueList;
  'cue.resume': OfCueList;
  'cue.jump': OfCueList & { stepId: string };
  /** "internal", or a timecode clock. */
  'cue.timecode.source': OfCueList & { clockId: string };
  'cue.audio.play': OfCueList;
  'cue.audio.pause': OfCueList;
  'cue.audio.stop': OfCueList;
  /** The fraction of the music's duration. */
  'cue.audio.seek': OfCueList & Level;
  'cue.audio.mute': OfCueList;
  'cue.audio.timecode': OfCueList;

  'macro.run': { macroId?: string; number?: number; arguments?: Record<string, unknown> };

  'showCue.run': OfShowCue;
  'showCue.pause': OfShowCue;
  'showCue.stop': OfShowCue;
  'showCue.go-song': OfSong;
  'showCue.jump-song': OfSong;
  'showCue.open': OfSong;
  'showCue.create': Nothing;
  /**
   * With a song: name, notes, cueListId, enabled, duration, masterStartTime. Without: name, timecodeSource, frameRate,
   * position. Times may be written "HH:MM:SS:FF".
   */
  'showCue.update': OfShowCue & { songId?: string; field: string; value: string | number | boolean };
  'showCue.delete': OfShowCue;
  'showCue.add-song': OfShowCue;
  'showCue.remove-song': OfSong;
  'showCue.move-song': OfSong & { value: -1 | 1 };
  /** Lays the songs end to end. */
  'showCue.recalculate': OfShowCue;

  'fixtureMacro.run': OfFixture & { macroId: string };
  'fixtureMacro.stop': OfFixture;

  /** Each one toggles. */
  'fixture.select': { fixtureIds: string[] };
  'fixture.clearSelection': Nothing;
  'fixture.next': Nothing;
  'fixture.previous': Nothing;
  'fixture.locate': Partial<Targets>;
  /** "__whole__" stands for the whole fixture. */
  'fixture.segment': OfFixture & { segmentId: string };
  'fixture.segments': OfFixture & { segmentIds: string[]; selected: boolean };
  'fixture.break.patch': OfFixture & {
    dmxBreak: number;
    field: 'universe' | 'address';
    value: number;
    /** With an address that is in another universe. */
    universe?: number;
  };
  'fixture.option.set': Targets & {
    swapPanTilt?: boolean;
    fixtureFrozen?: boolean;
    /** The options below are those of this attribute. */
    attribute?: string;
    invert?: boolean;
    lowerLimit?: number;
    upperLimit?: number;
    offset?: number;
    curve?: string;
    frozen?: boolean;
    /** At which it is frozen, in percent. */
    value?: number;
  };
  'fixture.openWhite': Targets;
  /** Toggles. */
  'group.select': { groupId: string };

  /**
   * All targets move by the same amount, unless `preserveOffsets` is false: then all get the same value, or do what the first
   * one does there when that place has a name.
   */
  'attribute.set': Targets &
    Level &
    Stroke<number> & { attribute: string; preserveOffsets?: boolean; isNamed?: boolean };
  'attribute.clear': { attribute: string };
  'attribute.highlight.toggle': Nothing;
  'attribute.highlight.next': Nothing;
  'attribute.highlight.previous': Nothing;
  /** Fractions. */
  'colour.setRgb': Targets & { red: number; green: number; blue: number };
  /** Fractions. */
  'position.set': Targets & Position & Stroke<Position>;
  'position.home': Targets;
  'programmer.clear': Nothing;

  'cellLayout.position': OfFixture & { segmentId: string; axis: 'layoutX' | 'layoutY'; value: number };
  'cellLayout.reset': OfFixture;
  'cellLayout.transform': OfFixture & { value: CellArrangement };
}

export type MavrinCommandType = keyof MavrinCommands;

export type MavrinCommand = { [Type in MavrinCommandType]: { type: Type } & MavrinCommands[Type] }[MavrinCommandType];

/** Names the whole fixture where a cell is asked for. */
export const WHOLE_FIXTURE = '__whole__';
