import { isSameData } from '../core/identity';
import { hydratePersonalityMedia } from '../fixtures/media';
import { dmxBreakOf } from '../fixtures/shared-channels';
import type { Attribute, Personality, PersonalityMetadata, Segment } from '../records/fixture-types';

// The library has dialogs of its own for a fixture type, and what is changed there is in no file. It stays when the
// editor writes the type anew, but for what the description says otherwise by now.

/** Each group of fields is one edit: a channel without its fine channels would be another one. */
type Groups<T> = readonly (readonly (keyof T)[])[];

const attributeGroups: Groups<Attribute> = [
  ['key'],
  ['name'],
  ['group'],
  ['channel', 'fineChannel', 'fineChannels', 'resolution'],
  ['min', 'max'],
  ['defaultValue'],
  ['highlightValue'],
  ['presets'],
  ['gdtf'],
];
/** No file says these: an import takes them from the default. */
const onlyInLibrary = ['homeValue', 'locateValue'] as const;

const cellGroups: Groups<Segment> = [['name'], ['masterDimmerChannel']];
const typeGroups: Groups<Personality> = [
  ['icon'],
  ['thumbnailUrl', 'thumbnailFileName'],
  ['symbolUrl', 'symbolFileName'],
];
const metadataGroups: Groups<PersonalityMetadata> = [['physicalWeightKg'], ['gdtfPower'], ['visualiserDimensions']];

/** The fresh record with what the library's own has otherwise than the file that it was once read from. */
function keepEdits<T extends object>(fresh: T, own: T, read: T, groups: Groups<T>): T {
  const kept = groups.filter(
    (group) =>
      group.some((field) => !isSameData(own[field], read[field])) &&
      group.every((field) => isSameData(fresh[field], read[field])),
  );
  return { ...fresh, ...Object.fromEntries(kept.flat().map((field) => [field, own[field]])) };
}

const isAt = (one: Attribute, other: Attribute) =>
  one.channel === other.channel && dmxBreakOf(one) === dmxBreakOf(other);

function keepAttributes(fresh: readonly Attribute[], own: readonly Attribute[], read: readonly Attribute[]) {
  const withKey = (attributes: readonly Attribute[], { key }: Attribute) => attributes.find((one) => one.key === key);
  /** One that got another key in the library is known by its place. */
  const counterparts = new Map(
    read.map((attribute) => [
      attribute.key,
      withKey(own, attribute) ?? own.find((other) => isAt(other, attribute) && !withKey(read, other)),
    ]),
  );
  const known = new Set(counterparts.values());
  const kept = fresh.flatMap((attribute) => {
    const former = withKey(read, attribute);
    const edited = counterparts.get(attribute.key);
    if (!former) return [attribute];
    if (!edited) return isSameData(attribute, former) ? [] : [attribute];
    const merged = keepEdits(attribute, edited, former, attributeGroups);
    for (const field of onlyInLibrary) if (edited[field] !== former[field]) merged[field] = edited[field];
    return [merged.key !== attribute.key && withKey(fresh, merged) ? { ...merged, key: attribute.key } : merged];
  });
  const added = own.filter((attribute) => !known.has(attribute) && !withKey(kept, attribute));
  return [...kept, ...added];
}

const idsOf = (segments: readonly Segment[] = []) => segments.map(({ id }) => id);

/** `read` is the type as its file had it when it came into the library. */
export function keepLibraryEdits(fresh: Personality, own: Personality, read: Personality): Personality {
  const merged: Personality = {
    ...keepEdits(fresh, own, read, typeGroups),
    attributes: keepAttributes(fresh.attributes, own.attributes, read.attributes),
    metadata: keepEdits(fresh.metadata ?? {}, own.metadata ?? {}, read.metadata ?? {}, metadataGroups),
  };
  const { segments: cells = [], cellLayout } = own;
  const hasSameCells = [fresh, read].every(({ segments }) => isSameData(idsOf(segments), idsOf(cells)));
  const isSamePlace = isSameData(
    [fresh.cellLayout?.structure, fresh.cellLayout?.geometry],
    [cellLayout?.structure, cellLayout?.geometry],
  );
  if (hasSameCells && cells.length > 0) {
    merged.segments = fresh.segments?.map((segment, place) => {
      const [ownCell, readCell] = [cells[place], read.segments?.[place]] as [Segment, Segment];
      return {
        ...keepEdits(segment, ownCell, readCell, cellGroups),
        attributes: keepAttributes(segment.attributes, ownCell.attributes, readCell.attributes),
        ...(isSamePlace && { cellLayout: ownCell.cellLayout }),
      };
    });
    if (isSamePlace) merged.cellLayout = cellLayout;
  }
  return hydratePersonalityMedia(merged, fresh);
}
