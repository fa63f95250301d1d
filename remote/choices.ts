// What this phone remembers for itself. The desk knows nothing of it.

export const pageIds = ['patch', 'fixtures', 'programmer', 'playbacks', 'cues', 'macros', 'monitor'] as const;
export type PageId = (typeof pageIds)[number];

export interface Choices {
  page: PageId;
  /** Sections that are folded away. */
  collapsed: readonly string[];
  dmxUniverse: number;
  playbackPage: string;
  attributeBank: string;

  // Until the page is opened anew, by attribute:

  /** Which of its functions the slider covers. */
  functions: Readonly<Record<string, string>>;
  /** Has a second slider around its value. */
  fine: Readonly<Record<string, boolean>>;
  /** In the middle of that slider, in percent. */
  fineCentres: Readonly<Record<string, number>>;
}

type Stored = Exclude<keyof Choices, 'functions' | 'fine' | 'fineCentres'>;

interface Row<Value> {
  key: string;
  /** Null when nothing is stored. */
  read(text: string | null): Value;
  write?(value: Value): string;
}

const rows: { [Name in Stored]: Row<Choices[Name]> } = {
  page: { key: 'mavrin.page', read: (text) => pageIds.find((id) => id === text) ?? 'patch' },
  collapsed: { key: 'mavrin.collapsedSections', read: readTexts, write: JSON.stringify },
  dmxUniverse: { key: 'mavrin.dmxUniverse', read: Number },
  playbackPage: { key: 'mavrin.playbackPage', read: (text) => text ?? '' },
  attributeBank: { key: 'mavrin.attributeBank', read: (text) => text ?? 'dimmer' },
};
const names = Object.keys(rows) as Stored[];

function readTexts(text: string | null): string[] {
  try {
    const value: unknown = JSON.parse(text ?? '[]');
    return Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
  } catch {
    return [];
  }
}

export function readChoices(storage: Pick<Storage, 'getItem'>): Choices {
  const stored = Object.fromEntries(names.map((name) => [name, rows[name].read(storage.getItem(rows[name].key))]));
  return { ...(stored as Pick<Choices, Stored>), functions: {}, fine: {}, fineCentres: {} };
}

export function storeChoices(storage: Pick<Storage, 'setItem'>, change: Partial<Choices>): void {
  for (const name of names) {
    const value = change[name];
    if (value === undefined) continue;
    const { key, write = String } = rows[name] as Row<unknown>;
    storage.setItem(key, write(value));
  }
}

/** Some browsers refuse to store anything, and then all is remembered until the page closes. */
export function openStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem'> {
  try {
    const { localStorage } = window;
    localStorage.setItem('mavrin.test', '');
    localStorage.removeItem('mavrin.test');
    return localStorage;
  } catch {
    const values = new Map<string, string>();
    return {
      getItem: (key) => values.get(key) ?? null,
      setItem: (key, value) => void values.set(key, value),
      removeItem: (key) => void values.delete(key),
    };
  }
}
