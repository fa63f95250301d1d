// A pointer may be gone by the time that its event is handled. Then there is nothing to hold, and no harm done.

export function setPointerCaptureSafely(element: Element, pointerId: number): void {
  try {
    element.setPointerCapture(pointerId);
  } catch {}
}

export function releasePointerCaptureSafely(element: Element, pointerId: number): void {
  try {
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
  } catch {}
}

/** A hand that trembles less than this, in pixels, presses; a finger trembles more. */
export const slipOf = (pointerType: string) => (pointerType === 'touch' ? 10 : 4);
