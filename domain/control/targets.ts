/*
 * Answers questions about target ids, sorts targets for lists, and brings the ids in older
 * mappings up to date. There are two separate migrations: one moves "ui:" ids to attributes or
 * workspaces by label and prefix, the other looks items up in the show and names them by number.
 * Both hand back the same mapping object when nothing fits, and a changed copy otherwise. New ids
 * for attributes and items are built with writeTarget, so their spelling stays with the table of
 * forms.
 */
import { memoised } from '../core/identity';
import { isRecord } from '../core/maps';
import { workspaceIds } from '../layout/panel-kinds';
import type { MidiMapping } from '../records/control';
import type { Attribute, Personality } from '../records/fixture-types';
import type { PaletteType } from '../records/palettes';
import type { Show } from '../records/show';
import { paletteTypes } from '../show/items';
import { readTarget, writeTarget } from './target-forms';

export const SELECTED_CONTROL = writeTarget('ui:selected-control:value');

export function isPlaybackSelectTarget(targetId: string): boolean {
  // An id that can't be read gives undefined here, so the answer is false rather than an error.
  return readTarget(targetId)?.form === 'playback:<id>:select';
}

export function isPaletteRecallTarget(targetId: string): boolean {
  return readTarget(targetId)?.form === 'palette:<type>:<number>:recall';
}

export function isSelectOrRecallTarget(targetId: string): boolean {
  return isPlaybackSelectTarget(targetId) || isPaletteRecallTarget(targetId);
}

/** A fader of the controller is free for whatever was touched last. */
export const movesSelectedControl = memoised((mappings: readonly MidiMapping[]) =>
  mappings.some(({ targetId }) => targetId === SELECTED_CONTROL),
);

/** The part of a generated target id that a label gives. */
export function slugifyControlLabel(label: string): string {
  // A whole run of other characters becomes one hyphen, so there is at most one to take off at
  // each end: "Fade Time (s)" gives "fade-time-s-", then "fade-time-s". A label without a Latin
  // letter or digit ends as "control".
  const slug = label.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  return slug.replace(/^-|-$/g, '').slice(0, 80) || 'control';
}

interface ListedTarget {
  targetId: string;
  label: string;
}

/** Palettes in the order of their types and numbers, everything else by what it is called. */
export function compareControllableTargets(a: ListedTarget, b: ListedTarget): number {
  const paletteA = paletteOf(a.targetId);
  const paletteB = paletteOf(b.targetId);
  // Each difference of 0 passes on to the next test, so number 2 comes before 10 within a type.
  // Unless both are palettes this is undefined, and the labels decide.
  const byPalette =
    paletteA &&
    paletteB &&
    (paletteA.rank - paletteB.rank || paletteA.type.localeCompare(paletteB.type) || paletteA.number - paletteB.number);
  return byPalette || a.label.localeCompare(b.label) || a.targetId.localeCompare(b.targetId);
}

function paletteOf(targetId: string): { type: string; rank: number; number: number } | undefined {
  const [, type, number] = /^palette:([^:]+):(\d+):/.exec(targetId) ?? [];
  if (type === undefined) return undefined;
  // Types that are no longer listed share the rank after the last one; the comparison then orders
  // them by their names.
  const place = paletteTypes.indexOf(type as PaletteType);
  return { type, rank: place < 0 ? paletteTypes.length : place, number: Number(number) };
}

/** Controls of the screen moved when the drawer and the panels came to share their workspaces. */
export function migrateLegacyUiTarget(mapping: MidiMapping, personalities: readonly Personality[]): MidiMapping {
  if (!mapping.targetId.startsWith('ui:')) return mapping;
  // The label goes first, because an attribute's key is known by its label wherever it stood on
  // the screen.
  const targetId = attributeTarget(mapping.targetLabel, personalities) ?? workspaceTarget(mapping.targetId);
  return targetId === undefined ? mapping : { ...mapping, targetId };
}

function attributeTarget(targetLabel: string, personalities: readonly Personality[]): string | undefined {
  const label = targetLabel.trim().toLowerCase();
  // Spares collecting all attributes for labels that can't match.
  if (!/ (?:maximum|minimum)$|^reset /.test(label)) return undefined;
  const names = new Map<string, string>();
  for (const personality of personalities) {
    // Personalities share keys, so each key stands once, with the name that was read last.
    for (const attribute of attributesOf(personality)) names.set(attribute.key, String(attribute.name).toLowerCase());
  }
  for (const [key, name] of names) {
    const target = (action: 'max' | 'min' | 'reset') => writeTarget('attribute:<key>:<action>', { key, action });
    // The whole label must match: "Pan Maximum" becomes "attribute:pan:max" where the key is
    // "pan".
    if (label === `${name} maximum`) return target('max');
    if (label === `${name} minimum`) return target('min');
    if (label === `reset ${name}`) return target('reset');
  }
  return undefined;
}

function attributesOf(personality: Personality): Attribute[] {
  return [personality, ...(personality.segments ?? [])].flatMap(({ attributes }) => attributes ?? []);
}

function workspaceTarget(targetId: string): string | undefined {
  for (const id of workspaceIds) {
    const drawer = `ui:drawer-${id}:`;
    if (targetId.startsWith(drawer)) return `ui:workspace-${id}:${targetId.slice(drawer.length)}`;
    // What stands between "window-" and the workspace's id is dropped; the rest after the last
    // such match is kept.
    const panel = `-${id}:`;
    if (targetId.startsWith('ui:window-') && targetId.includes(panel)) {
      return `ui:workspace-${id}:${targetId.slice(targetId.lastIndexOf(panel) + panel.length)}`;
    }
    const scope = `ui:${id}:`;
    // Just these two are also moved from a scope without a prefix: "ui:effects:" becomes
    // "ui:workspace-effects:".
    if ((id === 'effects' || id === 'midi-mapping') && targetId.startsWith(scope)) {
      return `ui:workspace-${id}:${targetId.slice(scope.length)}`;
    }
  }
  return undefined;
}

type TargetedItems = Pick<Show, 'playbacks' | 'fixtures' | 'groups' | 'palettes'>;

/**
 * Older mappings name items by their ids; now the numbers that the operator sees hold, which follow the active page.
 * The stored palettes are those before loading renumbered them.
 */
export function migrateMappingTarget(
  mapping: MidiMapping,
  show: TargetedItems,
  storedPalettes: readonly unknown[] = show.palettes,
): MidiMapping {
  const targetId = migratedTargetId(mapping, show, storedPalettes);
  if (targetId === undefined || targetId === mapping.targetId) return mapping;
  // The name and the label are replaced by the new id as well.
  return { ...mapping, targetId, name: targetId, targetLabel: targetId };
}

const handleKeys = ['level', 'flash', 'timed-flash'] as const;

function migratedTargetId(
  { targetId, targetLabel }: MidiMapping,
  show: TargetedItems,
  storedPalettes: readonly unknown[],
): string | undefined {
  // \w takes no hyphen, so "playback-handle:3:level" doesn't match and isn't migrated again.
  // Palette ids with a type have four parts and don't match either; they are dealt with at the
  // end.
  const [, kind, id, action] = /^(\w+):([^:]+):([\w-]+)$/.exec(targetId) ?? [];
  // Finding the action in the list narrows its type, so the id built below is known to be a valid
  // form.
  const handleKey = handleKeys.find((key) => key === action);
  if (kind === 'playback' && handleKey) {
    // The target picker offers single playbacks too, of any page. Its labels begin so, and they mean just that one.
    const playback = targetLabel.startsWith('Page ') ? undefined : show.playbacks.find((entry) => entry.id === id);
    return playback && writeTarget(`playback-handle:<number>:${handleKey}`, { number: playback.handleNumber });
  }
  if (kind === 'fixture' && action === 'select') {
    const fixture = show.fixtures.find((entry) => entry.id === id);
    return fixture && writeTarget('fixture:<number>:select', { number: fixture.fixtureNumber });
  }
  if (kind === 'group' && action === 'select') {
    const group = show.groups.find((entry) => entry.id === id);
    // The group itself serves as the parameters: writeTarget takes just the number that the form
    // names.
    return group && writeTarget('group:<number>:select', group);
  }
  if (kind === 'palette' && action === 'recall') return recallOf(id, show);

  const [, type, number] = /^palette:(gobo|focus):(\d+):recall$/.exec(targetId) ?? [];
  // Goes from the old number to the palette's id, and from there to its present number. If focus 3
  // was stored with an id that now has number 5, the result is "palette:focus:5:recall". Without a
  // match above, the number is NaN, which equals nothing.
  const stored = storedPalettes.find(
    (entry) => isRecord(entry) && entry.type === type && Number(entry.number) === Number(number),
  );
  return isRecord(stored) ? recallOf(stored.id, show) : undefined;
}

function recallOf(paletteId: unknown, show: TargetedItems): string | undefined {
  const palette = show.palettes.find((entry) => entry.id === paletteId);
  return palette && writeTarget('palette:<type>:<number>:recall', palette);
}
