/*
 * Renders the general preferences, which go to two different places. Appearance and undo history
 * are desktop preferences, read from the window store and changed through
 * updateDesktopPreferences. The keyboard and confirmation switches belong to the show, read with
 * readShowSetting and written with setShowSetting, so they can differ from show to show. Setting
 * gives the switches a common layout and holds no state: the box shows the value passed in, and a
 * click just reports the wanted one.
 */
import { type ReactNode, useId } from 'react';
import { readShowSetting } from '../../../domain/show/settings';
import { useApp } from '../../app/context';
import { updateDesktopPreferences } from '../../app/preferences';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { CheckBox, Choice } from '../../shared';
import type { Theme } from '../../theme/theme';

/**
 * The const assertion keeps the ids as the literals 'dark' and 'light' instead of string, and
 * satisfies checks them against Theme without widening them, so the chosen id can be passed on as
 * a theme.
 */
const themes = [
  { id: 'dark', label: 'Dark' },
  { id: 'light', label: 'Light' },
] as const satisfies { id: Theme; label: string }[];

export function Preferences() {
  const app = useApp();
  const { theme, undoHistoryEnabled } = useSlice(app.window, (state) => state.preferences);
  // Taken as a whole and read key by key below through readShowSetting, rather than by looking
  // into the object directly.
  const userSettings = useSlice(app.show, ({ show }) => show.userSettings);
  return (
    <section aria-labelledby="settings-preferences">
      <h3 id="settings-preferences">Preferences</h3>
      <div className="setting">
        <b>Appearance</b>
        <Choice
          label="Appearance"
          tabs={themes}
          active={theme}
          onSelect={(chosen) => updateDesktopPreferences(app, { theme: chosen })}
        />
      </div>
      <Setting
        label="Enable undo history"
        checked={undoHistoryEnabled}
        onChange={(enabled) => updateDesktopPreferences(app, { undoHistoryEnabled: enabled })}
      >
        Turning this off clears undo and redo history, including programmer history, and stops recording new history.
        Changes cannot be undone while disabled. This preference is saved on this computer.
      </Setting>
      <Setting
        label="Enable on-screen keyboard for touch input"
        checked={readShowSetting(userSettings, 'onscreenKeyboardEnabled')}
        onChange={(enabled) => setShowSetting(app, 'onscreenKeyboardEnabled', enabled)}
      >
        Select a text or number field to open the keyboard. This setting applies to the current show.
      </Setting>
      <Setting
        label="Automatically select entire field contents"
        checked={readShowSetting(userSettings, 'onscreenKeyboardSelectAll')}
        onChange={(enabled) => setShowSetting(app, 'onscreenKeyboardSelectAll', enabled)}
      >
        For the on-screen keyboard
      </Setting>
      <Setting
        label="Confirm destructive actions"
        checked={readShowSetting(userSettings, 'confirmDestructiveActions')}
        onChange={(enabled) => setShowSetting(app, 'confirmDestructiveActions', enabled)}
      />
    </section>
  );
}

interface SettingProps {
  label: string;
  checked: boolean;
  onChange(checked: boolean): void;
  /** What it does, when the label does not say it all. */
  children?: ReactNode;
}

/**
 * The label element encloses text and box, so a click on the words switches the box too. The
 * explicit aria-label keeps the spoken name short; otherwise the whole note could become part of
 * it. The note is attached as a description instead, and only when there is one, since the id
 * would otherwise point to an element that is not on the page.
 */
function Setting({ label, checked, onChange, children }: SettingProps) {
  // Several settings stand on one page, so each needs an id of its own to link its box with its
  // note.
  const note = useId();
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the box is the control
    <label className="setting">
      <span>
        <b>{label}</b>
        {children && (
          <span id={note} className="caption">
            {children}
          </span>
        )}
      </span>
      <CheckBox
        aria-label={label}
        aria-describedby={children ? note : undefined}
        checked={checked}
        onChange={onChange}
      />
    </label>
  );
}
