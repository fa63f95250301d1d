import type { MessageBoxOptions } from '../types';
import { icon, make, openDialog } from './surface';

const SIGNS: Partial<Record<NonNullable<MessageBoxOptions['type']>, SVGSVGElement>> = {
  warning: icon('m21.7 18-8-14a2 2 0 0 0-3.5 0l-8 14A2 2 0 0 0 4 21h16a2 2 0 0 0 1.7-3M12 9v4M12 17h.01'),
  error: icon('M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20M12 8v4M12 16h.01'),
};

/** Answers with the index of the button. */
export function showMessageBox(options: MessageBoxOptions): { answer: Promise<number>; close(): void } {
  const { type = 'none', title, message, detail, buttons, defaultId = 0, cancelId = 0 } = options;
  let close = () => {};
  const answer = new Promise<number>((resolve) => {
    const isPrimary = (index: number) => index === defaultId && (index !== cancelId || buttons.length === 1);
    const keys = buttons.map((label, index) => {
      const losesSomething = type === 'warning' && index !== defaultId && index !== cancelId;
      const className = isPrimary(index) ? 'key primary' : losesSomething ? 'key danger' : 'key';
      return make('button', { type: 'button', className, onclick: () => resolve(index) }, label);
    });
    // The way out stands first, what most people came for last.
    const rank = (index: number) => (isPrimary(index) ? 1 : index === cancelId ? -1 : 0);
    const inOrder = [...keys.keys()].sort((a, b) => rank(a) - rank(b)).map((index) => keys[index]);

    const sign = SIGNS[type]?.cloneNode(true) as SVGSVGElement | undefined;
    sign?.classList.add('sign', type);
    const picture = options.icon ? make('img', { className: 'picture', src: options.icon, alt: '' }) : undefined;
    const dialog = make(
      'dialog',
      { role: 'alertdialog', ariaLabel: title ?? message },
      make('header', {}, picture ?? sign, make('h2', {}, title || message)),
      make(
        'div',
        { className: 'message' },
        title ? make('p', { className: 'first' }, message) : undefined,
        detail ? make('p', {}, detail) : undefined,
      ),
      make('div', { className: 'actions' }, ...inOrder),
    );
    close = openDialog(
      dialog,
      () => resolve(cancelId),
      (event) => {
        const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
        const focused = inOrder.findIndex((key) => key?.matches(':focus'));
        if (step && focused >= 0) inOrder[focused + step]?.focus();
      },
    );
    keys[defaultId]?.focus();
  });
  return { answer: answer.finally(() => close()), close: () => close() };
}
