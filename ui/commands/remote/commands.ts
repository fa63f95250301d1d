import { ownValue } from '../../../domain/core/maps';
import type { Fields } from '../../../domain/core/read';
import type { MavrinCommandType } from '../../../domain/remote/commands';
import { passesLock } from '../../../domain/remote/permissions';
import type { App } from '../../app/app';
import { cellLayoutCommands } from './cell-layout';
import { noteChooser } from './chooser';
import { fixtureCommands } from './fixtures';
import type { CommandHandler, CommandHandlers } from './handler';
import { noteLight } from './phone-light';
import { playbackCommands } from './playback';
import { programmerCommands } from './programmer';
import { showCueCommands } from './show-cues';

/** What each command does. The compiler refuses a list of commands with more. */
const handlers: CommandHandlers<MavrinCommandType> = {
  ...playbackCommands,
  ...showCueCommands,
  ...fixtureCommands,
  ...programmerCommands,
  ...cellLayoutCommands,
};

/** The host has asked whether the phone may. The lock is asked again: it may be newer than what the host knows. */
export function handleMavrinCommand(app: App, message: Fields, phone = ''): void {
  const type = String(message.type);
  if (app.window.getState().locked && !passesLock(type)) return;
  const command = () => ownValue<CommandHandler>(handlers, type)?.(app, message, phone);
  noteChooser(app, phone, () => noteLight(app, phone, command));
}
