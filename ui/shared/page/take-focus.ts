/** Brings the focus to what has just opened. Answers with the way to give it back when that closes. */
export function takeFocus(opened: HTMLElement, receiver = opened): () => void {
  const before = document.activeElement;
  if (!opened.contains(before)) receiver.focus();
  return () => {
    const focused = document.activeElement;
    if (before instanceof HTMLElement && (focused === document.body || opened.contains(focused))) before.focus();
  };
}
