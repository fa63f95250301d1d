import type { MavrinCommandType } from './commands';

/** What a paired device may do, from the least to everything. */
export const mavrinPermissions = ['view-only', 'playback-only', 'programmer', 'full-control'] as const;

export type MavrinPermission = (typeof mavrinPermissions)[number];

export function normalisePermission(value: unknown): MavrinPermission {
  return mavrinPermissions.find((known) => known === value) ?? 'full-control';
}

const playbackCommands = new Set([
  'macro.run',
  'master.set',
  'blackout.set',
  'showCue.run',
  'showCue.pause',
  'showCue.stop',
  'showCue.go-song',
  'showCue.jump-song',
  'showCue.open',
]);

/** The least that a device needs for a message of this type. What nobody knows needs everything. */
function commandPermission(type: string): MavrinPermission {
  if (type === '' || type === 'hello' || type === 'state.request') return 'view-only';
  if (playbackCommands.has(type) || /^(playback|cue)\./.test(type)) return 'playback-only';
  if (/^(fixtureMacro\.(run|stop)$|(fixture|group|attribute|position|colour|programmer)\.)/.test(type)) {
    return 'programmer';
  }
  return 'full-control';
}

export function mayCommand(permission: MavrinPermission, type: string): boolean {
  return mavrinPermissions.indexOf(permission) >= mavrinPermissions.indexOf(commandPermission(type));
}

/** The light stays in hand while the desk is locked. */
const whileLocked: ReadonlySet<string> = new Set<MavrinCommandType>([
  'playback.level',
  'playback.flash',
  'playback.release',
  'cue.go',
  'cue.back',
  'cue.pause',
  'cue.resume',
  'master.set',
  'blackout.set',
]);

export function passesLock(type: string): boolean {
  return whileLocked.has(type);
}
