/**
 * Brings the focus to what has just opened, unless a field in it already has it. Answers with the way to give it back when
 * that closes, to what had it before.
 */
export function takeFocus(opened: HTMLElement, receiver = opened, before = document.activeElement): () => void {
  if (!opened.contains(document.activeElement)) receiver.focus();
  return () => {
    const focused = document.activeElement;
    if (before instanceof HTMLElement && (focused === document.body || opened.contains(focused))) before.focus();
  };
}
