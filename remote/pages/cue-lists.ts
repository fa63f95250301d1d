/*
 * Builds the card of a cue list: the current and next cue, the transport keys, the steps to jump
 * to and, where the list has them, a timecode source and an audio track. What it shows comes from
 * the snapshot, and its controls name the list by id in the commands they send. The card keeps no
 * state, so a pressed key looks different only when a new snapshot says so.
 */
import { roundToTenth } from '../../domain/core/numbers';
import type { MavrinStateSnapshot, RemoteAudioTimeline, RemoteCueList } from '../../domain/remote/snapshot';
import { type Child, h } from '../dom/pieces';
import { field, icon, key, selector, slider, slotLabel } from './parts';

export function cueListCard(cueList: RemoteCueList, clocks: MavrinStateSnapshot['timecodeClocks']): Child {
  const { id: cueListId, name, currentCue, nextCue, loweredHandle, mode, paused, timecodeClockId = '' } = cueList;
  const { audioTimeline, steps } = cueList;
  // The internal clock is not among the clocks of the snapshot, so it is put first by hand. A list
  // without a clock id shows this entry as chosen.
  const sources = [
    { value: 'internal', label: 'Internal' },
    ...clocks.map(({ id, name, source }) => ({ value: id, label: `${name} · ${source.toUpperCase()}` })),
  ];
  // Parts that do not apply come out as false or another empty value in place of a piece. The
  // handle is compared with undefined, so a handle numbered 0 would still be told.
  return h(
    'section.card.list',
    { key: cueListId, 'aria-label': name },
    h(
      'div.head',
      h('h3', name),
      loweredHandle !== undefined && h('p.dark', { role: 'status' }, `Playback ${loweredHandle} is at 0%.`),
    ),
    h(
      'dl',
      h('div', { class: { 'runs-now': currentCue } }, h('dt', 'Current:'), h('dd', currentCue || 'None')),
      h('div', h('dt', 'Next:'), h('dd', nextCue || 'None')),
    ),
    mode === 'timecode' &&
      field(
        'Timecode source',
        selector(sources, timecodeClockId || 'internal', {
          // The internal source is sent as a clock id like the others, with the text 'internal'.
          commit: (clockId) => ({ type: 'cue.timecode.source', cueListId, clockId }),
        }),
      ),
    h(
      'div.transport',
      key('Back', { type: 'cue.back', cueListId }),
      key([icon('go'), 'Go'], { type: 'cue.go', cueListId }, { class: { go: true } }),
      key('Pause', { type: 'cue.pause', cueListId }, { class: { latch: true }, 'aria-pressed': paused }),
      key('Resume', { type: 'cue.resume', cueListId }),
    ),
    audioTimeline && track(cueListId, audioTimeline),
    h(
      'ul.steps',
      steps.map(({ id, number, name }) =>
        h(
          'li',
          { key: id },
          h('b', number),
          slotLabel(name),
          key(
            'Jump',
            { type: 'cue.jump', cueListId, stepId: id },
            { ask: `Jump to cue ${number}?`, 'aria-label': `Jump to cue ${number}` },
          ),
        ),
      ),
    ),
  );
}

/**
 * The slider runs in percent and the command in fractions: 45 s of 180 s stands at 25, and a slide
 * to 50 sends 0.5. A duration of 0 puts the slider at 0 and avoids a division by zero.
 */
function track(cueListId: string, timeline: RemoteAudioTimeline): Child {
  const { name, currentTime, duration, bpm, running, muted, runWithTimecode, missing } = timeline;
  // A tempo that is missing or 0 is left out together with its separator.
  const tempo = bpm ? ` · ${roundToTenth(bpm)} BPM` : '';
  // Play and Pause take turns in one place. Mute changes its text and its pressed state together.
  // A missing file adds a line but takes no key away.
  return h(
    'div.track',
    h('h3', name),
    h('p.caption', `${roundToTenth(currentTime)}s / ${roundToTenth(duration)}s${tempo}`),
    slider({
      value: duration > 0 ? (currentTime / duration) * 100 : 0,
      'aria-label': 'Seek',
      slide: (value) => [{ type: 'cue.audio.seek', cueListId, value: value / 100 }],
    }),
    h(
      'div.keys',
      running
        ? key('Pause', { type: 'cue.audio.pause', cueListId }, { class: { starts: true } })
        : key('Play', { type: 'cue.audio.play', cueListId }, { class: { starts: true } }),
      key(
        muted ? 'Unmute' : 'Mute',
        { type: 'cue.audio.mute', cueListId },
        { class: { latch: true }, 'aria-pressed': muted },
      ),
      key(
        'Run with TC',
        { type: 'cue.audio.timecode', cueListId },
        { class: { latch: true }, 'aria-pressed': runWithTimecode },
      ),
    ),
    missing && h('p.missing', 'Audio file is missing on the desk'),
  );
}
