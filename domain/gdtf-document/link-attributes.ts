import { geometryKinds } from './child-rules';

/** Whatever is called by its name wherever it stands; links to it are in an attribute of the same name. */
const kinds = [
  'Model',
  'Feature',
  'ActivationGroup',
  'Attribute',
  'Wheel',
  'Emitter',
  'Filter',
  'ColorSpace',
  'Gamut',
  'DMXProfile',
  'DMXMode',
  'SubPhysicalUnit',
] as const;

/** What attributes may name. Channels and functions are those of the same DMX mode. */
export type LinkList = (typeof kinds)[number] | 'Geometry' | 'channels' | 'functions' | 'channels and functions';

const ownLists = kinds.map((kind): [string, LinkList] => [kind, kind]);

export const linkAttributes: ReadonlyMap<string, LinkList> = new Map<string, LinkList>([
  ...ownLists,
  ['Geometry', 'Geometry'],
  ['LinkedGeometry', 'Geometry'],
  ['ToWiringObject', 'Geometry'],
  ['MainAttribute', 'Attribute'],
  ['EmitterSpectrum', 'Emitter'],
  ['DMXChannel', 'channels'],
  ['Master', 'channels'],
  ['ModeMaster', 'channels and functions'],
  ['InitialFunction', 'functions'],
  ['ChannelFunction', 'functions'],
  ['Follower', 'functions'],
]);

/** The list in which a node of the kind stands. */
export const listOfKind: ReadonlyMap<string, LinkList> = new Map([
  ...ownLists,
  ...geometryKinds.map((kind): [string, LinkList] => [kind, 'Geometry']),
]);
