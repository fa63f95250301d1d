import { type Choices, type PageId, readChoices, storeChoices } from './choices';
import type { Connection } from './connection';
import { draw, setControl } from './dom/draw';
import { h } from './dom/pieces';
import { fitLabels } from './fit-labels';
import { LampsInHand } from './lamps-in-hand';
import { emptyShow } from './pages/empty-show';
import { chosenElsewhere } from './pages/parts';
import { views } from './pages/views';

/** Milliseconds in which the desk answers a press. A picture from before would undo it on the screen for a moment. */
const ANSWER_TIME = 260;

/** Draws the page that is chosen, but never under a finger. */
export class Screen {
  private choices: Choices;
  private readonly holds = new Map<string, () => boolean>();
  isDrawing = false;
  private isWanted = false;
  private isDue = false;
  /** Milliseconds that the last picture took. An old phone rests as long before the next, so that fingers get their turn. */
  private rest = 0;
  private settling: ReturnType<typeof setTimeout> | undefined;
  private drawnPage: PageId | undefined;
  private readonly lamps = new LampsInHand();
  private chosenElsewhere: string | undefined;
  /** Where each page was left. */
  private readonly scrolled = new Map<PageId, number>();

  constructor(
    private readonly page: Document,
    private readonly connection: Connection,
    private readonly storage: Pick<Storage, 'getItem' | 'setItem'>,
  ) {
    this.choices = readChoices(storage);
    for (const button of this.tabs()) {
      setControl(button, { choose: () => this.choose({ page: button.dataset.page as PageId }) });
    }
  }

  /** Draws as soon as nothing holds the screen. */
  request(): void {
    this.drawStatus();
    this.isWanted = true;
    if (this.isDue) return;
    this.isDue = true;
    const draw = () => {
      this.isDue = false;
      if (![...this.holds.values()].some((isHeld) => isHeld())) this.draw();
      // Whoever is typing learns what has become of the lamps.
      else if (this.holds.has('number')) this.noteChoice();
    };
    setTimeout(() => requestAnimationFrame(draw), this.rest);
  }

  /** Until it is released, and only while `isHeld` says so. */
  hold(reason: string, isHeld = () => true): void {
    this.holds.set(reason, isHeld);
  }

  /** Somebody is at work, perhaps on an older picture than what the desk has told since. */
  get isInHand(): boolean {
    return this.holds.has('hand') || this.holds.has('picker') || this.holds.get('number')?.() === true;
  }

  /** The page goes with the lamps that are chosen. */
  get isOfLamps(): boolean {
    return this.choices.page === 'programmer';
  }

  /** A finger has come to what the page shows. */
  touch(): void {
    this.lamps.touch();
  }

  release(reason: string): void {
    if (this.holds.delete(reason) && this.isWanted) this.request();
  }

  /** Lets the desk answer first, and draws then in any case. */
  settle(): void {
    this.isWanted = true;
    this.hold('answer');
    clearTimeout(this.settling);
    this.settling = setTimeout(() => this.release('answer'), ANSWER_TIME);
  }

  private readonly keep = (change: Partial<Choices>): void => {
    this.choices = { ...this.choices, ...change };
  };

  private readonly choose = (change: Partial<Choices>): void => {
    this.keep(change);
    storeChoices(this.storage, change);
    this.draw();
  };

  private noteChoice(): void {
    const { show, others } = this.connection;
    this.chosenElsewhere = show ? chosenElsewhere({ show, choices: this.choices, others }, this.lamps) : undefined;
    this.drawStatus();
  }

  draw(): void {
    const start = performance.now();
    this.isWanted = false;
    const { show } = this.connection;
    const isLimited = show?.interfaceLocked === true;
    if (isLimited) this.keep({ page: 'playbacks' });
    const { choices, choose, keep } = this;
    const { error, nearness, name, others } = this.connection;
    this.noteChoice();
    this.drawFrame(isLimited);
    this.isDrawing = true;
    this.drawContent(
      !show && error
        ? h(
            'section.card.message',
            { key: 'error' },
            h('h2', 'Mavrin'),
            h('p', error),
            h(
              'p.caption',
              nearness === 'waiting'
                ? `Press Approve on the desk${name && `, beside “${name}”`}.`
                : 'Open Kestrane Settings > Mavrin and scan the latest QR code.',
            ),
          )
        : views[choices.page]({ show: show ?? emptyShow, choices, others, choose, keep }),
    );
    this.isDrawing = false;
    this.rest = performance.now() - start;
  }

  /** A finger that holds a flash must see that the desk has gone. */
  private drawStatus(): void {
    const { error, nearness, status, name } = this.connection;
    this.page.body.dataset.connection = nearness;
    const chosen = nearness === 'connected' ? this.chosenElsewhere : undefined;
    this.find('.status').classList.toggle('chosen', chosen !== undefined);
    const text = nearness === 'connected' && name ? `${status} · ${name}` : status;
    if (text) setText(this.find('.status > span'), chosen ?? text);
    // It may lie over what the finger holds.
    if (!error) this.find('.banner').hidden = true;
  }

  private drawFrame(isLimited: boolean): void {
    const { error, show } = this.connection;
    this.page.body.toggleAttribute('data-limited', isLimited);
    this.find('.limited').hidden = !isLimited;
    this.find('.banner').hidden = !show || !error;
    setText(this.find('.banner > b'), error);
    for (const tab of this.tabs()) {
      const isChosen = tab.dataset.page === this.choices.page;
      tab.classList.toggle('active', isChosen);
      if (isChosen) tab.setAttribute('aria-current', 'page');
      else tab.removeAttribute('aria-current');
    }
  }

  private drawContent(content: Parameters<typeof draw>[1]): void {
    const main = this.find('.content');
    const { page } = this.choices;
    const isOther = page !== this.drawnPage;
    if (isOther) {
      if (this.drawnPage) this.scrolled.set(this.drawnPage, main.scrollTop);
      draw(main);
    }
    draw(main, content);
    if (isOther) main.scrollTop = this.scrolled.get(page) ?? 0;
    this.drawnPage = page;
    fitLabels(main);
  }

  private tabs(): NodeListOf<HTMLElement> {
    return this.page.querySelectorAll<HTMLElement>('nav > [data-page]');
  }

  private find(selector: string): HTMLElement {
    const element = this.page.querySelector<HTMLElement>(selector);
    if (!element) throw new Error(`The page has no ${selector}`);
    return element;
  }
}

function setText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
