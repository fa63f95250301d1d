/*
 * Turns the programmer's values and the DMX frames into one plain document that can be written as
 * JSON, and puts text on a clipboard. buildProgrammerStateExport joins the selected fixtures, the
 * programmed targets and the channels of each frame. Ids are looked up in the show for their
 * numbers and names; one that finds nothing is still reported as an id, so a deleted fixture or
 * palette does not stop the export.
 */
import { createRecord } from '../core/maps';
import type { ChannelSource, DmxFrame } from '../records/light';
import type { PaletteType } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Programmer, ProgrammerSource, ProgrammerValue } from '../records/programmer';
import type { Show } from '../records/show';
import { byId, targetFixture } from '../show/show-index';
import { channelAttribute } from './channel-description';

// What the programmer holds and what drives each channel, as one document for whoever looks for a fault.

export interface ProgrammerStateExport {
  /**
   * The literal types tie the builder to this name and version: changing only one of the two
   * places does not compile.
   */
  format: 'kestrane-programmer-state';
  schemaVersion: 2;
  blind: boolean;
  selectedFixtures: ExportedFixture[];
  programmedTargets: ExportedTarget[];
  dmxOutput: ExportedOutput;
}

interface ExportedFixture {
  id: string;
  number: number;
  name: string;
}

interface ExportedTarget {
  targetId: string;
  /** Only its id when the show no longer has it. */
  fixture: ExportedFixture | { id: string };
  segmentId?: string;
  values: Record<string, ExportedValue>;
}

interface ExportedValue {
  value: number;
  source: ProgrammerSource;
  paletteId?: string;
  paletteNumber?: number;
  paletteName?: string;
  paletteType?: PaletteType;
}

interface ExportedOutput {
  universes: {
    universe: number;
    /**
     * Channels count from 1; source is null where the frame names none.
     */
    channels: { channel: number; dmxValue: number; source: ExportedSource | null }[];
  }[];
}

interface ExportedSource {
  targetId?: string;
  fixture?: { id: string; number: number; type: string; name: string };
  segmentId?: string;
  attribute?: { key: string; name: string; value: number };
  valueSource?: string;
  valueGenerator?: string;
  sourceLabel?: string;
}

export function programmerOutputJson(show: Show, programmer: Programmer, frames: readonly DmxFrame[] = []): string {
  return JSON.stringify(buildProgrammerStateExport(show, programmer, frames), null, 2);
}

export function buildProgrammerStateExport(
  show: Show,
  programmer: Programmer,
  frames: readonly DmxFrame[] = [],
): ProgrammerStateExport {
  // The sort below works on the new array from filter and map, so show.fixtures keeps its order.
  return {
    format: 'kestrane-programmer-state',
    schemaVersion: 2,
    blind: programmer.blind,
    selectedFixtures: show.fixtures
      .filter((fixture) => fixture.selected)
      .map(nameFixture)
      .sort((a, b) => a.number - b.number),
    programmedTargets: exportTargets(show, programmer),
    dmxOutput: describeDmxOutput(show, frames),
  };
}

function exportTargets(show: Show, { values }: Programmer): ExportedTarget[] {
  const targets = Object.entries(values).map(([targetId, target]) => {
    const fixture = targetFixture(show, targetId);
    const { fixtureId, segmentId } = splitTarget(targetId, fixture);
    return {
      targetId,
      fixture: fixture ? nameFixture(fixture) : { id: fixtureId },
      ...(segmentId && { segmentId }),
      values: exportTargetValues(target, show),
    };
  });
  // A target without a fixture counts as the largest number and goes last. Cells of one fixture
  // share its number, so targetId decides between them. For example: 'spot' (2), 'bar.cell-2' (9),
  // 'gone'.
  const number = ({ fixture }: ExportedTarget) => ('number' in fixture ? fixture.number : Number.MAX_VALUE);
  return targets.sort((a, b) => number(a) - number(b) || a.targetId.localeCompare(b.targetId));
}

export function exportTargetValues(
  values: Readonly<Record<string, ProgrammerValue | undefined>>,
  show: Show,
): Record<string, ExportedValue> {
  const palettes = byId(show.palettes);
  const exported = createRecord<ExportedValue>();
  // Sorted by key, so the order in which attributes were programmed does not show in the document.
  for (const key of Object.keys(values).sort((a, b) => a.localeCompare(b))) {
    const entry = values[key];
    if (!entry) continue;
    const { value, source, paletteId } = entry;
    exported[key] = { value, source };
    if (!paletteId) continue;
    const palette = palettes.get(paletteId);
    // A palette that is no longer in the show leaves paletteId alone, without number, name or
    // type.
    Object.assign(exported[key], {
      paletteId,
      ...(palette && { paletteNumber: palette.number, paletteName: palette.name, paletteType: palette.type }),
    });
  }
  return exported;
}

export function describeDmxOutput(show: Show, frames: readonly DmxFrame[]): ExportedOutput {
  // Array.from builds a plain array of objects; calling map on a Uint8Array would force each
  // result back into a byte.
  const universes = frames.map(({ universe, channels, sources }) => ({
    universe,
    channels: Array.from(channels, (dmxValue, index) => {
      // Sources are keyed by channel number, one above the array index: index 0 reads sources[1].
      const source = sources[index + 1];
      return { channel: index + 1, dmxValue, source: source ? describeChannelSource(show, source) : null };
    }),
  }));
  return { universes: universes.sort((a, b) => a.universe - b.universe) };
}

export function describeChannelSource(show: Show, source: ChannelSource): ExportedSource {
  const { fixtureId: targetId, attribute: key, value, source: sourceLabel } = source;
  const fixture = targetFixture(show, targetId);
  // Here the segment is reported only if the fixture was found, unlike in exportTargets, which
  // also gives it for a missing fixture.
  const { segmentId } = splitTarget(targetId, fixture);
  // An empty valueSource falls back to the label as well. A source labelled 'Home' with neither
  // detail set gives valueSource 'Home' and valueGenerator 'Default'; another label would give
  // 'Direct'.
  const valueSource = source.valueSource || sourceLabel;
  return {
    ...(targetId && { targetId }),
    ...(fixture && {
      fixture: { id: fixture.id, number: fixture.fixtureNumber, type: fixture.model, name: fixture.name },
    }),
    ...(fixture && segmentId && { segmentId }),
    ...(key && { attribute: { key, name: channelAttribute(show, source)?.name || key, value } }),
    ...(valueSource && { valueSource }),
    valueGenerator: source.valueGenerator || (sourceLabel === 'Home' ? 'Default' : 'Direct'),
    ...(sourceLabel && { sourceLabel }),
  };
}

const nameFixture = ({ id, fixtureNumber, name }: Fixture): ExportedFixture => ({ id, number: fixtureNumber, name });

/** The cell of a target stands after a full stop. */
function splitTarget(targetId: string, fixture: Fixture | undefined): { fixtureId: string; segmentId: string } {
  // A known fixture's own id sets the cut, so a full stop inside that id does no harm; without a
  // fixture the first full stop decides. 'bar.cell-2' with the id 'bar' is sliced from 4, giving
  // 'cell-2'. 'spot' is sliced from 5, past its end, giving an empty segmentId that callers leave
  // out.
  const [first = ''] = targetId.split('.', 1);
  const fixtureId = fixture?.id ?? first;
  return { fixtureId, segmentId: targetId.slice(fixtureId.length + 1) };
}

type ClipboardWriter = (text: string) => Promise<{ ok: boolean; error?: string }>;

/** Answers which clipboard has the text now. */
export async function copyTextToClipboard(
  text: string,
  desktop?: ClipboardWriter,
  page?: (text: string) => Promise<void>,
): Promise<'desktop' | 'browser'> {
  // A given desktop writer is the only one tried: if it refuses, the caller gets the error and the
  // page's clipboard stays as it was.
  if (desktop) {
    const { ok, error } = await desktop(text);
    if (!ok) throw new Error(error || 'The desktop clipboard rejected the text');
    return 'desktop';
  }
  if (!page) throw new Error('Clipboard access is unavailable');
  // Awaited before answering, so a failed write rejects instead of reporting 'browser'.
  await page(text);
  return 'browser';
}
