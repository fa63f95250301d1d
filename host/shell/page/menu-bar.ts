import type { ContextMenu, PageMenuItem } from '../page-messages';
import { isPressed, listenToKeys, takeKeys } from './keyboard';
import { MenuPopup, type PopupPlace } from './menu-popup';
import { draw, make } from './surface';

// Touch screens get more room. Pages keep this height free at their upper edge.
const HEIGHT = ':root{--shell-menu-height:32px}@media (any-pointer:coarse){:root{--shell-menu-height:40px}}';

/**
 * The menu bar and the context menu. They never take the focus, so that Cut and Paste still know their text field; an
 * open menu takes the keys instead.
 */
export function createMenus(choose: (itemId: number) => void) {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(HEIGHT);
  document.adoptedStyleSheets.push(sheet);

  let menu: PageMenuItem[] = [];
  /** A new menu that came while the old one was open. */
  let next: PageMenuItem[] | null = null;
  let bar: HTMLElement | null = null;
  let popup: MenuPopup | null = null;
  let openIndex = -1;
  let giveBackKeys: (() => void) | null = null;
  const catcher = make('div', {
    className: 'catcher',
    onpointerdown: close,
    oncontextmenu: (event) => event.preventDefault(),
  });

  function chosen(item: PageMenuItem) {
    close();
    choose(item.id);
  }

  function open(items: PageMenuItem[], place: PopupPlace) {
    popup?.close();
    draw(catcher);
    popup = new MenuPopup(items, place, chosen);
    giveBackKeys ??= takeKeys(press);
  }

  function openMenu(index: number, byKey = false) {
    const button = bar?.children[index];
    const items = menu[index]?.submenu;
    if (!button || !items) return;
    mark(index);
    const { left, bottom } = button.getBoundingClientRect();
    open(items, { x: left, y: bottom });
    if (byKey) popup?.press('ArrowDown');
  }

  function mark(index: number) {
    openIndex = index;
    [...(bar?.children ?? [])].forEach((button, position) => {
      button.ariaExpanded = String(position === index);
    });
  }

  function close() {
    popup?.close();
    popup = null;
    catcher.remove();
    mark(-1);
    giveBackKeys?.();
    giveBackKeys = null;
    if (next) setMenu(next);
  }

  function press(event: KeyboardEvent) {
    event.preventDefault();
    altAlone = false;
    if (event.key === 'Escape' || event.key === 'Alt' || event.key === 'F10') close();
    else if (popup?.press(event.key) || openIndex < 0) return;
    else if (event.key === 'ArrowRight') openMenu((openIndex + 1) % menu.length, true);
    else if (event.key === 'ArrowLeft') openMenu((openIndex + menu.length - 1) % menu.length, true);
  }

  function findShortcut(event: KeyboardEvent): (() => void) | null {
    const look = (items: PageMenuItem[]): PageMenuItem | undefined => {
      for (const item of items) {
        const found = item.submenu
          ? look(item.submenu)
          : item.accelerator && !item.isNative && item.enabled && isPressed(item.accelerator, event) && item;
        if (found) return found;
      }
    };
    const item = look(menu);
    return item ? () => choose(item.id) : null;
  }

  // F10, or Alt alone, as everywhere.
  let altAlone = false;
  addEventListener(
    'keydown',
    (event) => {
      altAlone = event.key === 'Alt' && !event.repeat && !event.ctrlKey && !event.shiftKey && !event.metaKey;
    },
    true,
  );
  addEventListener(
    'pointerdown',
    () => {
      altAlone = false;
    },
    true,
  );
  addEventListener('keyup', (event) => {
    if (event.key === 'Alt' && altAlone && !popup && !event.defaultPrevented) openMenu(0, true);
  });
  listenToKeys((event) => (event.key === 'F10' && !event.shiftKey ? () => openMenu(0, true) : findShortcut(event)));
  addEventListener('blur', close);

  function setMenu(items: PageMenuItem[]) {
    next = popup && items;
    if (next) return;
    menu = items;
    bar?.remove();
    const buttons = items.map(({ label }, index) =>
      make(
        'button',
        {
          type: 'button',
          className: 'title',
          role: 'menuitem',
          tabIndex: -1,
          ariaHasPopup: 'menu',
          onpointerdown: (event) => {
            event.preventDefault();
            if (openIndex === index) close();
            else openMenu(index);
          },
          onpointerenter: () => {
            if (openIndex >= 0 && openIndex !== index) openMenu(index);
          },
        },
        label,
      ),
    );
    bar = draw(make('nav', { className: 'bar', role: 'menubar', ariaLabel: 'Menu' }, ...buttons));
    // The text field in the page keeps the focus.
    bar.onmousedown = (event) => event.preventDefault();
  }

  return {
    setMenu,
    showContextMenu({ items, x, y }: ContextMenu) {
      close();
      open(items, { x, y });
    },
  };
}
