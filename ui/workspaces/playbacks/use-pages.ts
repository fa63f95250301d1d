import { useMemo } from 'react';
import type { PlaybackPage } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { sortedPlaybackPages } from '../../commands/playback/pages';

/** In the order of their numbers. */
export function usePlaybackPages(): PlaybackPage[] {
  const app = useApp();
  const playbackPages = useSlice(app.show, ({ show }) => show.playbackPages);
  return useMemo(() => sortedPlaybackPages({ playbackPages }), [playbackPages]);
}

/** The page that is open; the first one when that is gone. */
export function useActivePage(): PlaybackPage | undefined {
  const app = useApp();
  const pages = useSlice(app.show, ({ show }) => show.playbackPages);
  const id = useSlice(app.playback, (state) => state.activePageId);
  return pages.find((page) => page.id === id) ?? pages[0];
}
