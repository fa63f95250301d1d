import { messageOf } from '../../../domain/core/text';
import type { FileChoice, FileVerdict, FolderEntry, FolderListing } from '../page-messages';
import type { FileDialogOptions } from '../types';
import { createFileList } from './file-list';
import { askFolderName } from './folder-name';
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

const UP = ['m18 15-6-6-6 6'];

export function showFileDialog(kind: 'open' | 'save', options: FileDialogOptions, files: FileSystem): () => void {
  const isSave = kind === 'save';
  const filters = options.filters?.length ? options.filters : [{ name: 'All files', extensions: ['*'] }];
  let listing: FolderListing | null = null;

  const trail = make('div');
  const places = make('nav', { className: 'places', ariaLabel: 'Places' });
  const list = createFileList(
    (entry) => {
      if (isSave && entry && !entry.isFolder) name.value = entry.name;
      refreshConfirm();
    },
    () => void submit(),
  );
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
        list.element,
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
    list.show(
      (listing?.entries ?? []).filter((entry) => entry.isFolder || fits(entry)),
      listing?.entries.length ? 'No file of this kind is here.' : 'This folder is empty.',
    );
  }

  function refreshConfirm() {
    confirm.disabled = !isSave && !list.marked();
  }

  /** A hand that knows the dialog presses Enter before a busy computer has read the folder. */
  async function submitWhenRead() {
    const folder = reading;
    await folder;
    if (folder === reading) await submit();
  }

  /** The folder or file under the mark, or in a save dialog the name typed. */
  async function submit(replace = false): Promise<void> {
    const entry = list.marked();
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

  function press(event: KeyboardEvent) {
    const inField = name.matches(':focus') || filter.matches(':focus');
    if (event.key === 'ArrowUp' && event.altKey) return void goUp();
    if (inField || event.ctrlKey || event.metaKey || event.altKey) return;
    if (event.key === 'Backspace') return void goUp();
    if (list.element.matches(':focus')) list.press(event);
  }

  const close = openDialog(dialog, files.cancel, press);
  void open(null);
  if (isSave) {
    name.focus();
    const ending = filters.flatMap(({ extensions }) => extensions).find((one) => name.value.endsWith(`.${one}`));
    name.setSelectionRange(0, name.value.length - (ending ? ending.length + 1 : 0));
  } else {
    list.element.focus();
  }
  return close;
}

const proposedName = (defaultPath = '') => defaultPath.split(/[\\/]/).at(-1) ?? '';

const filterName = ({ name, extensions }: { name: string; extensions: string[] }) =>
  extensions.includes('*') ? name : `${name} (${extensions.map((ending) => `.${ending}`).join(', ')})`;
