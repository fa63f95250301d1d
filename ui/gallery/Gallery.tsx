/*
 * Lays out the gallery: a title bar with the controls, the sheets below it, and the on-screen
 * keyboard beside them. The theme and the round live here, while the sheets keep their own state
 * inside the keyed main element.
 */
import { useEffect, useState } from 'react';
import { OnScreenKeyboard } from '../fields';
import { Choice, Key, Logo } from '../shared';
import { showTheme, type Theme, themeFrom } from '../theme/theme';
import { Dialogs, Menus } from './dialogs';
import { Colour, Fields } from './fields';
import './gallery.css';
import { installDragToScroll } from '../shared/page/drag-to-scroll';
import { installBlurOnOutsidePointer } from '../shared/page/focus-release';
import { Keys } from './keys';
import { EmptyPlaces, PanelPieces, Readouts, TableRows } from './lists';
import { Playbacks, Tiles } from './tiles';

/** Every piece in every state. Only for those who build the console; no release contains it. */
export function Gallery({ keyboard }: { keyboard: string | null }) {
  // Read once, from the root element's theme attribute, so the choice opens on what the document
  // carries.
  const [theme, setTheme] = useState<Theme>(() => themeFrom(document.documentElement.dataset.theme));
  // Serves as the key of the main element. A new number makes React mount the sheets afresh, which
  // resets their state; the theme and the keyboard stand outside and stay.
  const [round, setRound] = useState(0);
  // What the installer returns becomes the effect's cleanup.
  useEffect(() => installBlurOnOutsidePointer(document), []);
  useEffect(() => installDragToScroll(document), []);
  return (
    <>
      <header className="gallery-title">
        <Logo />
        <h1>Kestrane pieces</h1>
        <Key look="quiet" onClick={() => setRound(round + 1)}>
          Start again
        </Key>
        <Choice
          label="Appearance"
          tabs={[
            { id: 'dark', label: 'Dark' },
            { id: 'light', label: 'Light' },
          ]}
          active={theme}
          onSelect={(next) => {
            // The state moves the choice; `showTheme` is called beside it for the page.
            setTheme(next);
            showTheme(next);
          }}
        />
      </header>
      <main key={round} className="gallery">
        <Keys />
        <Fields />
        <Colour />
        <Playbacks />
        <Tiles />
        <TableRows />
        <Readouts />
        <Menus />
        <Dialogs />
        <EmptyPlaces />
        <PanelPieces />
      </main>
      <OnScreenKeyboard enabled={keyboard !== null} selectAllOnFocus={keyboard === 'select-all'} />
    </>
  );
}
