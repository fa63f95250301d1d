import type { FolderEntry } from '../page-messages';
import { icon, make } from './surface';

const FOLDER =
  'M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.7-.9l-.8-1.2A2 2 0 0 0 7.9 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z';
const FILE = ['M15 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V7Z', 'M14 2v4a2 2 0 0 0 2 2h4'];

/** What is in a folder, with a mark on one entry. `onMark` hears where that goes, `open` is called for what is under it. */
export function createFileList(onMark: (entry: FolderEntry | undefined) => void, open: () => void) {
  const element = make('div', { className: 'list', tabIndex: 0, role: 'listbox', ariaLabel: 'Files' });
  let entries: readonly FolderEntry[] = [];
  let rows: HTMLElement[] = [];
  let current = -1;

  /** `nothing` stands there when there are none. */
  function show(shown: readonly FolderEntry[], nothing: string) {
    entries = shown;
    rows = entries.map((entry, index) =>
      make(
        'div',
        { className: 'row', role: 'option', title: entry.name, onclick: () => mark(index), ondblclick: open },
        entry.isFolder ? icon(FOLDER) : icon(...FILE),
        make('b', {}, entry.name),
        make('small', { className: 'modified' }, entry.isFolder ? '' : date(entry.modified)),
        make('small', {}, entry.isFolder ? '' : size(entry.size)),
      ),
    );
    element.replaceChildren(...(rows.length > 0 ? rows : [make('p', { className: 'nothing' }, nothing)]));
    element.scrollTop = 0;
    current = -1;
    onMark(undefined);
  }

  function mark(index: number) {
    rows[current]?.classList.remove('current');
    rows[current]?.removeAttribute('aria-selected');
    current = Math.max(0, Math.min(index, rows.length - 1));
    rows[current]?.classList.add('current');
    rows[current]?.setAttribute('aria-selected', 'true');
    rows[current]?.scrollIntoView({ block: 'nearest' });
    onMark(entries[current]);
  }

  let typed = '';
  let typedAt = 0;
  function press(event: KeyboardEvent) {
    const page = Math.max(1, Math.floor(element.clientHeight / (rows[0]?.offsetHeight || 40)) - 1);
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: page,
      PageUp: -page,
      Home: -1e9,
      End: 1e9,
    };
    const step = steps[event.key];
    if (step !== undefined) {
      event.preventDefault();
      mark(current < 0 && step < 0 ? 0 : current + step);
    } else if (event.key === 'Enter') {
      event.preventDefault();
      open();
    } else if (event.key.length === 1) {
      typed = event.timeStamp - typedAt < 800 ? typed + event.key : event.key;
      typedAt = event.timeStamp;
      const found = entries.findIndex((entry) => entry.name.toLowerCase().startsWith(typed.toLowerCase()));
      if (found >= 0) mark(found);
    }
  }

  return { element, show, press, marked: () => entries[current] };
}

const dates = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium' });
const times = new Intl.DateTimeFormat(undefined, { timeStyle: 'short' });

function date(time: number): string {
  const isToday = new Date(time).toDateString() === new Date().toDateString();
  return isToday ? `Today ${times.format(time)}` : dates.format(time);
}

function size(bytes: number): string {
  if (bytes < 1000) return `${bytes} B`;
  const [value, unit] = bytes < 1e6 ? [bytes / 1e3, 'kB'] : bytes < 1e9 ? [bytes / 1e6, 'MB'] : [bytes / 1e9, 'GB'];
  return `${value < 10 ? value.toFixed(1) : Math.round(value)} ${unit}`;
}
