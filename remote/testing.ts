import type { MavrinStateSnapshot, RemoteAttribute, RemoteFixture, RemotePlayback } from '../domain/remote/snapshot';
import type { Choices } from './choices';
import type { Child, Piece } from './dom/pieces';
import { piecesOf, textOf } from './dom/pieces';
import { emptyShow } from './pages/empty-show';
import type { View } from './pages/view';

// Small shows for tests, and what a view makes of them.

export const fixture = (fixtureNumber: number, fields: Partial<RemoteFixture> = {}): RemoteFixture => ({
  id: `f${fixtureNumber}`,
  fixtureNumber,
  name: `Lamp ${fixtureNumber}`,
  manufacturer: 'Acme',
  model: 'Spot',
  mode: 'Basic',
  universe: 1,
  address: 1,
  selected: false,
  groupNames: [],
  dmxChannelCount: 1,
  dmxBreaks: {},
  dmxBreakFootprints: { 1: 1 },
  fixtureMacros: [],
  runningFixtureMacro: null,
  value: 0,
  attributeValues: {},
  hasPosition: false,
  swapPanTilt: false,
  fixtureFrozen: false,
  attributeOptions: {},
  typeColour: '#ffffff',
  locationName: 'Unassigned',
  trussChordName: '',
  selectedSegmentIds: [],
  wholeFixtureSelected: false,
  cellLayoutBounds: { minX: 0, minY: 0, width: 0, height: 0 },
  segments: [],
  ...fields,
});

export const attribute = (key: string, fields: Partial<RemoteAttribute> = {}): RemoteAttribute => ({
  key,
  name: '',
  group: 'intensity',
  bank: 'dimmer',
  value: 0,
  mixed: false,
  programmed: false,
  defaultValue: 0,
  min: 0,
  max: 100,
  presets: [],
  channelFunctions: [],
  ...fields,
});

export const playback = (handleNumber: number, fields: Partial<RemotePlayback> = {}): RemotePlayback => ({
  id: `p${handleNumber}`,
  handleNumber,
  label: `Handle ${handleNumber}`,
  colour: '#ffffff',
  assignedType: 'cue',
  pageId: 'one',
  locked: false,
  hideButtonText: false,
  level: 0,
  active: false,
  ...fields,
});

const choices: Choices = {
  page: 'patch',
  collapsed: [],
  dmxUniverse: 0,
  playbackPage: '',
  attributeBank: 'dimmer',
  functions: {},
  fine: {},
  fineCentres: {},
};

export function view(show: Partial<MavrinStateSnapshot>, chosen: Partial<Choices> = {}): View {
  return { show: { ...emptyShow, ...show }, choices: { ...choices, ...chosen }, others: [], choose() {}, keep() {} };
}

/** All pieces of a page, from the outside in. */
export function allPieces(content: Child): Piece[] {
  return piecesOf([content]).flatMap((piece) => [piece, ...allPieces(piece.children)]);
}

export const textsOf = (content: Child, tag: string): string[] =>
  allPieces(content).flatMap((piece) => (piece.tag === tag ? textOf(piece) : []));

/** The control whose text or name this is. */
export function controlOf(content: Child, name: string): Piece {
  const found = allPieces(content).find(
    (piece) => piece.control && (textOf(piece) === name || piece.attributes['aria-label'] === name),
  );
  if (!found) throw new Error(`The page has no "${name}"`);
  return found;
}
