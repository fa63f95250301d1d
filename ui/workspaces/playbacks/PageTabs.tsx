/*
 * Shows the playback pages as a row of tabs and lets the global mode change what a press on a tab
 * means. Pages and the active page come from the show hooks, drag state from usePageDrag, and the
 * only state held here is which page is being named. A press goes through one function that marks,
 * selects or opens the name field, after which the row is drawn anew from the stores.
 */
import { Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { PlaybackPage } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useModeMarks } from '../../commands/modes/use-marks';
import { addPlaybackPage, markPlaybackPageForDelete, selectPlaybackPage } from '../../commands/playback/pages';
import { classes, control, IconKey } from '../../shared';
import { PageNameField } from './PageNameField';
import { usePageDrag } from './use-page-drag';
import { useActivePage, usePlaybackPages } from './use-pages';

/** One tab for each page. A mode lets them be named, dragged into order, or deleted. */
export function PageTabs() {
  const app = useApp();
  const pages = usePlaybackPages();
  const active = useActivePage();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marks = useModeMarks('playback-page');
  // Dragging is switched on only in 'move', though the handlers are spread on the tabs in each
  // mode.
  const { drag, handlers } = usePageDrag(mode === 'move');
  // Counts only together with mode 'edit': an id left here in another mode shows a normal tab.
  const [named, setNamed] = useState<string | null>(null);
  const strip = useRef<HTMLDivElement>(null);
  const activeId = active?.id;

  // A controller may turn the pages to one whose tab is out of sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys of a mode take room from the tabs
  useEffect(() => {
    // Finds the tab by its data-page attribute. While the active page is being named, its tab is
    // replaced by a field without that attribute, and nothing scrolls.
    strip.current?.querySelector(`[data-page="${activeId}"]`)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [activeId, mode]);

  const press = ({ id }: PlaybackPage) => {
    // Marking for deletion leaves the active page as it is. In 'edit' the page is selected as well
    // as named.
    if (mode === 'delete') markPlaybackPageForDelete(app, id);
    else selectPlaybackPage(app, id);
    if (mode === 'edit') setNamed(id);
  };
  return (
    <div
      ref={strip}
      className="tabs playback-pages"
      role="tablist"
      aria-label="Playback pages"
      onWheel={({ currentTarget, deltaX, deltaY }) => {
        // Turns an ordinary wheel into sideways scrolling. A movement that already has a sideways
        // part is left to the browser, or it would count twice.
        if (deltaX === 0) currentTarget.scrollLeft += deltaY;
      }}
    >
      {pages.map((page) => {
        const { id, number, name } = page;
        // The whole name is selected on focus, so the first letter typed replaces it.
        if (named === id && mode === 'edit') {
          return (
            <PageNameField
              key={id}
              page={page}
              autoFocus
              onFocus={(event) => event.currentTarget.select()}
              onEnd={() => setNamed(null)}
            />
          );
        }
        // The drop mark belongs to the page under the drag, and never to the dragged page itself,
        // which gets 'move-source' instead.
        const target = drag?.id !== id && drag?.target?.id === id ? drag.target : undefined;
        // In 'record' the tabs are no targets; the New Page key carries that class there.
        return (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === active?.id}
            data-page={id}
            {...control(`Playback page ${number} ${name}`, 'playback-page:<id>:select', { id })}
            data-touch-drag-scroll-ignore={mode === 'move'}
            className={classes(
              id === active?.id && 'active',
              mode !== 'none' && mode !== 'record' && 'global-target',
              marks(id).deleteMarked && 'delete-marked',
              drag?.id === id && 'move-source',
              target && `drop-${target.placement}`,
            )}
            onClick={() => press(page)}
            {...handlers}
          >
            <b>{number}</b>
            <span>{name}</span>
          </button>
        );
      })}
      {mode === 'record' && (
        <IconKey
          icon={Plus}
          look="quiet"
          label="New Page"
          className="global-target"
          onClick={() => addPlaybackPage(app)}
        />
      )}
    </div>
  );
}
