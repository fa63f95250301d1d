/*
 * Takes a frame of timecode from its arrival to the clocks that show it and the cue lists that
 * follow it. A frame first updates the text and status of its clocks, and sets a timer that
 * notices when no more come. In the primary window it then moves the show, but only if a running
 * show cue or a cue list follows it.
 */
import {
  clocksForFrame,
  formatTimecodeFrame,
  type ReceivedTimecodeFrame,
  timecodeFrameSeconds,
} from '../../../domain/audio/timecode';
import {
  driveCueListsFromTimecode,
  type ExternalTimecode,
  followsClock,
  type HeardTimecode,
  TIMECODE_LOSS,
} from '../../../domain/cues/external-timecode';
import type { TimecodeClock } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShowRuntime } from '../../app/show-changes';
import { isPrimary } from '../../app/window-context';
import { noteMixedCues } from '../playback/mixed-colours';
import { audioState, readings } from './state';

const driving = perApp(() => ({
  heard: new Map() as HeardTimecode,
  /** By the id of the clock: what says that its timecode has gone. */
  silences: new Map<string, () => void>(),
}));

export const waitingFor: Record<TimecodeClock['source'], string> = {
  ltc: 'Listening for LTC',
  mtc: 'Waiting for MIDI Time Code',
  artnet: 'Waiting for Art-Net TimeCode',
};
const receiving = 'Receiving timecode';

/**
 * All timecode from outside comes in here. Every window shows it on its clocks; only the primary one takes the show along. A
 * frame that none of the clocks of its kind takes came from somebody else and moves nothing.
 */
export function handleTimecodeFrame(app: App, received: ReceivedTimecodeFrame): void {
  // A frame that names no source counts as MIDI timecode, and its seconds are worked out when they
  // are not given.
  const { source = 'mtc', totalSeconds = timecodeFrameSeconds(received) } = received;
  const frame = { ...received, source, totalSeconds };
  const { show } = app.show.getState();
  const ofSource = (show.timecodeClocks ?? []).filter((clock) => clock.source === source);
  const clocks = clocksForFrame(ofSource, frame);
  for (const clock of clocks) showOnClock(app, clock, frame);
  // A show with no clock of this kind at all still follows the frame, with an empty list of
  // clocks.
  if (!isPrimary(app) || (ofSource.length > 0 && clocks.length === 0)) return;
  const clockIds = clocks.map(({ id }) => id);
  // Frames come many times a second; the show is not touched when nobody would move.
  if (!isFollowed(show, frame, clockIds)) return;
  updateShowRuntime(app, (draft) =>
    driveCueListsFromTimecode(draft, frame, clockIds, driving(app).heard, app.clock.now()),
  );
  // `show` was read before the update, so this gets the state that the frame found.
  noteMixedCues(app, show);
}

function isFollowed({ cueLists, showCues = [] }: Show, { source }: ExternalTimecode, clockIds: string[]): boolean {
  return (
    showCues.some(({ running, timecodeSource }) => running && timecodeSource === source) ||
    cueLists.some((cueList) => followsClock(cueList, source, clockIds))
  );
}

function showOnClock(app: App, { id, source }: TimecodeClock, frame: ReceivedTimecodeFrame): void {
  const { silences } = driving(app);
  readings(app).setState((before) => ({ [id]: { ...before[id], text: formatTimecodeFrame(frame) } }));
  setClockStatus(app, id, receiving);
  // Each frame calls off the timer of the one before. Otherwise that would report a loss while
  // timecode still comes in.
  silences.get(id)?.();
  silences.set(
    id,
    app.clock.after(TIMECODE_LOSS, () => {
      silences.delete(id);
      // Another status may have been set meanwhile, such as a failure, and that one stays.
      if (audioState(app).getState().clocks[id]?.status === receiving) setClockStatus(app, id, waitingFor[source]);
    }),
  );
}

export function setClockStatus(app: App, clockId: string, status: string, channelCount?: number): void {
  const { clocks } = audioState(app).getState();
  const before = clocks[clockId];
  // Keeps a stream of frames from writing the same status again. A channel count is written in any
  // case; when it is left out, the known one stays.
  if (before?.status === status && channelCount === undefined) return;
  audioState(app).setState({
    clocks: { ...clocks, [clockId]: { ...before, status, ...(channelCount !== undefined && { channelCount }) } },
  });
}
