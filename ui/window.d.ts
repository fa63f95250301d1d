import type { KestraneBridge } from '../host/bridge/channels';

declare global {
  interface Window {
    /** The page's way to the host. Absent in a plain browser tab. */
    kestrane?: KestraneBridge;
  }
}
