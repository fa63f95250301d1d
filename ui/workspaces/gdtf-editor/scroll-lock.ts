/** While something is dragged, nothing behind it moves. Answers with the way to let it go. */
export function lockPageScroll(): () => void {
  const block = (event: Event) => event.preventDefault();
  addEventListener('wheel', block, { passive: false, capture: true });
  addEventListener('touchmove', block, { passive: false, capture: true });
  return () => {
    removeEventListener('wheel', block, { capture: true });
    removeEventListener('touchmove', block, { capture: true });
  };
}
