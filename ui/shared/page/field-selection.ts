/**
 * The press that brings the hand into a number or a name selects it, so that 60 typed over 80 is 60 and not 8060, and no
 * "Cue 1" stays around a new name. The next one sets the cursor. Answers with the way to stop.
 */
export function installFieldSelection(page: Document): () => void {
  let entered: HTMLInputElement | undefined;
  const press = ({ target }: PointerEvent) => {
    const field = target instanceof Element ? (target.closest('label')?.control ?? target) : undefined;
    entered = undefined;
    if (!(field instanceof HTMLInputElement) || field === page.activeElement) return;
    if (field.type !== 'number' && !(field.type === 'text' && field.required)) return;
    entered = field;
    // What is still selected there from the last time would be deselected after the click.
    page.getSelection()?.empty();
  };
  // The press was on the stepper. Where that may be, table cells have their last figures.
  const step = () => {
    entered = undefined;
  };
  // Before that the browser sets its cursor.
  const click = ({ target }: MouseEvent) => {
    if (!entered || target !== entered) return;
    // The on-screen keyboard has a setting of its own for this.
    if (!page.querySelector('.onscreen-keyboard')) entered.select();
    entered = undefined;
  };
  page.addEventListener('pointerdown', press, true);
  page.addEventListener('input', step, true);
  page.addEventListener('click', click, true);
  return () => {
    page.removeEventListener('pointerdown', press, true);
    page.removeEventListener('input', step, true);
    page.removeEventListener('click', click, true);
  };
}
