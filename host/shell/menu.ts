import type { PageMenuItem } from './page-messages';
import type { MenuItem, MenuRole } from './types';
import type { BrowserWindow } from './window';

interface Role {
  label: string;
  accelerator?: string;
  /** The browser answers these keys by itself. */
  isNative?: boolean;
  run?(window: BrowserWindow): Promise<unknown>;
}

const editing = (command: string) => (window: BrowserWindow) =>
  window.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: command, commands: [command] });

// The browser zooms when it sees its own keys, and in no other way.
const pressControl = (key: string, code: string, keyCode: number) => (window: BrowserWindow) =>
  window.session.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    modifiers: process.platform === 'darwin' ? 4 : 2,
    key,
    code,
    windowsVirtualKeyCode: keyCode,
    nativeVirtualKeyCode: keyCode,
  });

const toggle = (state: 'fullscreen' | 'maximized') => async (window: BrowserWindow) =>
  window.setState((await window.state()) === state ? 'normal' : state);

const ROLES: Record<MenuRole, Role> = {
  cut: { label: 'Cut', accelerator: 'CmdOrCtrl+X', isNative: true, run: editing('cut') },
  copy: { label: 'Copy', accelerator: 'CmdOrCtrl+C', isNative: true, run: editing('copy') },
  paste: { label: 'Paste', accelerator: 'CmdOrCtrl+V', isNative: true, run: editing('paste') },
  'select-all': { label: 'Select All', accelerator: 'CmdOrCtrl+A', isNative: true, run: editing('selectAll') },
  reload: { label: 'Reload', accelerator: 'CmdOrCtrl+R', run: (window) => window.reload() },
  'developer-tools': {
    label: 'Toggle Developer Tools',
    accelerator: 'CmdOrCtrl+Shift+I',
    run: (window) => window.openDevTools(),
  },
  'actual-size': {
    label: 'Actual Size',
    accelerator: 'CmdOrCtrl+0',
    isNative: true,
    run: pressControl('0', 'Digit0', 48),
  },
  'zoom-in': { label: 'Zoom In', accelerator: 'CmdOrCtrl+Plus', isNative: true, run: pressControl('=', 'Equal', 187) },
  'zoom-out': { label: 'Zoom Out', accelerator: 'CmdOrCtrl+-', isNative: true, run: pressControl('-', 'Minus', 189) },
  'full-screen': { label: 'Toggle Full Screen', accelerator: 'F11', run: toggle('fullscreen') },
  minimise: { label: 'Minimize', accelerator: 'CmdOrCtrl+M', run: (window) => window.setState('minimized') },
  maximise: { label: 'Zoom', run: toggle('maximized') },
  'close-window': { label: 'Close Window', accelerator: 'CmdOrCtrl+W', run: (window) => window.close() },
  quit: { label: 'Quit', accelerator: 'CmdOrCtrl+Q' },
};

/** The menus that pages show, and what their items do. */
export class Menus {
  bar: PageMenuItem[] = [];
  private barItems = new Map<number, MenuItem>();
  /** A page may still show the menu before this one. */
  private formerItems = new Map<number, MenuItem>();
  private contextItems = new Map<number, MenuItem>();
  private lastId = 0;

  constructor(private readonly quit: () => void) {}

  setBar(items: MenuItem[]) {
    this.formerItems = this.barItems;
    this.barItems = new Map();
    this.bar = items.map((item) => this.forPage(item, this.barItems));
  }

  contextMenu(items: MenuItem[]): PageMenuItem[] {
    this.contextItems = new Map();
    return items.map((item) => this.forPage(item, this.contextItems));
  }

  async choose(window: BrowserWindow, id: number) {
    const item = this.barItems.get(id) ?? this.formerItems.get(id) ?? this.contextItems.get(id);
    if (!item || item.enabled === false) return;
    item.click?.(window);
    if (item.role === 'quit') this.quit();
    else if (item.role) await ROLES[item.role].run?.(window);
  }

  private forPage(item: MenuItem, items: Map<number, MenuItem>): PageMenuItem {
    const id = ++this.lastId;
    const role = item.role && ROLES[item.role];
    items.set(id, item);
    return {
      id,
      type: item.type ?? 'normal',
      label: item.label ?? role?.label ?? '',
      accelerator: item.accelerator ?? role?.accelerator,
      isNative: role?.isNative ?? false,
      checked: item.checked ?? false,
      enabled: item.enabled ?? true,
      submenu: item.submenu?.map((inner) => this.forPage(inner, items)),
    };
  }
}
