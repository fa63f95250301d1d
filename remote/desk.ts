import { arraysEqual } from '../domain/core/identity';
import type { MavrinCommand, MavrinCommands } from '../domain/remote/commands';
import type { MavrinStateSnapshot } from '../domain/remote/snapshot';
import type { Connection } from './connection';

/** Milliseconds in which the same press counts once: a touch may be followed by a click. */
const REPEAT_PAUSE = 320;

export type Flash = Pick<MavrinCommands['playback.flash'], 'playbackId'>;

/** What goes from this phone to the desk. */
export class Desk {
  private last = { text: '', at: Number.NEGATIVE_INFINITY };
  /** The lamps that were chosen when a hand last touched this phone. */
  private held: readonly string[] | undefined;
  /** Flashes under a finger. */
  private pressed: Flash[] = [];
  /** Flashes whose end the desk has not been told. */
  private owed: Flash[] = [];

  constructor(private readonly connection: Pick<Connection, 'show' | 'send' | 'fail'>) {}

  /** A hand sets to work. What it does goes to the lamps that are chosen now, also when somebody chooses others meanwhile. */
  take(): readonly string[] {
    this.held = this.chosen();
    return this.held;
  }

  get lamps(): readonly string[] {
    return this.held ?? this.chosen();
  }

  /** Others have chosen other lamps than those that the hand has taken. */
  isOvertaken(): boolean {
    return !arraysEqual(this.lamps, this.chosen());
  }

  send(command: MavrinCommand, fixtureIds = this.lamps): boolean {
    const isSent = this.connection.send(this.withTargets(command, fixtureIds));
    if (!isSent) this.connection.fail('Mavrin is not connected');
    return isSent;
  }

  /** For buttons. False when this was the last press once more. */
  press(command: MavrinCommand): boolean {
    const text = JSON.stringify(this.withTargets(command));
    const now = performance.now();
    if (text === this.last.text && now - this.last.at < REPEAT_PAUSE) return false;
    this.last = { text, at: now };
    this.send(command);
    return true;
  }

  flash(flash: Flash): void {
    if (this.send({ type: 'playback.flash', ...flash, value: 1 })) this.pressed.push(flash);
  }

  /** Ends all flashes. What can't be said now is said as soon as the desk is back. */
  letGo(): void {
    const ended = this.pressed;
    this.pressed = [];
    this.owed.push(...ended.filter((flash) => !this.end(flash)));
  }

  /** The desk takes commands again. */
  resume(): void {
    this.owed = this.owed.filter((flash) => !this.end(flash));
  }

  private end(flash: Flash): boolean {
    return this.connection.send({ type: 'playback.flash', ...flash, value: 0 });
  }

  private chosen(): string[] {
    const { show } = this.connection;
    return show ? commandFixtures(show) : [];
  }

  /** Attributes are set on the fixtures that this phone shows as chosen. */
  private withTargets(command: MavrinCommand, fixtureIds = this.lamps): MavrinCommand {
    const isForChosen = /^(attribute|colour|position)\.|^fixture\.openWhite$/.test(command.type);
    if (!isForChosen || 'fixtureIds' in command) return command;
    return { ...command, fixtureIds } as MavrinCommand;
  }
}

/** The highlighted fixture alone, else the selected ones in the order of selection. */
function commandFixtures({ fixtures, selectedFixtureIds, highlightedFixtureId }: MavrinStateSnapshot): string[] {
  const selected = new Set(fixtures.filter((fixture) => fixture.selected).map(({ id }) => id));
  if (highlightedFixtureId && selected.has(highlightedFixtureId)) return [highlightedFixtureId];
  const ordered = selectedFixtureIds.filter((id) => selected.has(id));
  return [...new Set([...ordered, ...selected])];
}
