import type { Surroundings } from '../app/app';
import { pageClock } from '../app/clock';
import type { WrittenShow } from '../app/files/show-writer';
import type { Workers } from '../app/workers';
import { findMidiControlElement, readMidiControlElements } from '../shared/page/controls';
import { askForMicrophone, createPageRecogniser, hasDesktopSpeech } from '../shared/page/speech';
import { finishTyping } from '../shared/page/text-entry';
import { detectTouchInterface } from '../shared/page/touch';
import { showTheme } from '../theme/theme';
import { pageAudioInputs } from './audio-inputs';
import { isTabletBuild } from './tablet/plugin';

/** Each is built into a file of its own, which only an address written out like this tells the build. */
const workers: { [Name in keyof Workers]: () => Workers[Name] } = {
  'show-writer': () => new Worker(new URL('../../workers/show-writer.ts', import.meta.url), { type: 'module' }),
  'output-engine': () => new Worker(new URL('../../workers/output-engine.ts', import.meta.url), { type: 'module' }),
  'dmx-sender': () => new Worker(new URL('../../workers/dmx-sender.ts', import.meta.url), { type: 'module' }),
  'macro-script': () => new Worker(new URL('../../workers/macro-script.ts', import.meta.url), { type: 'module' }),
  'pdf-reader': () => new Worker(new URL('../../workers/pdf-reader.ts', import.meta.url), { type: 'module' }),
  'stage-tables': () => new Worker(new URL('../../workers/stage-tables.ts', import.meta.url), { type: 'module' }),
  'song-reader': () => new Worker(new URL('../../workers/song-reader.ts', import.meta.url), { type: 'module' }),
  'model-reader': () => new Worker(new URL('../../workers/model-reader.ts', import.meta.url), { type: 'module' }),
  'mvr-reader': () => new Worker(new URL('../../workers/mvr-reader.ts', import.meta.url), { type: 'module' }),
  'mvr-writer': () => new Worker(new URL('../../workers/mvr-writer.ts', import.meta.url), { type: 'module' }),
  'remote-state': () => new Worker(new URL('../../workers/remote-state.ts', import.meta.url), { type: 'module' }),
  'rig-drawings': () => new Worker(new URL('../../workers/rig-drawings.ts', import.meta.url), { type: 'module' }),
  'picture-writer': () => new Worker(new URL('../../workers/picture-writer.ts', import.meta.url), { type: 'module' }),
  'gdtf-reader': () => new Worker(new URL('../../workers/gdtf-reader.ts', import.meta.url), { type: 'module' }),
  'gdtf-writer': () => new Worker(new URL('../../workers/gdtf-writer.ts', import.meta.url), { type: 'module' }),
  'tempo-detector': () => new Worker(new URL('../../workers/tempo-detector.ts', import.meta.url), { type: 'module' }),
};

/** The surroundings of a real window. */
export function pageSurroundings(): Surroundings {
  return {
    bridge: window.kestrane,
    storage: localStorage,
    clock: pageClock,
    // A tablet's host has no line of its own for a worker that writes shows.
    startWorker: (name) => (name === 'show-writer' && isTabletBuild() ? undefined : workers[name]()),
    query: new URLSearchParams(location.search),
    page: {
      hasTouchScreen: detectTouchInterface(),
      isTablet: isTabletBuild(),
      // A window grows to its size only after its page has begun, and none is narrower than this then.
      width: innerWidth < 820 ? screen.availWidth : innerWidth,
      showTitle(title) {
        document.title = title;
      },
      showTheme,
      commitTyping: () => finishTyping(),
      afterTyping,
      layOut: () => void document.body.offsetHeight,
      download,
      openDocument,
      findControl: findMidiControlElement,
      readControls: readMidiControlElements,
      audioInputs: pageAudioInputs,
      // Timecode that jumps comes in a system message. A tablet has none.
      requestMidi: () => navigator.requestMIDIAccess?.({ sysex: !isTabletBuild() }),
      hasSpeech: createPageRecogniser() !== undefined,
      hasDesktopSpeech: hasDesktopSpeech(),
      createRecogniser: createPageRecogniser,
      askForMicrophone,
      onStored(listener) {
        const receive = ({ key }: StorageEvent) => listener(key);
        addEventListener('storage', receive);
        return () => removeEventListener('storage', receive);
      },
      onLeaving(listener) {
        addEventListener('beforeunload', listener);
        return () => removeEventListener('beforeunload', listener);
      },
    },
  };
}

function afterTyping(done: () => void): void {
  const field = document.activeElement;
  const drawer = field?.closest<HTMLElement>('.workspace-drawer');
  if (!drawer || !field?.matches('input, textarea')) {
    done();
    return;
  }
  const leave = ({ relatedTarget }: FocusEvent) => {
    if (relatedTarget instanceof Node && drawer.contains(relatedTarget)) return;
    drawer.removeEventListener('focusout', leave);
    // What was typed is taken first.
    setTimeout(done);
  };
  drawer.addEventListener('focusout', leave);
}

function download(name: string, content: WrittenShow, type = 'application/json'): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([content], { type }));
  link.download = name;
  link.click();
  // The browser reads it a little later.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

function openDocument(html: string, { print = false } = {}): boolean {
  const opened = window.open('', '_blank');
  if (!opened) return false;
  // The new window has no business with this one.
  opened.opener = null;
  if (print) opened.addEventListener('load', () => opened.print());
  opened.document.write(html);
  opened.document.close();
  return true;
}
