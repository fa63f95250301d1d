/*
 * Composes the page from a section of show cues and a section of cue lists, with a card for each
 * entry in the order of the snapshot. Songs refer to cue lists and cue lists to timecode clocks,
 * so each card is also given the list in which to look these up.
 */
import { type Child, h } from '../dom/pieces';
import { cueListCard } from './cue-lists';
import { key } from './parts';
import { showCueCard } from './show-cues';
import type { View } from './view';

export function cuesPage({ show }: View): Child {
  return h(
    'div.two',
    h(
      'section.section',
      { key: 'show cues' },
      h('header', h('h2', 'Show Cues'), key('New Show Cue', { type: 'showCue.create' })),
      // Somebody who has focused a lamp looks for the key that stores it.
      h('p.caption', 'A list of songs. Looks are recorded at the desk.'),
      show.showCues.map((showCue) => showCueCard(showCue, show.cueLists)),
    ),
    h(
      'section.section',
      { key: 'cue lists' },
      h('header', h('h2', 'Cue Lists')),
      show.cueLists.map((cueList) => cueListCard(cueList, show.timecodeClocks)),
    ),
  );
}
