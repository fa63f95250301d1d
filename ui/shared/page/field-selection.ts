/** As wide as the browser's stepper at the end of a number field. */
const STEPPER_WIDTH = 22;

export function isOnStepper(field: Element, { clientX }: { clientX: number }): boolean {
  return clientX >= field.getBoundingClientRect().right - STEPPER_WIDTH;
}

/**
 * The press that brings the hand into a number or a name selects it, so that 60 typed over 80 is 60 and not 8060, and no
 * "Cue 1" stays around a new name. The next one sets the cursor. Answers with the way to stop.
 */
export function installFieldSelection(page: Document): () => void {
  let entered: HTMLInputElement | undefined;
  const press = (event: PointerEvent) => {
    const { target } = event;
    const field = target instanceof Element ? (target.closest('label')?.control ?? target) : undefined;
    entered = undefined;
    if (!(field instanceof HTMLInputElement) || field === page.activeElement) return;
    const isNumber = field.type === 'number' && !(field === target && isOnStepper(field, event));
    const isName = field.type === 'text' && field.required;
    if (isNumber || isName) entered = field;
  };
  // Before that the browser sets its cursor.
  const click = ({ target }: MouseEvent) => {
    if (!entered || target !== entered) return;
    // The on-screen keyboard has a setting of its own for this.
    if (!page.querySelector('.onscreen-keyboard')) entered.select();
    entered = undefined;
  };
  page.addEventListener('pointerdown', press, true);
  page.addEventListener('click', click, true);
  return () => {
    page.removeEventListener('pointerdown', press, true);
    page.removeEventListener('click', click, true);
  };
}
