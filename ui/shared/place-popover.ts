export interface PopoverPlace {
  left: number;
  top: number;
  width: number;
  /** Where its pointer stands, from its left edge, and on which side. */
  pointer: number;
  side: 'top' | 'bottom' | 'none';
}

const MARGIN = 8;
const GAP = 4;
/** The handles of a panel reach out of it. */
const BESIDE_GAP = 20;
const POINTER_INSET = 14;

/** Under its trigger, the edges on one side in line, or above it where there is no room below. */
export function placePopover(
  trigger: { left: number; right: number; top: number; bottom: number },
  size: { width: number; height: number },
  viewport: { width: number; height: number },
  inLine: 'left' | 'right' = 'right',
): PopoverPlace {
  const width = Math.max(size.width, trigger.right - trigger.left);
  const wanted = inLine === 'left' ? trigger.left : trigger.right - width;
  const left = Math.max(MARGIN, Math.min(wanted, viewport.width - width - MARGIN));
  const fitsBelow = trigger.bottom + GAP + size.height <= viewport.height - MARGIN;
  const centre = (trigger.left + trigger.right) / 2 - left;
  return {
    left,
    top: fitsBelow ? trigger.bottom + GAP : Math.max(MARGIN, trigger.top - size.height - GAP),
    width,
    pointer: Math.min(width - POINTER_INSET, Math.max(POINTER_INSET, centre)),
    side: fitsBelow ? 'top' : 'bottom',
  };
}

/** Beside what it is about, on the right or on the left of it; nowhere when neither side has room. */
export function placeBeside(
  subject: { left: number; right: number; top: number },
  size: { width: number; height: number },
  viewport: { width: number; height: number },
): PopoverPlace | undefined {
  const places = [subject.right + BESIDE_GAP, subject.left - BESIDE_GAP - size.width];
  const left = places.find((at) => at >= MARGIN && at + size.width <= viewport.width - MARGIN);
  if (left === undefined) return undefined;
  const top = Math.max(MARGIN, Math.min(subject.top, viewport.height - size.height - MARGIN));
  return { left, top, width: size.width, pointer: 0, side: 'none' };
}
