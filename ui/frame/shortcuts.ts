import type { AppCommand } from '../../host/bridge/channels';
import type { App } from '../app/app';
import { setFadeTime } from '../commands/programmer/live-timing';
import { isTextEntryTarget } from '../shared/page/text-entry';
import { runCommand } from './commands';

/** So long a typed fade time waits for its next digit. */
const PAUSE_MS = 1000;
const MAX_DIGITS = 5;

/** Hears every key of the window before any control does. Answers with the way to stop. */
export function installShortcuts(app: App): () => void {
  const typeDigit = createFadeTimeEntry(app);
  const press = (event: KeyboardEvent) => {
    if (event.defaultPrevented) return;
    // However long Enter is held on Go, it is one GO: the cues must not run away.
    if (event.repeat && event.key === 'Enter' && event.target instanceof HTMLButtonElement) {
      event.preventDefault();
      return;
    }
    // Whoever quits is asked about unsaved changes, and what is still being typed is one of them.
    if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'q') app.page.commitTyping();
    const command = commandOf(event);
    // An editor with a history of its own has undo and redo; one that also has files of its own has them all.
    const editor = document.querySelector<HTMLElement>('[data-own-history]');
    const isOfEditor = editor !== null && (command !== 'save' || editor.dataset.ownHistory === 'files');
    if (command && !isOfEditor) {
      event.preventDefault();
      runCommand(app, command);
    } else typeDigit(event);
  };
  addEventListener('keydown', press, true);
  addEventListener('beforeunload', app.page.commitTyping);
  return () => {
    removeEventListener('keydown', press, true);
    removeEventListener('beforeunload', app.page.commitTyping);
  };
}

function commandOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent): AppCommand | undefined {
  if (altKey || !(ctrlKey || metaKey)) return undefined;
  switch (key.toLowerCase()) {
    case 's':
      return 'save';
    case 'z':
      return shiftKey ? 'redo' : 'undo';
    case 'y':
      return metaKey ? undefined : 'redo';
  }
}

/** Digits that are typed anywhere in the window set the fade time: 2, ".", 5 is two and a half seconds. */
function createFadeTimeEntry(app: App): (event: KeyboardEvent) => void {
  let typed = '';
  let cancelPause = () => {};
  return (event) => {
    const { key, target, ctrlKey, metaKey, altKey } = event;
    if (ctrlKey || metaKey || altKey || isTextEntryTarget(target) || isBusy(app)) return;
    // The Enter that ends a figure is not for the key that has the focus, which may be Go.
    if (key === 'Enter' && typed) event.preventDefault();
    if (key === 'Escape' || key === 'Enter') typed = '';
    if (!/^[0-9.]$/.test(key)) return;
    event.preventDefault();
    if (key === '.' && typed.includes('.')) return;
    typed = (typed + key).slice(0, MAX_DIGITS);
    cancelPause();
    cancelPause = app.clock.after(PAUSE_MS, () => {
      typed = '';
    });
    if (typed === '.') return;
    setFadeTime(app, Number(typed));
    const { fadeTime } = app.timing.getState();
    app.status.say(`Digits set the Fade Time: palettes now take ${fadeTime} s. A level is typed in its field`);
  };
}

/** Something is open to which the digits might belong. */
function isBusy(app: App): boolean {
  const { locked } = app.window.getState();
  return locked || app.layout.getState().drawer !== null || document.querySelector('[data-dialog-layer]') !== null;
}
