/*
 * Builds a complete new show: playback pages with their handles, one patch location, one view and
 * a layout each for visualiser and pixel mapper, with the demo content on top. The records that
 * others refer to are made first, because the show literal uses their ids twice, in the list and
 * in the field that picks the current one. The finished literal is then changed in place, in a
 * fixed order: demo content, rig sheet, truss scene object.
 */
import { createId, currentIsoTime } from '../core/ids';
import { createRecord } from '../core/maps';
import { builtInPersonalities } from '../fixtures/built-in-types';
import { createDefaultView } from '../layout/views';
import { createDefaultUniverses } from '../output/universes';
import { createDefaultPixelLayers } from '../pixel-mapper/layers';
import { defaultPixelCanvas } from '../pixel-mapper/layouts';
import type { Playback, PlaybackPage } from '../records/playback';
import type { Show } from '../records/show';
import { normaliseRigDrawings } from '../rig-drawings/drawings';
import { createUserSettings } from '../show/settings';
import { createPatchLocation } from '../stage/locations';
import { ensureTrussSceneObject } from '../stage/own-trusses';
import { addDemoContent, createDemoSheet } from './demo-content';

export const defaultShowName = 'Kestrane Show';

/** Each page has at least so many handles. */
export const defaultHandlesPerPage = 12;

/**
 * Ids follow from the number (`page-1` to `page-3`), so they are the same in every new show and
 * each call returns fresh objects.
 */
export function createPlaybackPages(): PlaybackPage[] {
  return Array.from({ length: 3 }, (_, index) => ({
    id: `page-${index + 1}`,
    number: index + 1,
    name: `Page ${index + 1}`,
  }));
}

/**
 * Numbers restart at 1 on each page, so the page number in the id keeps ids unique: three pages of
 * 12 give 36 handles, from `pb-1-1` to `pb-3-12`.
 */
function createPlaybackHandles(pages: readonly PlaybackPage[]): Playback[] {
  return pages.flatMap((page) =>
    Array.from({ length: defaultHandlesPerPage }, (_, index) =>
      createPlaybackHandle(page.id, index + 1, `pb-${page.number}-${index + 1}`),
    ),
  );
}

/**
 * Without an `id` the handle gets a generated one; the default handles pass a fixed one instead.
 * `handleNumber` counts from 1 within its page and also makes the label.
 */
export function createPlaybackHandle(pageId: string, handleNumber: number, id = createId('pb')): Playback {
  return {
    id,
    pageId,
    handleNumber,
    label: `Handle ${handleNumber}`,
    colour: '#6bb7ff',
    level: 0,
    active: false,
    locked: false,
    priority: 'normal',
    faderMode: 'normal',
    colourMode: 'add',
    faderFadeIn: 0,
    faderFadeOut: 0,
    flashFadeIn: 0,
    flashFadeOut: 0,
    timedFlashFadeIn: 0,
    timedFlashFadeOut: 0.5,
    timedFlashDuration: 0.6,
    releaseCueListOnFaderZero: false,
    assignedType: 'empty',
    activatedAt: 0,
    keyProfile: { select: 'select', flash: 'flash', swop: 'swop' },
  };
}

/** A new show with something to play in it. Whatever a loaded show lacks comes from here. */
export function createDefaultShow(name = defaultShowName): Show {
  const pages = createPlaybackPages();
  // Read once, so that `createdAt` and `updatedAt` of a new show are identical.
  const createdAt = currentIsoTime();
  const location = createPatchLocation();
  const visualiserLayoutId = createId('visualiser-layout');
  const pixelLayoutId = createId('pixel-layout');
  const view = createDefaultView();
  const show: Show = {
    id: createId('show'),
    name,
    version: 5,
    createdAt,
    updatedAt: createdAt,
    fixtures: [],
    fixtureExchanges: [],
    fixtureSelectionOrder: [],
    personalities: [...builtInPersonalities],
    personalityReferences: [],
    fixturePersonalityMode: 'references',
    groups: [],
    buttonDrawings: [],
    palettes: [],
    cues: [],
    chases: [],
    cueLists: [],
    showCues: [],
    macros: [],
    effects: [],
    playbackPages: pages,
    playbacks: createPlaybackHandles(pages),
    masters: [],
    views: [view],
    activeViewId: view.id,
    displayWindowCount: 1,
    executors: [],
    dmxUniverseCount: 1,
    dmxUniverses: createDefaultUniverses(1),
    networkInterfaces: [],
    outputDevices: [],
    externalTriggers: [],
    midiMappings: [],
    userSettings: createUserSettings(),
    patchLocations: [location],
    defaultPatchLocationId: location.id,
    visualiserLayout: createRecord(),
    visualiserLayouts: [{ id: visualiserLayoutId, name: 'Layout 1', fixtures: createRecord(), showObjects: [] }],
    activeVisualiserLayoutId: visualiserLayoutId,
    sceneObjects: [],
    powerSources: [],
    rigDrawings: normaliseRigDrawings(undefined),
    pixelMapperLayouts: [{ id: pixelLayoutId, name: 'Pixel Layout 1', ...defaultPixelCanvas, cells: [] }],
    pixelMapperPalettes: [],
    pixelMapper: {
      enabled: false,
      layoutId: pixelLayoutId,
      bpm: 120,
      layers: createDefaultPixelLayers(),
      masterOpacity: 1,
      previewMode: 'fixtures',
    },
    grandMaster: 100,
    blackout: false,
    freezeOutput: false,
  };
  // Needs the finished literal: it looks up the lamp's type in `personalities`, the first playback
  // and the default location.
  addDemoContent(show);
  // Comes after the demo content because the sheet counts the fixtures at this moment: 1 with the
  // lamp patched, 0 before.
  if (show.rigDrawings.sheets.length === 0) show.rigDrawings.sheets.push(createDemoSheet(show));
  ensureTrussSceneObject(show, location);
  return show;
}
