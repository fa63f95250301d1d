/*
 * Ties each page id to the function that draws that page from a View.
 */
import type { PageId } from '../choices';
import type { Child } from '../dom/pieces';
import { attributePage } from './attribute/attribute-page';
import { cuesPage } from './cues';
import { dmxPage } from './dmx';
import { fixturesPage } from './fixtures';
import { macrosPage } from './macros';
import { patchPage } from './patch';
import { playbacksPage } from './playbacks';
import type { View } from './view';

/**
 * The Record type demands an entry for each PageId, so a new id doesn't compile until its page is
 * added here.
 */
export const views: Readonly<Record<PageId, (view: View) => Child>> = {
  patch: patchPage,
  fixtures: fixturesPage,
  programmer: attributePage,
  playbacks: playbacksPage,
  cues: cuesPage,
  macros: macrosPage,
  monitor: dmxPage,
};
