/** Audio inputs are listed by the host and by the page, which name them a little differently. */
export function normaliseAudioDeviceLabel(name: string): string {
  return name
    .toLowerCase()
    .replace(/^default\s*[-:]\s*/, '')
    .replace(/\s*\([^()]*\)\s*$/, '')
    .replace(/\s+/g, ' ')
    .trim();
}

interface LibraryEntry {
  [field: string]: unknown;
  modes?: readonly { name?: unknown; dmxfootprint?: unknown }[];
}

const searchedFields = ['rid', 'fixture', 'manufacturer', 'revision', 'uploader', 'creator', 'uuid', 'version'];

/** Every word must stand somewhere in the entry. No words match everything. */
export function matchesLibrarySearch(entry: LibraryEntry, query: string): boolean {
  const modes = (entry.modes ?? []).map((mode) => `${mode.name ?? ''} ${mode.dmxfootprint ?? ''}`);
  const text = [...searchedFields.map((field) => entry[field] ?? ''), ...modes].join(' ').toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}
