/*
 * Works out the rows of Settings' window list from the host's window context. The ids come from
 * knownWindowIds, or are just this page's own when there is no context, and each id then gets a
 * heading and a display label. What the host says of a window goes before what can be guessed from
 * its id.
 */
import type { WindowContext } from '../../../host/bridge/channels';
import { knownWindowIds } from '../../app/window-chrome';

interface ListedWindow {
  id: string;
  heading: string;
  display: string;
}

/** The windows of the console as Settings names them, also when the host does not list them. */
export function listWindows(context: WindowContext | null, hasHost: boolean): ListedWindow[] {
  const own = context?.windowId ?? 'web';
  const isOwnPrimary = context?.isPrimary ?? true;
  const listed = new Map(context?.windows.map((window) => [window.windowId, window]));
  const others = context?.displays.filter(({ id }) => id !== context.displayId) ?? [];
  const labelOf = (displayId: number | undefined) =>
    context?.displays.find(({ id }) => id === displayId)?.label ?? (context ? 'Current display' : 'Current window');

  return (context ? knownWindowIds(context, hasHost) : [own]).map((id) => {
    const isPrimary = id === own ? isOwnPrimary : (listed.get(id)?.isPrimary ?? id === 'window-1');
    const number = /^window-(\d+)/.exec(id)?.[1] ?? '1';
    // A window without a known display takes the next one that is not this window's own, and shift
    // uses it up, so the order of the ids decides. With displays 1 and 2 and this window on 1, the
    // first such window gets 2 and a second falls back to displays[0].
    const displayId =
      id === own ? context?.displayId : (listed.get(id)?.displayId ?? (others.shift() ?? context?.displays[0])?.id);
    return {
      id,
      heading: isPrimary ? 'Primary output window' : `Window ${number}`,
      display: listed.get(id)?.displayLabel || labelOf(displayId),
    };
  });
}
