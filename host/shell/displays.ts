import type { Browser } from './browser';
import type { Display, Rect } from './types';

interface ScreenInfo {
  id: string;
  label: string;
  left: number;
  top: number;
  width: number;
  height: number;
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  devicePixelRatio: number;
  isPrimary: boolean;
}

export async function readDisplays(browser: Browser): Promise<Display[]> {
  const { screenInfos } = await browser.session.send<{ screenInfos: ScreenInfo[] }>('Emulation.getScreenInfos');
  return screenInfos.map((screen) => ({
    id: Number(screen.id),
    label: screen.label,
    bounds: { x: screen.left, y: screen.top, width: screen.width, height: screen.height },
    workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
    scaleFactor: screen.devicePixelRatio,
    primary: screen.isPrimary,
  }));
}

/** The size to which a window returns from being maximised: smaller when it covers a whole display. */
export function boundsToReturnTo({ x, y, width, height }: Rect, displays: Display[]): Rect {
  const coversOne = displays.some(({ workArea }) => width >= workArea.width && height >= workArea.height);
  if (!coversOne) return { x, y, width, height };
  const inset = (size: number) => Math.round(size / 10);
  return {
    x: x + inset(width),
    y: y + inset(height),
    width: width - 2 * inset(width),
    height: height - 2 * inset(height),
  };
}
