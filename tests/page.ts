import { mkdirSync, writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { expect } from 'vitest';

type Send = <Result>(method: string, params?: object) => Promise<Result>;

interface DomNode {
  nodeId: number;
  nodeName: string;
  nodeType: number;
  nodeValue: string;
  children?: DomNode[];
  shadowRoots?: DomNode[];
}

const KEY_CODES: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ' ': 32,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
  F10: 121,
  F11: 122,
};
const MODIFIERS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };

/** What was pressed may close the page before it answers. */
function unlessGone(error: Error): void {
  if (!/has gone|has ended/.test(error.message)) throw error;
}

/** A page as its operator has it: what they see, press and type. `send` speaks the browser's protocol with the page. */
export class Page {
  constructor(readonly send: Send) {}

  async evaluate<Value>(expression: string): Promise<Value> {
    const { result, exceptionDetails } = await this.send<{
      result: { value: Value };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    }>('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true, userGesture: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async until(condition: string): Promise<void> {
    await expect.poll(() => this.evaluate(`Boolean(${condition})`), { message: condition }).toBe(true);
  }

  /**
   * Nobody presses what is still sliding into its place, and on a busy computer that takes its time: the press would land
   * on the key beside it.
   */
  private async endMotion(): Promise<void> {
    await this.evaluate(`for (const animation of document.getAnimations()) {
      const isPassing = animation.effect.getComputedTiming().endTime < Infinity;
      if (isPassing && animation.timeline === document.timeline) animation.finish();
    }`);
  }

  /** The middle of the first element that fits the selector. */
  async click(selector: string): Promise<void> {
    await this.until(`document.querySelector(${JSON.stringify(selector)})`);
    await this.endMotion();
    const [x, y] = await this.evaluate<[number, number]>(`(() => {
      const element = document.querySelector(${JSON.stringify(selector)});
      element.scrollIntoView({ block: 'nearest' });
      const { x, y, width, height } = element.getBoundingClientRect();
      return [x + width / 2, y + height / 2];
    })()`);
    await this.clickAt(x, y);
  }

  async clickAt(x: number, y: number): Promise<void> {
    const send = (type: string) =>
      this.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: type === 'mouseMoved' ? 0 : 1 });
    await send('mouseMoved');
    await send('mousePressed');
    await send('mouseReleased').catch(unlessGone);
  }

  /** The button with this text, in the page or in a menu or dialog of the shell. */
  async choose(text: string): Promise<void> {
    let corners: number[] = [];
    const find = async () => {
      await this.endMotion();
      const nodeId = buttons(await this.root()).find((button) => textOf(button) === text)?.nodeId;
      const { model } = await this.send<{ model: { content: number[] } }>('DOM.getBoxModel', { nodeId });
      corners = model.content;
      return corners;
    };
    await expect.poll(find, { message: text }).toHaveLength(8);
    const [left = 0, top = 0, , , right = 0, bottom = 0] = corners;
    await this.clickAt((left + right) / 2, (top + bottom) / 2);
  }

  /** What the shell shows over the page: its menu bar, menus and dialogs. */
  async shellText(): Promise<string> {
    const shell = descendants(await this.root()).find(({ nodeName }) => nodeName === 'KESTRANE-SHELL');
    return shell ? textOf(shell) : '';
  }

  /** Keys such as `a`, `Enter` or `Control+Shift+Z`. */
  async press(...keys: string[]): Promise<void> {
    for (const combination of keys) {
      const names = combination.split(/\+(?=.)/);
      const key = names.pop() ?? '';
      const modifiers = names.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0);
      const isCommand = (modifiers & ~8) !== 0;
      const text = isCommand ? undefined : key.length === 1 ? key : { Enter: '\r' }[key];
      const windowsVirtualKeyCode = KEY_CODES[key] ?? key.toUpperCase().charCodeAt(0);
      const event = { key, text, modifiers, windowsVirtualKeyCode };
      await this.send('Input.dispatchKeyEvent', { type: text ? 'keyDown' : 'rawKeyDown', ...event });
      await this.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event }).catch(unlessGone);
    }
  }

  async type(text: string): Promise<void> {
    await this.send('Input.insertText', { text });
  }

  /**
   * A test is faster than any hand: what changes within half a second is one step to undo, and the same press on a phone
   * counts once.
   */
  async rest(): Promise<void> {
    await pause(500);
  }

  /** Into `build/screenshots`, to look at. */
  async screenshot(name: string): Promise<void> {
    const { data } = await this.send<{ data: string }>('Page.captureScreenshot', { format: 'png' });
    mkdirSync('build/screenshots', { recursive: true });
    writeFileSync(`build/screenshots/${name}.png`, Buffer.from(data, 'base64'));
  }

  private async root(): Promise<DomNode> {
    return (await this.send<{ root: DomNode }>('DOM.getDocument', { depth: -1, pierce: true })).root;
  }
}

function descendants(node: DomNode): DomNode[] {
  return [node, ...[...(node.shadowRoots ?? []), ...(node.children ?? [])].flatMap(descendants)];
}

const buttons = (root: DomNode) => descendants(root).filter(({ nodeName }) => nodeName === 'BUTTON');

function textOf(node: DomNode): string {
  if (node.nodeType === 3) return node.nodeValue;
  if (node.nodeName === 'STYLE' || node.nodeName === 'KBD') return '';
  return [...(node.shadowRoots ?? []), ...(node.children ?? [])].map(textOf).join(' ').replace(/\s+/g, ' ').trim();
}
