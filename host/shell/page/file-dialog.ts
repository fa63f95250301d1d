import { messageOf } from '../../../domain/core/text';
import type { FileChoice, FileVerdict, FolderEntry, FolderListing } from '../page-messages';
import type { FileDialogOptions } from '../types';
import { showMessageBox } from './message-box';
import { icon, make, openDialog } from './surface';

export interface FileSystem {
  /** Null stands for the folder where the dialog begins. */
  list(folder: string | null): Promise<FolderListing>;
  makeFolder(folder: string, name: string): Promise<string>;
  /** Closes the dialog when the choice is good. */
  choose(choice: FileChoice): Promise<FileVerdict>;
  cancel(): void;
}

const FOLDER =
  'M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-7.9a2 2 0 0 1-1.7-.9l-.8-1.2A2 2 0 0 0 7.9 3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2Z';
const FILE = ['M15 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V7Z', 'M14 2v4a2 2 0 0 0 2 2h4'];
const UP = ['m18 15-6-6-6 6'];

export function showFileDialog(kind: 'open' | 'save', options: FileDialogOptions, files: FileSystem): () => void {
  const isSave = kind === 'save';
  const filters = options.filters?.length ? options.filters : [{ name: 'All files', extensions: ['*'] }];
  let listing: FolderListing | null = null;
  let shown: FolderEntry[] = [];
  let rows: HTMLElement[] = [];
  let current = -1;

  const trail = make('div');
  const places = make('nav', { className: 'places', ariaLabel: 'Places' });
  const list = make('div', { className: 'list', tabIndex: 0, role: 'listbox', ariaLabel: 'Files' });
  const name = make('input', {
    value: isSave ? proposedName(options.defaultPath) : '',
    spellcheck: false,
    autocomplete: 'off',
    oninput: refreshConfirm,
  });
  const filter = make(
    'select',
    { onchange: showEntries },
    ...filters.map((one) => make('option', {}, filterName(one))),
  );
  const problem = make('p', { className: 'problem', role: 'alert' });
  const confirm = make('button', { className: 'key primary' }, options.buttonLabel ?? (isSave ? 'Save' : 'Open'));

  const dialog = make(
    'dialog',
    { className: 'files', ariaLabel: options.title },
    make(
      'form',
      {
        onsubmit: (event: SubmitEvent) => {
          event.preventDefault();
          void submitWhenRead();
        },
      },
      make('header', {}, make('h2', {}, options.title)),
      make(
        'div',
        { className: 'browse' },
        make(
          'div',
          { className: 'trail' },
          key('key icon', 'Parent folder', () => void goUp(), icon(...UP)),
          trail,
          isSave && key('key', '', () => void makeFolder(), 'New Folder'),
        ),
        places,
        list,
      ),
      make(
        'div',
        { className: 'actions' },
        make(
          'div',
          { className: 'fields' },
          isSave && make('label', {}, 'Name', name),
          filters.length > 1 || !isSave ? make('label', { className: 'filter' }, 'File type', filter) : undefined,
        ),
        problem,
        key('key', '', files.cancel, 'Cancel'),
        confirm,
      ),
    ),
  );

  function key(className: string, title: string, onclick: () => void, ...content: (Node | string)[]) {
    return make('button', { type: 'button', className, title, ariaLabel: title || null, onclick }, ...content);
  }

  let reading: Promise<void> = Promise.resolve();
  function open(folder: string | null): Promise<void> {
    reading = read(folder);
    return reading;
  }

  async function read(folder: string | null) {
    problem.textContent = '';
    try {
      listing = await files.list(folder);
    } catch (error) {
      problem.textContent = messageOf(error);
      return;
    }
    trail.replaceChildren(...listing.trail.map((step) => key('step', '', () => void open(step.path), step.name)));
    places.replaceChildren(
      ...listing.places.map((place) => {
        const isHere = place.path === listing?.path;
        return key(isHere ? 'place current' : 'place', '', () => void open(place.path), place.name);
      }),
    );
    showEntries();
  }

  function showEntries() {
    const { extensions } = chosenFilter();
    const fits = ({ name: file }: FolderEntry) =>
      extensions.includes('*') || extensions.some((ending) => file.toLowerCase().endsWith(`.${ending.toLowerCase()}`));
    shown = (listing?.entries ?? []).filter((entry) => entry.isFolder || fits(entry));
    rows = shown.map((entry, index) =>
      make(
        'div',
        {
          className: 'row',
          role: 'option',
          title: entry.name,
          onclick: () => select(index),
          ondblclick: () => void submit(),
        },
        entry.isFolder ? icon(FOLDER) : icon(...FILE),
        make('b', {}, entry.name),
        make('small', { className: 'modified' }, entry.isFolder ? '' : date(entry.modified)),
        make('small', {}, entry.isFolder ? '' : size(entry.size)),
      ),
    );
    const empty = make(
      'p',
      { className: 'nothing' },
      listing?.entries.length ? 'No file of this kind is here.' : 'This folder is empty.',
    );
    list.replaceChildren(...(rows.length > 0 ? rows : [empty]));
    list.scrollTop = 0;
    current = -1;
    refreshConfirm();
  }

  function select(index: number) {
    rows[current]?.classList.remove('current');
    rows[current]?.removeAttribute('aria-selected');
    current = Math.max(0, Math.min(index, rows.length - 1));
    rows[current]?.classList.add('current');
    rows[current]?.setAttribute('aria-selected', 'true');
    rows[current]?.scrollIntoView({ block: 'nearest' });
    const entry = shown[current];
    if (isSave && entry && !entry.isFolder) name.value = entry.name;
    refreshConfirm();
  }

  function refreshConfirm() {
    confirm.disabled = !isSave && current < 0;
  }

  /** A hand that knows the dialog presses Enter before a busy computer has read the folder. */
  async function submitWhenRead() {
    const folder = reading;
    await folder;
    if (folder === reading) await submit();
  }

  /** The folder or file under the mark, or in a save dialog the name typed. */
  async function submit(replace = false): Promise<void> {
    const entry = shown[current];
    if (entry?.isFolder && !name.matches(':focus')) return open(joined(entry.name));
    const file = isSave ? name.value.trim() : (entry?.name ?? '');
    if (!listing || (!isSave && !file)) return;
    const { extensions } = chosenFilter();
    const verdict = await files
      .choose({ folder: listing.path, name: file, extensions, replace })
      .catch((error) => ({ problem: messageOf(error) }));
    if ('openFolder' in verdict) {
      name.value = '';
      await open(verdict.openFolder);
    } else if ('problem' in verdict) {
      problem.textContent = verdict.problem;
    } else if ('exists' in verdict && (await mayReplace(verdict.exists))) {
      await submit(true);
    }
  }

  async function mayReplace(file: string) {
    const { answer } = showMessageBox({
      type: 'warning',
      title: `Replace “${file}”?`,
      message: 'A file with this name is already in this folder. What it holds will be lost.',
      buttons: ['Cancel', 'Replace'],
      defaultId: 0,
      cancelId: 0,
    });
    return (await answer) === 1;
  }

  function joined(entry: string) {
    const folder = listing?.path ?? '';
    const separator = folder.includes('\\') ? '\\' : '/';
    return folder.endsWith(separator) ? folder + entry : folder + separator + entry;
  }

  async function goUp() {
    const parent = listing?.trail.at(-2);
    if (parent) await open(parent.path);
  }

  async function makeFolder() {
    if (!listing) return;
    const folder = await askFolderName((title) => files.makeFolder(listing?.path ?? '', title));
    if (folder) await open(folder);
    name.focus();
  }

  function chosenFilter() {
    return filters[Math.max(0, filter.selectedIndex)] ?? { name: '', extensions: ['*'] };
  }

  let typed = '';
  let typedAt = 0;
  function press(event: KeyboardEvent) {
    const inField = name.matches(':focus') || filter.matches(':focus');
    if (event.key === 'ArrowUp' && event.altKey) return void goUp();
    if (inField || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Backspace') return void goUp();
    if (!list.matches(':focus')) return;
    const page = Math.max(1, Math.floor(list.clientHeight / (rows[0]?.offsetHeight || 40)) - 1);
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
      select(current < 0 && step < 0 ? 0 : current + step);
    } else if (event.key === 'Enter') {
      event.preventDefault();
      void submit();
    } else if (event.key.length === 1) {
      typed = event.timeStamp - typedAt < 800 ? typed + event.key : event.key;
      typedAt = event.timeStamp;
      const found = shown.findIndex((entry) => entry.name.toLowerCase().startsWith(typed.toLowerCase()));
      if (found >= 0) select(found);
    }
  }

  const close = openDialog(dialog, files.cancel, press);
  void open(null);
  if (isSave) {
    name.focus();
    const ending = filters.flatMap(({ extensions }) => extensions).find((one) => name.value.endsWith(`.${one}`));
    name.setSelectionRange(0, name.value.length - (ending ? ending.length + 1 : 0));
  } else {
    list.focus();
  }
  return close;
}

function askFolderName(create: (name: string) => Promise<string>): Promise<string | null> {
  return new Promise((resolve) => {
    const input = make('input', { value: 'New Folder', spellcheck: false, autocomplete: 'off' });
    const problem = make('p', { className: 'problem', role: 'alert' });
    const finish = (folder: string | null) => {
      close();
      resolve(folder);
    };
    const dialog = make(
      'dialog',
      { ariaLabel: 'New Folder' },
      make('header', {}, make('h2', {}, 'New Folder')),
      make(
        'form',
        {
          className: 'actions',
          onsubmit: (event: SubmitEvent) => {
            event.preventDefault();
            create(input.value.trim()).then(finish, (error) => {
              problem.textContent = messageOf(error);
            });
          },
        },
        make('div', { className: 'fields' }, make('label', {}, 'Name', input)),
        problem,
        make('button', { type: 'button', className: 'key', onclick: () => finish(null) }, 'Cancel'),
        make('button', { className: 'key primary' }, 'Create'),
      ),
    );
    const close = openDialog(dialog, () => finish(null));
    input.select();
  });
}

const proposedName = (defaultPath = '') => defaultPath.split(/[\\/]/).at(-1) ?? '';

const filterName = ({ name, extensions }: { name: string; extensions: string[] }) =>
  extensions.includes('*') ? name : `${name} (${extensions.map((ending) => `.${ending}`).join(', ')})`;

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
