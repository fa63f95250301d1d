import type { PageMenuItem } from '../page-messages';
import { keyNames } from './keyboard';
import { draw, icon, make } from './surface';

const CHEVRON = 'm9 18 6-6-6-6';

export interface PopupPlace {
  x: number;
  y: number;
  /** Where a submenu goes when there is no room at `x`: its right edge. */
  otherX?: number;
}

/** One open list of items and, beside it, the submenu open from it. */
export class MenuPopup {
  private readonly element: HTMLDivElement;
  private readonly buttons: HTMLButtonElement[];
  private readonly items: PageMenuItem[];
  private current = -1;
  private submenu: MenuPopup | null = null;

  constructor(
    items: PageMenuItem[],
    place: PopupPlace,
    private readonly choose: (item: PageMenuItem) => void,
  ) {
    this.items = items.filter(({ type }) => type !== 'separator');
    this.buttons = this.items.map((item, index) => this.button(item, index));
    let next = 0;
    this.element = make(
      'div',
      { className: 'menu', role: 'menu', onmousedown: (event) => event.preventDefault() },
      ...items.map(({ type }) => (type === 'separator' ? make('hr') : this.buttons[next++])),
    );
    this.element.classList.toggle(
      'has-checks',
      items.some(({ type }) => type === 'checkbox'),
    );
    draw(this.element);
    const { width, height } = this.element.getBoundingClientRect();
    const x = place.x + width <= innerWidth ? place.x : (place.otherX ?? innerWidth - 4) - width;
    const y = Math.min(place.y, innerHeight - height - 4);
    Object.assign(this.element.style, { left: `${Math.max(0, x)}px`, top: `${Math.max(4, y)}px` });
  }

  close() {
    this.submenu?.close();
    this.element.remove();
  }

  /** False when the key means nothing here, so that the menu bar may use it. */
  press(key: string): boolean {
    if (this.submenu) {
      if (this.submenu.press(key)) return true;
      if (key !== 'ArrowLeft') return false;
      this.closeSubmenu();
      return true;
    }
    const item = this.items[this.current];
    if (key === 'ArrowDown') this.move(1);
    else if (key === 'ArrowUp') this.move(-1);
    else if (key === 'Home') this.goTo(0);
    else if (key === 'End') this.goTo(this.items.length - 1);
    else if (key === 'ArrowRight' && item?.submenu) this.openSubmenu(true);
    else if ((key === 'Enter' || key === ' ') && item) this.activate(item, true);
    else if (key.length === 1 && key !== ' ') return this.jumpTo(key);
    else return false;
    return true;
  }

  private button(item: PageMenuItem, index: number) {
    const button = make(
      'button',
      {
        type: 'button',
        className: 'item',
        disabled: !item.enabled,
        role: item.type === 'checkbox' ? 'menuitemcheckbox' : 'menuitem',
        onpointerenter: () => {
          this.goTo(index);
          if (item.submenu && item.enabled) this.openSubmenu(false);
        },
        onclick: () => this.activate(item, false),
      },
      make('span', {}, item.label),
      item.accelerator !== undefined && make('kbd', {}, keyNames(item.accelerator)),
      item.submenu && icon(CHEVRON),
    );
    if (item.type === 'checkbox') button.ariaChecked = String(item.checked);
    if (item.submenu) button.ariaHasPopup = 'menu';
    return button;
  }

  private activate(item: PageMenuItem, byKey: boolean) {
    if (!item.enabled) return;
    if (!item.submenu) this.choose(item);
    else if (byKey || !this.submenu) this.openSubmenu(byKey);
  }

  private openSubmenu(byKey: boolean) {
    const item = this.items[this.current];
    const button = this.buttons[this.current];
    if (!item?.submenu || !item.enabled || !button) return;
    this.closeSubmenu();
    const { left, right, top } = button.getBoundingClientRect();
    this.submenu = new MenuPopup(item.submenu, { x: right + 8, y: top - 6, otherX: left - 8 }, this.choose);
    if (byKey) this.submenu.press('ArrowDown');
  }

  private closeSubmenu() {
    this.submenu?.close();
    this.submenu = null;
  }

  private goTo(index: number) {
    if (index !== this.current) this.closeSubmenu();
    this.buttons[this.current]?.classList.remove('current');
    this.current = index;
    this.buttons[index]?.classList.add('current');
    this.buttons[index]?.scrollIntoView({ block: 'nearest' });
  }

  private move(step: number) {
    const count = this.items.length;
    const start = this.current < 0 && step < 0 ? 0 : this.current;
    for (let distance = 1; distance <= count; distance++) {
      const index = (start + step * distance + count * 2) % count;
      if (this.items[index]?.enabled) return this.goTo(index);
    }
  }

  private jumpTo(letter: string): boolean {
    const after = [...this.items.slice(this.current + 1), ...this.items.slice(0, this.current + 1)];
    const item = after.find(({ label, enabled }) => enabled && label.toLowerCase().startsWith(letter.toLowerCase()));
    if (item) this.goTo(this.items.indexOf(item));
    return true;
  }
}
