import { ownValue } from '../../domain/core/maps';
import { isColourWheel } from '../../domain/fixtures/colour-wheels';
import { highlightValues } from '../../domain/programmer/highlight-values';
import { nameChosen } from '../../domain/remote/choice';
import type { MavrinCommand } from '../../domain/remote/commands';
import type { RemoteFixture } from '../../domain/remote/snapshot';
import type { Finger } from '../dom/control';
import { type Child, h, type Piece, type Props } from '../dom/pieces';
import type { LampsInHand } from '../lamps-in-hand';
import type { View } from './view';

// What several pages are made of.

interface Key extends Props {
  /** A question before it acts. */
  ask?: string;
  /** What it changes on this phone besides. */
  after?(): void;
}

/** A key that asks the desk for something. */
export function key(label: Child, press: MavrinCommand, { ask, after, ...props }: Key = {}): Piece {
  return h('button.key', { ...props, control: { press, ask, after } }, label);
}

export function icon(name: string): Piece {
  return h('svg.icon', { 'aria-hidden': true }, h('use', { href: `#${name}` }));
}

/** A name that is made to fit into two lines. */
export function slotLabel(name: string, number = ''): Piece {
  return h('span.slot-label', { title: number + name }, h('span', number && h('b', number), name));
}

export const fixtureNumber = ({ fixtureNumber }: RemoteFixture) => `${fixtureNumber}.`;
export const fixtureLabel = (fixture: RemoteFixture) => fixtureNumber(fixture) + fixture.name;

/** As most commands about one fixture name it. */
export const ofFixture = ({ id }: RemoteFixture) => ({ fixtureIds: [id], fixtureId: id });

export const selectedFixtures = ({ show }: Pick<View, 'show'>) => show.fixtures.filter(({ selected }) => selected);

/** Those whose attributes are set: the highlighted one alone, else all that are selected. */
export const changedFixtures = (view: Pick<View, 'show'>) =>
  selectedFixtures(view).filter(({ id }) => [null, id].includes(view.show.highlightedFixtureId));

/** Somebody else may have chosen what it takes: whoever presses it sees that before. */
export function locateKey(view: Pick<View, 'show'>): Piece {
  const fixtures = selectedFixtures(view);
  const [first] = fixtures;
  const who = fixtures.length > 1 ? ` ${fixtures.length} Fixtures` : first ? ` ${first.fixtureNumber}` : '';
  // On a ladder there is no Undo.
  const ask = view.show.losesPosition ? `Locate${who} and lose the position that was set?` : undefined;
  const fixtureIds = fixtures.map(({ id }) => id);
  return key(`Locate${who}`, { type: 'fixture.locate', fixtureIds }, { class: { primary: true }, ask });
}

/** Lamps stay as they were set when the selection goes. Here is the way out, and it says what it takes along. */
export function heldWithoutSelection({ show }: Pick<View, 'show'>): Child[] {
  if (show.heldBesides === 0 || selectedFixtures({ show }).length > 0) return [];
  return [
    h('p.held', { key: 'held' }, `The programmer holds ${show.heldBesides} fixture(s).`),
    key('Clear Programmer', { type: 'programmer.clear' }, { key: 'clear', class: { danger: true } }),
  ];
}

/** Lamps that this phone has lit and somebody else has touched. On a ladder that would look like a broken lamp. */
function touchedElsewhere(
  { show, others }: Pick<View, 'show' | 'others'>,
  touched: 'cleared' | 'changed',
): { lamps: RemoteFixture[]; what: string; by: string } | undefined {
  const lightOf = ({ id }: RemoteFixture) => ownValue(show[`${touched}Light`], id);
  const lamps = show.fixtures.filter((fixture) => {
    const light = lightOf(fixture);
    const matters = touched === 'cleared' ? fixture.value === 0 : fixture.selected;
    return light && matters && !others.some(({ id }) => id === light.phone);
  });
  const [first] = lamps;
  if (!first) return undefined;
  const what = lamps.length > 3 ? `${lamps.length} lamps` : `Lamp${lamps.length > 1 ? 's' : ''} ${nameChosen(lamps)}`;
  return { lamps, what: `${what} ${touched}`, by: byWhom(others.find(({ id }) => id === lightOf(first)?.by)) };
}

const byWhom = (phone?: { name: string }) => (phone ? `by ${phone.name}` : 'at the desk');

/** The desk and all phones share one selection: whoever is about to set something sees whose it is. */
export function chosenElsewhere(
  { show, choices, others }: Pick<View, 'show' | 'choices' | 'others'>,
  hand: Pick<LampsInHand, 'areTaken'>,
): string | undefined {
  const chooser = others.find(({ id }) => id === show.choosingPhone);
  const isOwnChoice = show.choosingPhone !== null && !chooser;
  const isShown = choices.page === 'fixtures' || choices.page === 'programmer';
  const fixtures = isShown ? changedFixtures({ show }) : [];
  const areTaken = hand.areTaken(fixtures.length > 0, isOwnChoice || !isShown);
  const touched = touchedElsewhere({ show, others }, 'cleared') ?? touchedElsewhere({ show, others }, 'changed');
  const areOthersChosen = !isOwnChoice && fixtures.some((fixture) => !touched?.lamps.includes(fixture));
  // There is no room for more.
  if (touched && areOthersChosen) return `${touched.what}, ${nameChosen(fixtures)} chosen`;
  if (touched) return `${touched.what} ${touched.by}`;
  if (isOwnChoice || (fixtures.length === 0 && !areTaken)) return undefined;
  const what = areTaken ? 'Selection cleared' : `${nameChosen(fixtures)} chosen`;
  return `${what} ${byWhom(chooser)}`;
}

/** Why these lamps don't do what a phone says. On a ladder it would look like a broken lamp. */
export function deafBecause({ show }: View, fixtures: readonly RemoteFixture[]): string | undefined {
  if (show.freezeOutput) return 'The output is frozen: lamps stay as they are.';
  if (show.blind) return 'The desk is in Blind: lamps stay as they are.';
  if (show.blackout) return 'Blackout is on.';
  if (show.grandMaster === 0) return 'The grand master is at 0%.';
  const unsent = new Set(fixtures.map(({ universe }) => universe).filter((one) => show.unsentUniverses.includes(one)));
  if (unsent.size === 0) return undefined;
  return `The desk does not send universe ${[...unsent].sort((a, b) => a - b).join(', ')}.`;
}

/** Why a lamp doesn't show what is set here. The lit key may have scrolled away. */
export function highlightNote({ availableAttributes, highlightedFixtureId }: View['show'], id: string): Child {
  if (highlightedFixtureId === null) return null;
  const has = (key: string) => availableAttributes.some((attribute) => attribute.key === key);
  const wheels = availableAttributes.filter(isColourWheel).map(({ key, value }) => [key, value] as const);
  const isCovered = highlightValues(has, wheels, true).some(([key]) => key === id);
  return isCovered && h('p.caption', { key: 'covered' }, 'Highlight is on and covers this.');
}

/** A field that tells the desk what was chosen or typed. */
export function field(label: string, input: Piece, props: Props = {}): Piece {
  return h('label.field', { key: label, ...props }, label, input);
}

export function textField(value: string, commit: (text: string) => MavrinCommand | undefined): Piece {
  return h('input', { type: 'text', autocomplete: 'off', value, control: { commit } });
}

interface NumberField extends Props {
  value: number;
  /** An empty one stands for 0. */
  commit(value: number, text: string): MavrinCommand | undefined;
}

export function numberField({ commit, ...props }: NumberField): Piece {
  return h('input.input', {
    type: 'number',
    inputmode: 'decimal',
    ...props,
    control: { commit: (text) => commit(Number(text), text) },
  });
}

export function selector(
  options: readonly { value: string; label: string }[],
  value: string,
  control: Props['control'],
): Piece {
  return h(
    'select',
    { value, control },
    options.map((option) => h('option', { key: option.value, value: option.value }, option.label)),
  );
}

interface Slider extends Props {
  value: number;
  slide(value: number, finger?: Finger): readonly MavrinCommand[];
  letGo?(value: number): void;
}

export function slider({ slide, letGo, ...props }: Slider): Piece {
  return h('input.slider', { type: 'range', min: 0, max: 100, step: 'any', ...props, control: { slide, letGo } });
}

/** A part of a page that can be folded away. */
export function foldingSection(view: View, id: string, title: string, content: () => Child): Piece {
  const { choices, choose } = view;
  const isFolded = choices.collapsed.includes(id);
  const toggle = () =>
    choose({ collapsed: isFolded ? choices.collapsed.filter((other) => other !== id) : [...choices.collapsed, id] });
  return h(
    'section.section',
    { key: id },
    h(
      'header',
      h('h2', title),
      h(
        'button.key',
        {
          'aria-label': `${isFolded ? 'Expand' : 'Collapse'} ${title}`,
          'aria-expanded': !isFolded,
          control: { choose: toggle },
        },
        isFolded ? '+' : '-',
      ),
    ),
    !isFolded && content(),
  );
}
