/*
 * Draws the playbacks of one page as cards with a level slider and keys, with tabs above when
 * there are several pages. The page shown is this phone's choice and tapping a tab sends the desk
 * no command, whereas slider and keys act on the desk. Levels are read as percent but sent as
 * fractions.
 */
import { labelFromId } from '../../domain/core/text';
import type { RemotePlayback } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import { icon, key, slider, slotLabel } from './parts';
import type { View } from './view';

export function playbacksPage({ show, choices, choose }: View): Child {
  const { playbackPages: pages, playbacks } = show;
  const has = (id: string) => pages.some((page) => page.id === id);
  // The phone's own choice wins while that page still exists, then the desk's active page, then
  // the first one. If the remembered page was deleted and the desk is on page 2, page 2 is shown.
  const pageId = [choices.playbackPage, show.activePageId].find(has) ?? pages[0]?.id;
  // Locked playbacks stay in view whichever page is chosen.
  const shown = playbacks.filter((playback) => playback.pageId === pageId || playback.locked);
  return [
    pages.length > 1 &&
      h(
        'div.tabs',
        { key: 'pages', role: 'tablist', 'aria-label': 'Playback pages' },
        pages.map(({ id, number, name }) =>
          h(
            'button.pick',
            {
              key: id,
              role: 'tab',
              class: { active: id === pageId },
              'aria-selected': id === pageId,
              control: { choose: () => choose({ playbackPage: id }) },
            },
            `${number}. ${name}`,
          ),
        ),
      ),
    shown.length > 0
      ? h('div.playbacks', shown.map(playbackCard))
      : h(
          'section.card',
          { key: 'empty' },
          h('h2', 'Playbacks'),
          h('p.empty', 'No playbacks are assigned on this page.'),
        ),
  ];
}

function playbackCard(playback: RemotePlayback): Child {
  // The percentage in the text is masterLevel, or level where there is none. The slider and the
  // On/Off key go by level alone, so the two may differ.
  const { id, handleNumber, label, level, masterLevel = level, assignedType, buttonImageUrl, cueListWindow } = playback;
  const isCueList = assignedType === 'cue-list';
  // A level of 1 is already on, so the key reads Off and sends 0. From 0 it sends 1, which is
  // full, not the level it had before.
  const isOn = level > 0;
  const isFree = !assignedType || assignedType === 'empty';
  return h(
    'section.playback',
    { key: id, class: { on: isOn, list: cueListWindow, free: isFree }, 'aria-label': `${handleNumber}. ${label}` },
    h(
      'div.face',
      { class: { drawn: buttonImageUrl } },
      buttonImageUrl && h('img', { src: buttonImageUrl, alt: '', draggable: 'false' }),
      !playback.hideButtonText && slotLabel(`${handleNumber}. ${label}`),
    ),
    h('p.kind', `${assignedType ? labelFromId(assignedType) : 'Empty'} • `, h('b', `${Math.round(masterLevel)}%`)),
    cueListWindow && cueWindow(cueListWindow),
    slider({
      value: level,
      'aria-label': 'Level',
      // The slider runs from 0 to 100 and the command takes 0 to 1: 45 is sent as 0.45.
      slide: (value) => [{ type: 'playback.level', playbackId: id, value: value / 100 }],
    }),
    h(
      'div.keys',
      key(
        isOn ? 'Off' : 'On',
        { type: 'playback.level', playbackId: id, value: isOn ? 0 : 1 },
        { class: { latch: true, runs: true }, 'aria-pressed': isOn },
      ),
      isCueList
        ? h('button.key.go', { key: 'go', control: { go: { playbackId: id } } }, icon('go'), 'Go')
        : h('button.key.hold', { key: 'flash', control: { flash: { playbackId: id } } }, 'Flash'),
    ),
  );
}

function cueWindow(window: NonNullable<RemotePlayback['cueListWindow']>): Child {
  const { previousCue, currentCue, nextCue, boundaryBefore, active } = window;
  // The name is both the CSS class and what boundaryBefore is compared with, so renaming a row's
  // class also moves or loses its boundary mark.
  const row = (name: string, label: string, cue: string, classes = {}) =>
    h(
      `div.${name}`,
      { class: { ...classes, boundary: boundaryBefore === name } },
      h('dt', label),
      h('dd', { title: cue }, cue || '—'),
    );
  return h(
    'dl.cues',
    row('previous', 'Prev', previousCue),
    row('current', 'Current', currentCue, { runs: active }),
    row('next', 'Next', nextCue, { ready: nextCue }),
  );
}
