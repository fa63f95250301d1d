import type { Page } from './page';

interface AxNode {
  ignored: boolean;
  role?: { value: string };
  name?: { value?: string };
  backendDOMNodeId?: number;
}

const CONTROLS = new Set(
  'button checkbox combobox link listbox menuitem menuitemcheckbox option radio searchbox slider spinbutton switch tab textbox'.split(
    ' ',
  ),
);

/** What an operator with other eyes or without a mouse would stumble over, in words. */
export async function inspect(page: Page): Promise<string[]> {
  return [...(await unnamedControls(page)), ...(await faintTexts(page)), ...(await unreachableControls(page))];
}

/** As the browser tells them to a screen reader. */
async function unnamedControls(page: Page): Promise<string[]> {
  const { nodes } = await page.send<{ nodes: AxNode[] }>('Accessibility.getFullAXTree');
  const unnamed = nodes.filter(
    ({ ignored, role, name }) => !ignored && CONTROLS.has(role?.value ?? '') && !name?.value?.trim(),
  );
  return Promise.all(
    unnamed.map(async ({ role, backendDOMNodeId: backendNodeId }) => {
      const { outerHTML } = await page.send<{ outerHTML: string }>('DOM.getOuterHTML', { backendNodeId });
      return `${role?.value} without a name: ${outerHTML.slice(0, 160)}`;
    }),
  );
}

/** Texts below 4.5 : 1, or 3 : 1 for large ones, once they have faded in. */
export function faintTexts(page: Page): Promise<string[]> {
  return page.evaluate(`(() => {
    for (const animation of document.getAnimations()) {
      if (animation.effect.getComputedTiming().endTime < Infinity) animation.finish();
    }
    const context = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    const known = new Map();
    const colour = (text) => {
      if (!known.has(text)) {
        context.clearRect(0, 0, 1, 1);
        context.fillStyle = text;
        context.fillRect(0, 0, 1, 1);
        known.set(text, [...context.getImageData(0, 0, 1, 1).data].map((part) => part / 255));
      }
      return known.get(text);
    };
    const over = ([r, g, b, a], below) => [r, g, b].map((part, i) => part * a + below[i] * (1 - a)).concat(1);
    const light = (colour) => {
      const [r, g, b] = colour.map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4));
      return 0.2126 * r + 0.7152 * g + 0.0722 * b;
    };
    const ground = (element) => {
      if (!element) return [0, 0, 0, 1];
      const own = colour(getComputedStyle(element).backgroundColor);
      return own[3] === 1 ? own : over(own, ground(element.parentElement));
    };
    const opacity = (element) => (element ? getComputedStyle(element).opacity * opacity(element.parentElement) : 1);
    const findings = new Set();
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()) {
      const element = texts.currentNode.parentElement;
      const text = texts.currentNode.data.trim();
      if (!text || element.closest('[inert], [data-dialog-layer] ~ *, option, style') || element.matches('.visually-hidden *')) continue;
      if (!element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
      const style = getComputedStyle(element);
      const below = ground(element);
      const [r, g, b, a] = colour(style.color);
      const lights = [light(over([r, g, b, a * opacity(element)], below)), light(below)].sort((x, y) => y - x);
      const contrast = (lights[0] + 0.05) / (lights[1] + 0.05);
      const size = parseFloat(style.fontSize);
      const isLarge = size >= 24 || (size >= 18.5 && style.fontWeight >= 700);
      if (contrast < (isLarge ? 3 : 4.5) - 0.02) findings.add('faint (' + contrast.toFixed(1) + '): ' + text.slice(0, 60));
    }
    return [...findings];
  })()`);
}

/**
 * Presses Tab until everything has had its turn. Of tabs and choices, one key stands for the row: the arrows go on. So they
 * do in a tree, where Tab then leads to the keys of the row.
 */
async function unreachableControls(page: Page): Promise<string[]> {
  const count = await page.evaluate<number>(`(() => {
    const layers = [...document.querySelectorAll('[data-dialog-layer]')];
    const place = layers.at(-1) ?? document.body;
    window.waiting = new Set([...place.querySelectorAll('button, input, select, textarea, a[href], [tabindex]')].filter((control) =>
      !control.matches(':disabled, [role="tab"], [role="radio"], [type="radio"], [role="treeitem"], [role="treeitem"] [tabindex="-1"], [role="dialog"], .workspace-drawer, [data-dialog-layer], .onscreen-keyboard *, [hidden]') &&
      !control.closest('[inert]') && control.checkVisibility({ visibilityProperty: true })));
    document.addEventListener('focusin', ({ target }) => waiting.delete(target));
    document.body.tabIndex = -1;
    document.body.focus();
    return waiting.size;
  })()`);
  // Rows that come into sight on the way have their turn as well.
  for (let left = count, last = Number.POSITIVE_INFINITY; left > 0 && left < last; ) {
    last = left;
    await Promise.all(Array.from({ length: left + 20 }, () => page.press('Tab')));
    left = await page.evaluate<number>('waiting.size');
  }
  return page.evaluate(`[...waiting].map((control) => 'not reached: ' + control.outerHTML.slice(0, 160))`);
}
