import type { KeyboardEvent } from 'react';

/** For text areas with JSON or scripts. The Tab key indents; with Shift it leaves the text. */
export const codeArea = {
  className: 'input code',
  spellCheck: false,
  onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (event.key !== 'Tab' || event.shiftKey) return;
    event.preventDefault();
    // Unlike a change of the value, this can be undone with the keyboard.
    document.execCommand('insertText', false, '\t');
  },
};
