/*
 * Builds the list of targets that a controller can be mapped to, in groups for the picker. The add
 * functions fill one TargetList in turn, and mappings whose target is not found there are appended
 * at the end, so that they can still be shown. Ordinary targets are made at once, while a
 * FixtureGroup makes those of its fixture when its options are first read. Counting, searching and
 * looking up a target are therefore arranged so that they leave the other fixtures' options alone.
 */
import { memoised } from '../core/identity';
import { labelFromCamelCase } from '../core/text';
import { effectLibrary } from '../effects/library';
import { attributeFamilyLabels } from '../fixtures/attributes';
import { panelTitles, workspaceIds } from '../layout/panel-kinds';
import { playbackAssignmentLabel } from '../playback/contents';
import { executorName } from '../playback/executors';
import { masterDisplayName, masterMaximumLevel, masterTypeNames, masterTypes } from '../playback/masters';
import { attributeBank, attributeBanks, fixtureAttributes } from '../programmer/attribute-banks';
import type { ControllableTarget, MidiMapping, TargetKind } from '../records/control';
import type { Attribute } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { paletteTypes } from '../show/items';
import { byId } from '../show/show-index';
import { type RestOfTarget, readTarget, type TargetForm, targetForms, writeTarget } from './target-forms';

// Everything that a controller can drive in a show, as the picker of targets offers it.

export interface CatalogueTarget extends ControllableTarget {
  group: string;
  subgroup?: string;
  /** The way to it in the picker, itself at the end. */
  path: readonly string[];
}

export interface TargetGroup {
  label: string;
  /** How many there are. */
  count: number;
  /** The way to all of them, when it is the same. */
  path: readonly string[];
  /**
   * Reading this can make the targets of a whole fixture. Use count or searchText where these are
   * enough.
   */
  readonly options: readonly CatalogueTarget[];
  /** Path, label and id of each, in small letters, each in a line of its own. */
  readonly searchText: string;
}

/**
 * The catalogue of a show. The first target with an id counts. A big rig has a hundred thousand of them, most of them
 * attributes of single fixtures, and nobody looks at more than a few: a group makes its targets when they are asked for.
 */
export function buildControllableTargets(show: Show, mappings: readonly MidiMapping[]): TargetGroup[] {
  // The order of these calls is the order of the groups, and decides which target wins when two
  // have the same id.
  const list = new TargetList();
  addDesk(list);
  addItems(list, show);
  addAttributes(list, show);
  addPlaybacks(list, show);
  addEffects(list, show);
  // Taken before the loop and not renewed in it, so that the lookup table made for this array
  // serves all mappings. A missing target that is mapped twice is caught by the list itself.
  const groups = list.groups();
  for (const { targetId, targetLabel, targetKind, controlMin, controlMax } of mappings) {
    if (findTarget(groups, targetId)) continue;
    const label = targetLabel || targetId;
    const group = 'Current mappings';
    const kind = targetKind as TargetKind;
    list.add({ id: targetId, label, kind, controlMin, controlMax, group, path: [group, label] });
  }
  return list.groups();
}

/**
 * Made once for a list of groups. Fixtures are entered by id only, since reading their options
 * here would make all their targets.
 */
const eagerTargets = memoised((groups: readonly TargetGroup[]) => {
  const targets = new Map<string, CatalogueTarget>();
  const fixtures = new Map<string, TargetGroup>();
  for (const group of groups) {
    if (group instanceof FixtureGroup) fixtures.set(group.fixture.id, group);
    else for (const target of group.options) targets.set(target.id, target);
  }
  return { targets, fixtures };
});

/** What the catalogue says of a target. */
export function findTarget(groups: readonly TargetGroup[], id: string): CatalogueTarget | undefined {
  const { targets, fixtures } = eagerTargets(groups);
  // Other ids cannot belong to a FixtureGroup, so the table answers for them.
  if (!id.startsWith('fixture-attribute:')) return targets.get(id);
  const target = readTarget(id);
  const group = target && 'id' in target.parameters ? fixtures.get(target.parameters.id) : undefined;
  // Opens the group of this one fixture. The table is the fallback for a mapped attribute whose
  // fixture or attribute is gone, which stands under "Current mappings".
  return group?.options.find((option) => option.id === id) ?? targets.get(id);
}

type Place = readonly [group: string, subgroup?: string];

/**
 * What a target has different from the usual. Anything left out comes from the row of its form or
 * from its place and label.
 */
interface Details {
  path?: readonly string[];
  kind?: TargetKind;
  range?: readonly [min: number, max: number];
}

/** `makeTarget(['Safety', 'Output'], 'Blackout', {}, 'safety:blackout')` */
function makeTarget<Form extends TargetForm>(
  [group, subgroup]: Place,
  label: string,
  details: Details,
  form: Form,
  ...parameters: RestOfTarget<Form>
): CatalogueTarget {
  const row = targetForms[form];
  // The caller's range goes first, then that of the form, then 0 to 100. A speed master thus
  // brings its own maximum, while Blackout leaves the choice to its form.
  const [controlMin, controlMax] = details.range ?? row.range ?? [0, 100];
  // Without a path of its own, a target is found under group, subgroup and label, with empty parts
  // left out: Blackout gets Safety, Output, Blackout, and a workspace has two steps.
  return {
    id: writeTarget(form, ...parameters),
    label,
    kind: details.kind ?? row.kind ?? 'button',
    controlMin,
    controlMax,
    group,
    ...(subgroup && { subgroup }),
    path: details.path ?? [group, subgroup ?? '', label].map((part) => part.trim()).filter(Boolean),
  };
}

/** As `searchText` has it. */
export const searchTextOf = ({ path, label, id }: CatalogueTarget) => `${path.join(' ')} ${label} ${id}`.toLowerCase();

/**
 * A group whose targets are made at once. Its path is empty because its targets may lie in
 * different places: a group of palettes has another path for each number.
 */
class ListedGroup implements TargetGroup {
  readonly path = [];
  readonly options: CatalogueTarget[] = [];
  constructor(readonly label: string) {}
  /**
   * Computed when asked for, as the list goes on adding targets after the group is made.
   */
  get count() {
    return this.options.length;
  }
  /**
   * Line n belongs to option n, in a FixtureGroup as well, so a line that matches leads to its
   * target.
   */
  get searchText() {
    return this.options.map(searchTextOf).join('\n');
  }
}

/**
 * Collects groups in the order in which they first appear, and keeps ids unique among the targets
 * given to add.
 */
class TargetList {
  /**
   * Listed groups are kept by label, fixtures by a key with their id.
   */
  private readonly all = new Map<string, ListedGroup | FixtureGroup>();
  /**
   * Holds no attributes of single fixtures, because these do not exist yet while the list is
   * filled.
   */
  private readonly ids = new Set<string>();

  groups(): TargetGroup[] {
    return [...this.all.values()];
  }

  add(target: CatalogueTarget): void {
    // The first one stays. A second fixture with the same number, for example, gets no selection
    // target of its own.
    if (this.ids.has(target.id)) return;
    this.ids.add(target.id);
    // Targets that share group and subgroup meet in one group even when they are added at
    // different times.
    const label = target.subgroup ? `${target.group} / ${target.subgroup}` : target.group;
    const known = this.all.get(label);
    const group = known instanceof ListedGroup ? known : new ListedGroup(label);
    this.all.set(label, group);
    group.options.push(target);
  }

  addFixture(group: FixtureGroup): void {
    // Keyed by id and not by label, so that two fixtures with the same number and name both keep
    // their group.
    this.all.set(`fixture ${group.fixture.id}`, group);
  }

  /**
   * The parameters are typed by the form, so a form with a placeholder cannot be used without its
   * value.
   */
  put<Form extends TargetForm>(place: Place, label: string, details: Details, form: Form, ...rest: RestOfTarget<Form>) {
    this.add(makeTarget(place, label, details, form, ...rest));
  }
}

/**
 * Adds what does not depend on the content of the show, so these targets are offered even for an
 * empty one.
 */
function addDesk(list: TargetList): void {
  list.put(['Selected'], 'Selected Control', {}, 'ui:selected-control:value');

  const modes: Place = ['Global', 'Modes'];
  list.put(modes, 'Record', {}, 'global:<mode>', { mode: 'record' });
  list.put(modes, 'Edit', {}, 'global:<mode>', { mode: 'edit' });
  list.put(modes, 'Move', {}, 'global:<mode>', { mode: 'move' });
  list.put(modes, 'Delete', {}, 'global:<mode>', { mode: 'delete' });
  list.put(modes, 'Latch mode', {}, 'global:latch');
  const actions: Place = ['Global', 'Actions'];
  list.put(actions, 'Confirm mode', {}, 'global:confirm');
  list.put(actions, 'Cancel mode', {}, 'global:cancel');
  list.put(actions, 'Clear', {}, 'global:clear');
  list.put(actions, 'Locate selected fixtures', {}, 'global:locate');
  const timing: Place = ['Global', 'Timing'];
  list.put(timing, 'Global palette fade time', {}, 'global:fade-time');
  list.put(timing, 'Global palette overlap', {}, 'global:fixture-offset');
  list.put(timing, 'Global palette overlap direction', {}, 'global:overlap-direction');

  list.put(['Safety', 'Output'], 'Blackout', {}, 'safety:blackout');
  list.put(['Safety', 'Output'], 'Freeze output', {}, 'safety:freeze');

  list.put(['Workspaces'], 'Show', {}, 'workspace:<id>', { id: 'show' });
  // A workspace without a title is listed under its id.
  for (const id of workspaceIds) list.put(['Workspaces'], panelTitles.get(id) ?? id, {}, 'workspace:<id>', { id });
}

/**
 * toSorted copies, which leaves the order of the items in the show as it is.
 */
const inOrder = <Item extends { number: number }>(items: readonly Item[]) =>
  items.toSorted((a, b) => a.number - b.number);

const fixturesInOrder = (fixtures: readonly Fixture[]) =>
  fixtures.toSorted((a, b) => a.fixtureNumber - b.fixtureNumber);

function addItems(list: TargetList, show: Show): void {
  // The id holds the number and not the fixture's own id, so a mapping follows the number when
  // another fixture takes it over. Groups and palettes work the same way.
  for (const { fixtureNumber: number, name } of fixturesInOrder(show.fixtures)) {
    const path = ['Fixtures', 'Selection', `${number}`, name];
    list.put(['Fixtures', 'Selection'], `${number}.${name}`, { path }, 'fixture:<number>:select', { number });
  }
  for (const { number, name } of inOrder(show.groups)) {
    const path = ['Groups', 'Selection', `${number}`, name];
    list.put(['Groups', 'Selection'], `${number} ${name}`, { path }, 'group:<number>:select', { number });
  }

  // The known types come first, in their fixed order, followed by types that occur only in this
  // show. The Set drops repeated ones.
  const types = new Set([...paletteTypes, ...show.palettes.map(({ type }) => type)]);
  for (const type of types) {
    const typeLabel = labelFromCamelCase(type);
    for (const { number, name } of inOrder(show.palettes.filter((palette) => palette.type === type))) {
      const path = ['Palettes', typeLabel, `${number}`, name];
      const parameters = { type, number };
      list.put(['Palettes', typeLabel], `${number} ${name}`, { path }, 'palette:<type>:<number>:recall', parameters);
    }
  }

  for (const masterType of masterTypes) {
    const typeName = masterTypeNames[masterType];
    // Names of the masters that the show has, by number. Numbers missing here get a standard name
    // below.
    const names = new Map(
      show.masters.filter(({ type }) => type === masterType).map(({ number, name }) => [number, name]),
    );
    // With a master 60 in the show the list runs from 1 to 60, and without one beyond 48 it ends
    // at 48. Spreading no names at all is fine, since MASTERS is among the arguments.
    const last = Math.max(MASTERS, ...names.keys());
    for (let number = 1; number <= last; number += 1) {
      const name = names.get(number) ?? masterDisplayName(masterType, number);
      // Only the label has the small letter: "Speed master 60 Fast level" is found under "Speed
      // Masters".
      const label = `${typeName.replace('Master', 'master')} ${number} ${name} level`;
      const path = ['Masters', `${typeName}s`, `${number}`, name, 'Level'];
      const range = [0, masterMaximumLevel(masterType)] as const;
      const parameters = { masterType, number };
      list.put(['Masters', `${typeName}s`], label, { path, range }, 'master:<masterType>:<number>:level', parameters);
    }
  }
}

/** So many of each type are offered, whether there is one or not. */
const MASTERS = 48;

type AttributeAction = 'value' | 'clear' | 'min' | 'max' | 'centre' | 'reset';

/**
 * The order here is the order in the picker. Each entry has its word in the id, its name as the
 * last step of the path, and the label made from the attribute's name.
 */
const attributeActions: readonly [action: AttributeAction, name: string, label: (name: string) => string][] = [
  ['value', 'Value', (name) => `${name} value`],
  ['clear', 'Clear', (name) => `Clear ${name}`],
  ['min', 'Minimum', (name) => `${name} minimum`],
  ['max', 'Maximum', (name) => `${name} maximum`],
  ['centre', 'Centre', (name) => `${name} centre`],
  ['reset', 'Reset', (name) => `Reset ${name}`],
];

/** What can be done with these attributes, whichever fixtures it is done to. */
function actionsOf(attributes: readonly Attribute[]) {
  // Holds all that is the same for every fixture with these attributes, so that one result can
  // serve many fixtures. Pan gives six entries and an attribute other than pan or tilt five, as it
  // has no centre.
  return attributes.flatMap((attribute) => {
    const { key, min, max } = attribute;
    // An empty name counts as missing too, and the key is then turned into words.
    const name = attribute.name || labelFromCamelCase(key);
    const bank = attributeFamilyLabels[attributeBank(attribute)];
    return attributeActions
      .filter(([action]) => action !== 'centre' || key === 'pan' || key === 'tilt')
      .map(([action, actionName, labelOf]) => ({
        key,
        action,
        label: labelOf(name),
        way: [bank, name, actionName] as const,
        range: action === 'value' ? ([min, max] as const) : undefined,
      }));
  });
}

/** Stand in for the name and the id of a fixture where a text is made for all of its type. */
const ANY_NAME = '\u0001';
/**
 * Control characters are used because they are not expected in a name or an id, and are left alone
 * when the text is put in small letters.
 */
const ANY_ID = '\u0002';

type Actions = ReturnType<typeof actionsOf>;

/**
 * Used for real fixtures and, with the two placeholders, for the text of a type. Both therefore
 * have the same wording and order.
 */
function fixtureTargets(fixtureLabel: string, id: string, actions: Actions): CatalogueTarget[] {
  const place: Place = ['Attributes', fixtureLabel];
  return actions.map(({ key, action, label, way, range }) => {
    const details = { path: ['Attributes', fixtureLabel, ...way], range };
    // The value has a form of its own, so makeTarget looks up kind and range in another row than
    // for the other actions.
    return action === 'value'
      ? makeTarget(place, label, details, 'fixture-attribute:<id>:<key>:value', { id, key })
      : makeTarget(place, label, details, 'fixture-attribute:<id>:<key>:<action>', { id, key, action });
  });
}

/** Where the name and the id of a fixture are to be put in: each line has one of both. */
const typeSearchText = memoised((actions: Actions) =>
  fixtureTargets(ANY_NAME, ANY_ID, actions)
    .map((target) => `${searchTextOf(target)}\n`)
    .join('')
    .split(ANY_NAME)
    .map((part) => part.split(ANY_ID)),
);

/** The attributes of one fixture. */
class FixtureGroup implements TargetGroup {
  readonly path: readonly string[];
  private readonly name: string;
  /**
   * Filled at the first use and kept. Building the catalogue again makes new groups, which is how
   * a renamed fixture gets its new texts.
   */
  private made: readonly CatalogueTarget[] | undefined;
  private text: string | undefined;

  constructor(
    readonly fixture: Fixture,
    private readonly actions: Actions,
  ) {
    // The same form as in the selection targets, such as "1.MAC Viper 1".
    this.name = `${fixture.fixtureNumber}.${fixture.name}`;
    this.path = ['Attributes', this.name];
  }
  get label() {
    return this.path.join(' / ');
  }
  /**
   * Each action becomes exactly one target, so the number is known without making them.
   */
  get count() {
    return this.actions.length;
  }
  /**
   * The same array comes back each time, so its targets can be compared by identity.
   */
  get options() {
    this.made ??= fixtureTargets(this.name, this.fixture.id, this.actions);
    return this.made;
  }
  get searchText() {
    // Small letters, as searchTextOf makes them for listed targets. The text of the type is in
    // small letters already.
    const name = this.name.toLowerCase();
    const id = this.fixture.id.toLowerCase();
    // Splitting by name and then by id is undone in reverse: the id joins the pieces within a
    // part, then the name joins the parts. For "attributes NAME pan ID" the parts are "attributes
    // " and " pan " with an empty piece after it.
    this.text ??= typeSearchText(this.actions)
      .map((part) => part.join(id))
      .join(name);
    return this.text;
  }
}

/**
 * Adds banks, editor controls and highlight first, then the attributes of selected and of all
 * fixtures, and at last one lazy group for each fixture.
 */
function addAttributes(list: TargetList, show: Show): void {
  for (const bank of attributeBanks) {
    list.put(['Attributes', 'Banks'], attributeFamilyLabels[bank], {}, 'attribute-bank:<bank>', { bank });
  }
  // These stand for places on the editor's active page and not for particular attributes, so they
  // do not depend on the show.
  for (let number = 1; number <= 16; number += 1) {
    const path = ['Attribute Editor', 'Active page', `Control ${number}`];
    const place: Place = ['Attribute Editor', 'Active page controls'];
    list.put(place, `Control ${number}`, { path }, 'attribute-editor:control:<number>', { number });
  }
  list.put(['Attributes', 'Position'], 'Position Fan', {}, 'attribute:position:fan');
  const highlight: Place = ['Attributes', 'Highlight'];
  list.put(highlight, 'Highlight', {}, 'attribute:highlight:toggle');
  const step = 'attribute:highlight:<direction>';
  list.put(highlight, 'Previous highlighted fixture', {}, step, { direction: 'previous' });
  list.put(highlight, 'Next highlighted fixture', {}, step, { direction: 'next' });

  // The constant type keeps the two words exact. As plain strings they would not make a valid form
  // name below.
  for (const scope of ['selected', 'all'] as const) {
    // Goes by the selection at the time of building, so the catalogue has to be built again for a
    // changed selection.
    const fixtures = scope === 'all' ? show.fixtures : show.fixtures.filter(({ selected }) => selected);
    const subgroup = scope === 'all' ? 'All fixtures' : 'Selected fixtures';
    const place: Place = ['Attributes', subgroup];
    for (const { key, action, label, way, range } of actionsOf(fixtureAttributes(show.personalities, fixtures))) {
      const details = { path: ['Attributes', subgroup, ...way], range };
      if (action === 'value') list.put(place, label, details, `${scope}-fixture-attribute:<key>:value`, { key });
      else list.put(place, label, details, `${scope}-fixture-attribute:<key>:<action>`, { key, action });
    }
  }

  // One set of actions for each personality, taken from its first fixture by number. Sharing the
  // very same array also lets the search text be made once for the whole type.
  const types = new Map<string, Actions>();
  for (const fixture of fixturesInOrder(show.fixtures)) {
    const { personalityId } = fixture;
    const actions = types.get(personalityId) ?? actionsOf(fixtureAttributes(show.personalities, [fixture]));
    types.set(personalityId, actions);
    // Costs little even in a big rig, as the group holds only references until someone reads its
    // options or text.
    list.addFixture(new FixtureGroup(fixture, actions));
  }
}

/**
 * Offers playbacks in two ways: by handle, which means whatever the active page has there, and by
 * id, which stays with one playback. Executors follow in a group of their own.
 */
function addPlaybacks(list: TargetList, show: Show): void {
  const pages = inOrder(show.playbackPages);
  const turn = 'playback-page:<direction>';
  const navigation = ['Playback Page', 'Navigation'];
  const pagePlace: Place = ['Playbacks', 'Pages'];
  list.put(pagePlace, 'Previous playback page', { path: [...navigation, 'Previous'] }, turn, { direction: 'previous' });
  list.put(pagePlace, 'Next playback page', { path: [...navigation, 'Next'] }, turn, { direction: 'next' });
  // The id of the page goes into the target, so its mapping stays with the page when the number or
  // name changes.
  for (const { id, number, name } of pages) {
    const path = ['Playback Page', `${number}`, name];
    list.put(pagePlace, `${number} ${name}`, { path }, 'playback-page:<id>:select', { id });
  }

  // Handles of all pages together, each number once, since the same handle serves whichever page
  // is active.
  const handles = new Set(show.playbacks.map(({ handleNumber }) => handleNumber));
  // Compares as numbers, because the default order would put 10 before 9.
  for (const number of [...handles].sort((a, b) => a - b)) {
    const place: Place = ['Playbacks', 'Active page handles'];
    const at = (key: string) => ({ path: ['Playback-Handle', `${number}`, key] });
    const handle = `Handle ${number}`;
    list.put(place, `${handle} level`, at('Level'), 'playback-handle:<number>:level', { number });
    list.put(place, `${handle} flash / go`, at('Flash'), 'playback-handle:<number>:flash', { number });
    const timed = `${handle} timed flash / go back`;
    list.put(place, timed, at('Timed Flash'), 'playback-handle:<number>:timed-flash', { number });
  }

  const pageOf = byId(show.playbackPages);
  const place: Place = ['Playbacks', 'Specific playbacks'];
  // A playback whose page is not found has no number here. It sorts as page 999 and is shown as
  // "Page ?".
  const numbered = show.playbacks.map((playback) => ({ playback, page: pageOf.get(playback.pageId)?.number }));
  numbered.sort((a, b) => (a.page ?? 999) - (b.page ?? 999) || a.playback.handleNumber - b.playback.handleNumber);
  for (const { playback, page = '?' } of numbered) {
    const { id, handleNumber, assignedType } = playback;
    // Loading a show knows by "Page " that the mapping means this one playback.
    const name = `Page ${page} handle ${handleNumber} ${playbackAssignmentLabel(show, playback)}`;
    const at = (key: string) => ({ path: ['Playback', `Page ${page}`, `Handle ${handleNumber}`, key] });
    list.put(place, `Select ${name}`, at('Select'), 'playback:<id>:select', { id });
    // An empty playback can only be selected. One with content gets five targets, and one with a
    // cue list seven.
    if (assignedType === 'empty') continue;
    list.put(place, `${name} level`, at('Level'), 'playback:<id>:level', { id });
    list.put(place, `${name} flash`, at('Flash'), 'playback:<id>:flash', { id });
    list.put(place, `${name} timed flash`, at('Timed Flash'), 'playback:<id>:timed-flash', { id });
    list.put(place, `Release ${name}`, at('Release'), 'playback:<id>:release', { id });
    if (assignedType !== 'cue-list') continue;
    list.put(place, `${name} go`, at('Go'), 'playback:<id>:go', { id });
    list.put(place, `${name} go back`, at('Go Back'), 'playback:<id>:go-back', { id });
  }

  // Looked up by id once for all executors, instead of searching the playbacks for each.
  const playbacks = byId(show.playbacks);
  for (const executor of inOrder(show.executors)) {
    const { number, action, playbackId } = executor;
    const playback = playbacks.get(playbackId);
    // Without a name of its own, an executor is called after what its playback holds. With
    // neither, only the number is left, and the path drops the space after it.
    const label = `${number} ${executorName(show, executor) || (playback ? playbackAssignmentLabel(show, playback) : '')}`;
    // Depends on the single executor, so it is given here and goes before the kind of the form.
    const kind = action === 'flash' ? 'range' : 'button';
    list.put(['Executors'], label, { kind }, 'executor:<number>:fire', { number });
  }
}

/**
 * Adds effects, macros and the pixel mapper. Library entries start an effect from its definition,
 * while the running ones are addressed by the id that the effect has in the show.
 */
function addEffects(list: TargetList, show: Show): void {
  list.put(['Effects', 'Actions'], 'New effect', {}, 'effects:new');
  list.put(['Effects', 'Actions'], 'Global effect tap tempo', {}, 'effects:global-tap');
  for (const { id, name } of effectLibrary) {
    list.put(['Effects', 'Library'], `Start ${name}`, {}, 'effect-definition:<id>:start', { id });
  }
  const running: Place = ['Effects', 'Running effects'];
  for (const { id, name, enabled } of show.effects) {
    // The label says what a press would do now, so it changes with the effect. The id does not,
    // which keeps the mapping in place.
    list.put(running, `${enabled ? 'Pause' : 'Play'} ${name}`, {}, 'effect:<id>:play-pause', { id });
    list.put(running, `Restart ${name}`, {}, 'effect:<id>:restart', { id });
    list.put(running, `Remove ${name}`, {}, 'effect:<id>:remove', { id });
  }
  // Sorted and shown by number, but addressed by id, so a mapping stays with its macro when that
  // is renumbered.
  for (const { id, number, name } of inOrder(show.macros)) {
    const path = ['Macros', `${number}`, name, 'Run'];
    list.put(['Macros'], `${number} ${name}`, { path }, 'macro:<id>:run', { id });
  }
  list.put(['Pixel Mapper', 'Transport'], 'Pixel mapper BPM', {}, 'pixel-mapper:bpm');
  list.put(['Pixel Mapper', 'Transport'], 'Pixel mapper global tap tempo', {}, 'pixel-mapper:global-tap');
}
