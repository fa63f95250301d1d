// The named timecode inputs that cue lists follow.

import { isRecord } from '../core/maps';
import { clampInteger } from '../core/numbers';
import { asList } from '../core/read';
import type { CueList, TimecodeClock } from '../records/cues';

export const timecodeSourceLabels: Record<TimecodeClock['source'], string> = {
  ltc: 'LTC',
  mtc: 'MTC',
  artnet: 'Art-Net',
};
const sources = Object.keys(timecodeSourceLabels) as TimecodeClock['source'][];

export function normaliseTimecodeClocks(stored: unknown): TimecodeClock[] {
  return asList(stored).flatMap((entry): TimecodeClock[] => {
    if (!isRecord(entry)) return [];
    const { inputId, listening, senderAddress, ...clock } = entry;
    const source = sources.find((known) => known === clock.source);
    if (typeof clock.id !== 'string' || typeof clock.name !== 'string' || !source) return [];
    return [
      {
        ...clock,
        id: clock.id,
        name: clock.name.trim() || 'Timecode Clock',
        source,
        inputChannel: clampInteger(clock.inputChannel || 1, 1, 1, 64),
        ...(typeof inputId === 'string' && { inputId }),
        ...(source === 'ltc' && listening === true && { listening: true }),
        ...(typeof senderAddress === 'string' && { senderAddress: senderAddress.trim() }),
      },
    ];
  });
}

/**
 * Gives every cue list on outside timecode a clock of its source: the one it names, else the first, else a new one.
 * `ltcInputId` is the audio input for a new LTC clock.
 */
export function linkTimecodeClocks(
  cueLists: readonly CueList[],
  clocks: readonly TimecodeClock[],
  ltcInputId: string,
): { cueLists: CueList[]; timecodeClocks: TimecodeClock[] } {
  const known = [...clocks];
  const linked = cueLists.map((cueList): CueList => {
    const { timecodeClockId, ...unlinked } = cueList;
    if (timecodeClockId === undefined) return cueList;
    const clock = clocks.find(({ id }) => id === timecodeClockId);
    return clock ? { ...cueList, timecodeSource: clock.source } : unlinked;
  });
  for (const source of sources) {
    if (!linked.some((cueList) => cueList.timecodeSource === source && !cueList.timecodeClockId)) continue;
    let clock = known.find((candidate) => candidate.source === source);
    if (!clock) {
      clock = { id: `timecode-clock-${source}`, name: `${timecodeSourceLabels[source]} Timecode`, source };
      if (source === 'ltc' && ltcInputId) clock.inputId = ltcInputId;
      known.push(clock);
    }
    const { id } = clock;
    for (const [index, cueList] of linked.entries()) {
      if (cueList.timecodeSource === source && !cueList.timecodeClockId)
        linked[index] = { ...cueList, timecodeClockId: id };
    }
  }
  return { cueLists: linked, timecodeClocks: known };
}
