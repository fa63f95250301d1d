import type { PageTransport } from '../../shell/types';
import type { KestraneBridge } from '../channels';
import { createBridge } from '../create-bridge';

declare global {
  interface Window {
    kestrane?: KestraneBridge;
  }
}

/** Runs in every page before the page's own code and gives it its only way to the host. */
export default function preload(transport: PageTransport): void {
  const bridge = createBridge(transport);
  Object.defineProperty(window, 'kestrane', { value: bridge, enumerable: true });
  // The page's own handling of the click goes on untouched.
  addEventListener('contextmenu', (event) => {
    bridge.showContextMenu({ x: Math.trunc(event.clientX), y: Math.trunc(event.clientY) }).catch(() => {});
  });
}
