// Keys go to an open menu or dialog of the shell first, then to the page, then to the menu's shortcuts. The browser's own
// shortcuts (new tab, print, search) have no place in the application.

type KeyHandler = (event: KeyboardEvent) => void;

const takers: KeyHandler[] = [];

/** Until the returned function is called, keys go to this handler and not to the page. */
export function takeKeys(handler: KeyHandler): () => void {
  takers.push(handler);
  return () => void takers.splice(takers.lastIndexOf(handler), 1);
}

/** `findShortcut` answers with what the keys do in the menu, or null. */
export function listenToKeys(findShortcut: (event: KeyboardEvent) => (() => void) | null): void {
  let waiting: (() => void) | undefined;
  const listener = (event: KeyboardEvent) => {
    // A fast hand is ahead of the page's timers, and its next key may be meant for the menu that this one opens.
    waiting?.();
    const taker = takers.at(-1);
    if (taker) {
      event.stopImmediatePropagation();
      if (event.type === 'keydown') taker(event);
      if (isBrowserShortcut(event)) event.preventDefault();
      return;
    }
    if (event.type !== 'keydown') return;
    const act = isEditing(event) ? null : findShortcut(event);
    if (!act && !isBrowserShortcut(event)) return;
    preventQuietly(event);
    if (!act) return;
    // After everybody in the page has seen it.
    const finish = () => {
      if (waiting !== finish) return;
      waiting = undefined;
      if (!event.defaultPrevented) act();
    };
    waiting = finish;
    setTimeout(finish);
  };
  for (const type of ['keydown', 'keyup'] as const) addEventListener(type, listener, true);
}

/** Keeps the browser from acting, while the page's handlers still see whether one of them has done so. */
function preventQuietly(event: KeyboardEvent) {
  event.preventDefault();
  let prevented = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => prevented },
    preventDefault: {
      value: () => {
        prevented = true;
      },
    },
  });
}

const EDITING_KEYS = /^[acvxyz]$/i;
const ZOOM_KEYS = /^[-+=_0]$/;

export function isBrowserShortcut({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (/^F\d+$/.test(key)) return true;
  // A Mac hides an application with Cmd+H, and fills the screen with Ctrl+Cmd+F.
  if (IS_MAC && metaKey && key.toLowerCase() === (ctrlKey ? 'f' : 'h')) return false;
  if (altKey && /^(Arrow(Left|Right)|Home)$/.test(key)) return true;
  if (!ctrlKey && !metaKey) return false;
  return key.length === 1 && !EDITING_KEYS.test(key) && !ZOOM_KEYS.test(key);
}

/** In a text field these keys belong to the text. */
function isEditing(event: KeyboardEvent): boolean {
  if (!(event.ctrlKey || event.metaKey) || !EDITING_KEYS.test(event.key)) return false;
  const [target] = event.composedPath();
  if (target instanceof HTMLInputElement)
    return !/^(button|checkbox|radio|range|color|submit|reset)$/.test(target.type);
  return target instanceof HTMLTextAreaElement || (target instanceof HTMLElement && target.isContentEditable);
}

const IS_MAC = navigator.platform.startsWith('Mac');

/** Whether "CmdOrCtrl+Shift+Z" is pressed. */
export function isPressed(accelerator: string, event: KeyboardEvent): boolean {
  const names = accelerator.split('+');
  const key = (names.pop() || '+').toLowerCase();
  const has = (...wanted: string[]) => wanted.some((name) => names.includes(name));
  const command = has('CmdOrCtrl', 'CommandOrControl');
  const sameModifiers =
    event.ctrlKey === (has('Ctrl', 'Control') || (command && !IS_MAC)) &&
    event.metaKey === (has('Cmd', 'Command', 'Super') || (command && IS_MAC)) &&
    event.altKey === has('Alt', 'Option') &&
    event.shiftKey === has('Shift');
  // On a keyboard without Latin letters the place of the key counts.
  const pressed = /^[^\x20-\x7e]$/.test(event.key) ? event.code.replace(/^Key|^Digit/, '') : event.key;
  return sameModifiers && pressed.toLowerCase() === key;
}

/** "Ctrl Shift Z", as it stands in the menu. */
export function keyNames(accelerator: string): string {
  return accelerator
    .replace(/CmdOrCtrl|CommandOrControl/, IS_MAC ? 'Cmd' : 'Ctrl')
    .replace(/\+(?=.)/g, ' ')
    .replace('Plus', '+');
}
