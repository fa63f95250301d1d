/*
 * Renders the settings section for the open windows: whether the program launches in fullscreen,
 * and where each window has its sidebar and top bar. What is shown is read from the window store,
 * and changes go out through updateDesktopPreferences and setWindowChrome, so no copy is kept
 * here. With a desktop bridge it also offers keys for each display that open a window there or
 * move this one there. Both keys go through run, which reports failures in the status line;
 * without a bridge a caption takes their place.
 */
import { counted, messageOf } from '../../../domain/core/text';
import type { BridgeResult } from '../../../host/bridge/channels';
import { useApp } from '../../app/context';
import { updateDesktopPreferences } from '../../app/preferences';
import { defaultWindowChrome } from '../../app/storage/window-settings';
import { useSlice } from '../../app/store';
import type { WindowChrome } from '../../app/stores/window';
import { setWindowChrome, windowId } from '../../app/window-chrome';
import { CheckBox, Field, Key, Select } from '../../shared';
import { listWindows } from './display-windows';

const sidebars = [
  { value: 'left', label: 'Left' },
  { value: 'right', label: 'Right' },
  { value: 'none', label: 'None' },
] as const;

const topBars = [
  { value: 'top', label: 'Top' },
  { value: 'bottom', label: 'Bottom' },
  { value: 'none', label: 'None' },
] as const;

export function DisplayWindows() {
  const app = useApp();
  const context = useSlice(app.window, (state) => state.context);
  const chromes = useSlice(app.window, (state) => state.chromeByWindow);
  const launchFullscreen = useSlice(app.window, (state) => state.preferences.launchFullscreen);
  // The second argument tells listWindows whether a desktop bridge exists, the same condition that
  // decides below between the display keys and the caption.
  const windows = listWindows(context, app.bridge !== undefined);
  const count = windows.length;
  // Until the context has arrived there are no displays, so the list of keys is empty rather than
  // an error.
  const displays = context?.displays ?? [];

  // Failure comes in two forms and both end in the status line: a reply whose ok is false, and a
  // rejected promise. A reply with an empty error reads "Could not open a window: unknown error".
  // Without a bridge the optional call gives undefined, which awaits to undefined and says
  // nothing.
  const run = async (work: Promise<BridgeResult> | undefined, failure: string) => {
    try {
      const reply = await work;
      if (reply && !reply.ok) app.status.say(`${failure}: ${reply.error || 'unknown error'}`);
    } catch (error) {
      app.status.say(`${failure}: ${messageOf(error)}`);
    }
  };

  return (
    <section aria-labelledby="settings-windows">
      <h3 id="settings-windows">Display Windows</h3>
      <CheckBox
        label="Launch Kestrane in fullscreen"
        checked={launchFullscreen}
        onChange={(checked) => updateDesktopPreferences(app, { launchFullscreen: checked })}
      />
      <p className="caption">
        {`${counted(count, 'window')} open. Sidebar and top bar settings apply to each window individually.`}
      </p>
      {windows.map(({ id, heading, display }) => {
        // A window with no entry of its own in chromeByWindow shows the default positions.
        const chrome = chromes[id] ?? defaultWindowChrome;
        // The patch holds just the field that was changed, so choosing a sidebar does not send a
        // top bar value along with it.
        const change = (patch: Partial<WindowChrome>) => setWindowChrome(app, id, patch);
        return (
          <div key={id} className="window-settings">
            <div>
              <b>{id === windowId(app) ? `${heading} · Current` : heading}</b>
              <span className="caption">{display}</span>
            </div>
            <Field label="Sidebar position">
              <Select
                aria-label={`${heading} sidebar position`}
                value={chrome.sidebar}
                options={sidebars}
                onChange={(sidebar) => change({ sidebar })}
              />
            </Field>
            <Field label="Top bar position">
              <Select
                aria-label={`${heading} top bar position`}
                value={chrome.topBar}
                options={topBars}
                onChange={(topBar) => change({ topBar })}
              />
            </Field>
          </div>
        );
      })}
      {app.bridge &&
        displays.map(({ id, label }) => (
          <div key={id} className="toolbar">
            <Key onClick={() => run(app.bridge?.openWindow(id), 'Could not open a window')}>{`Open on ${label}`}</Key>
            <Key
              disabled={id === context?.displayId}
              aria-label={`Move this window to ${label}`}
              onClick={() => run(app.bridge?.moveWindowToDisplay(id), 'Could not move the window')}
            >
              Move Here
            </Key>
          </div>
        ))}
      {!app.bridge && <p className="caption">Multiple windows are available in the desktop application.</p>}
    </section>
  );
}
