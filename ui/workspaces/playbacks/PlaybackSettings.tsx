/*
 * A settings key whose popover holds the number of handles per page and the list of pages. The
 * count has two homes: a panel keeps its own, and without a panel the layout store supplies the
 * one for the window. The page list works directly on the show, except in delete mode, where its
 * keys mark pages instead of selecting or removing them.
 */
import { Plus, Settings, Trash2 } from 'lucide-react';
import type { ControlWindow } from '../../../domain/records/layout';
import type { PlaybackPage } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import {
  addPlaybackPage,
  deletePlaybackPage,
  markPlaybackPageForDelete,
  selectPlaybackPage,
  setPlaybacksPerPage,
} from '../../commands/playback/pages';
import { NumberField } from '../../fields';
import { classes, Field, IconKey, Key, PopoverKey } from '../../shared';
import { PageNameField } from './PageNameField';
import { useActivePage, usePlaybackPages } from './use-pages';

/** How many handles are shown, and which pages there are. */
export function PlaybackSettingsKey({ panel }: { panel?: ControlWindow }) {
  return (
    <PopoverKey
      label="Playback settings"
      minWidth={320}
      className="playback-settings"
      trigger={(key) => <IconKey {...key} icon={Settings} look="quiet" label="Playback settings" />}
    >
      <HandleCount panel={panel} />
      <PageManager />
    </PopoverKey>
  );
}

/**
 * Both sources are handled in one place, so that display and settings agree on the count.
 */
export function usePlaybacksPerPage(panel: ControlWindow | undefined): number {
  const app = useApp();
  // Read even when a panel is given, because a hook may not be called conditionally.
  const ofWindow = useSlice(app.layout, (state) => state.playbacksPerPage);
  // A panel without a count falls back to 12, not to the count of the window: with 20 in the
  // layout store, such a panel still shows 12.
  return panel ? (panel.playbacksPerPage ?? 12) : ofWindow;
}

function HandleCount({ panel }: { panel?: ControlWindow }) {
  const app = useApp();
  const count = usePlaybacksPerPage(panel);
  const page = useActivePage();
  // The panel id tells setPlaybacksPerPage where the count belongs; it is undefined when the
  // window's own count is meant.
  const change = (shown: number) => setPlaybacksPerPage(app, shown, panel?.id);
  return (
    <Field label="Playbacks per page" hint={`${count} visible on page ${page?.number ?? 1}`}>
      <NumberField value={count} integer min={4} max={48} onCommit={change} />
    </Field>
  );
}

/**
 * Each row has a select key, a name field that stays open, and a delete key. The delete key is
 * disabled when one page is left, so it cannot remove the last one.
 */
function PageManager() {
  const app = useApp();
  const pages = usePlaybackPages();
  const active = useActivePage();
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  // In delete mode the number key and the bin do the same thing: they mark the page.
  const select = ({ id }: PlaybackPage) =>
    isDeleting ? markPlaybackPageForDelete(app, id) : selectPlaybackPage(app, id);
  const remove = ({ id }: PlaybackPage) =>
    isDeleting ? markPlaybackPageForDelete(app, id) : deletePlaybackPage(app, id);
  // The active row is found by object identity, not by id, so useActivePage has to return the very
  // object that is in the list of pages.
  return (
    <section aria-label="Playback pages" className="page-manager">
      <header>
        <h3>Playback pages</h3>
        <Key look="quiet" icon={Plus} onClick={() => addPlaybackPage(app)}>
          Add Page
        </Key>
      </header>
      {pages.map((page) => (
        <div key={page.id}>
          <Key
            title={`Select ${page.name}`}
            aria-label={`Select ${page.name}`}
            aria-pressed={page === active}
            className={classes('latch', page === active && 'active')}
            onClick={() => select(page)}
          >
            {String(page.number)}
          </Key>
          <PageNameField page={page} />
          <IconKey
            icon={Trash2}
            look="quiet"
            label={`Delete ${page.name}`}
            disabled={pages.length === 1}
            onClick={() => remove(page)}
          />
        </div>
      ))}
    </section>
  );
}
