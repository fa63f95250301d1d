import { findPersonality } from '../fixtures/built-in-types';
import type { Group } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, byId } from '../show/show-index';
import { isListWord, normaliseCommandText, parseFixtureNumberList } from './command-line';
import { isOfKind } from './lamp-kinds';
import { colourWords, parsePhraseValues } from './phrase-values';
import {
  anybody,
  nameMatchScore,
  nameWords,
  normalisePhraseText,
  numberedGroups,
  otherThings,
  phraseNamesTargets,
  phraseTargetWords,
  saidName,
  valueNamePattern,
  withoutWays,
} from './phrase-words';

// Whom a phrase means.

export type ShowNames = Pick<Show, 'fixtures' | 'groups' | 'personalities'>;

export interface PhraseTargets {
  /** Each once, in the order in which they were found. */
  fixtureIds: string[];
  /** Whom the phrase was taken to mean. */
  targetLabel: string;
  /** Nobody was named: it is for those that are selected. */
  isSelection?: boolean;
}

export function joinWithAnd(items: readonly string[]): string {
  return items.length < 3 ? items.join(' and ') : `${items.slice(0, -1).join(', ')} and ${items.at(-1)}`;
}

/** "Dimmer 50" is a level for the selected lamps. Only when there are none can it be lamp 50. */
export function resolveWithoutLevels(
  phrase: string,
  withoutLevels: string,
  show: ShowNames,
  groups?: readonly Group[],
) {
  const targets = resolvePhraseTargets(withoutOtherThings(withoutLevels, show), show, groups);
  const meansLamp = targets.fixtureIds.length === 0 && !show.fixtures.some(({ selected }) => selected);
  return meansLamp ? resolvePhraseTargets(withoutOtherThings(phrase, show), show, groups) : targets;
}

/** "Gobo 3" and "in 3 seconds" are not about lamp 3. */
const notLamps = new RegExp(
  `\\b(?:(${otherThings})s?(?: \\d+(?:\\.\\d+)?%?)?|(?:in |over )?\\d+(?:\\.\\d+)? ?(?:s|sec|seconds?|minutes?))(?= |$)`,
  'g',
);

function withoutOtherThings(phrase: string, { fixtures, groups }: ShowNames): string {
  return normalisePhraseText(phrase).replace(notLamps, (said, thing?: string) => {
    const isName = thing && [...groups, ...fixtures].some(({ name }) => name.toLowerCase().includes(thing));
    return isName ? said : ' ';
  });
}

/** Lamps that can only be dimmed are called so, as if they were a group. */
export function withDimmers(text: string, show: ShowNames): ShowNames {
  if (!/\bdimmers\b/i.test(text)) return show;
  const fixtureIds = lampsThatAre(['dimmer'], show).map(({ id }) => id);
  const dimmers: Group = { id: 'dimmers', number: Number.NaN, name: 'Dimmers', fixtureIds };
  return fixtureIds.length > 0 ? { ...show, groups: [...show.groups, dimmers] } : show;
}

/** "1 thru 12 at full" begins with a list as the command line knows it. */
export function splitNumberList(text: string, fixtures: readonly Fixture[]) {
  const line = normaliseCommandText(text).replace(/^fixtures? /, '');
  const words = line.split(' ');
  const end = words.findIndex((word, place) => !isListWord(word) || words[place + 1] === 'percent');
  const list = words.slice(0, Math.max(0, end));
  // "3 movers" may be a name. In "1 + 3 - 2" a number is meant to stay out.
  const isList = list.some((word) => ['thru', 'through', '-', 'minus'].includes(word));
  if (!/^\d/.test(line) || !isList) return undefined;
  const numbers = new Set(parseFixtureNumberList(list, fixtures));
  const found = fixtures.filter(({ fixtureNumber }) => numbers.has(fixtureNumber));
  return { targets: targetsOf(found), rest: words.slice(end).join(' ') };
}

function targetsOf(found: readonly Fixture[]): PhraseTargets {
  const labels = [...new Set(found.map(({ name, fixtureNumber }) => name || String(fixtureNumber)))].slice(0, 3);
  return { fixtureIds: found.map(({ id }) => id), targetLabel: joinWithAnd(labels) || 'no matching fixtures' };
}

/**
 * In "all dimmer full" the dimmer belongs to the name of a group, and not to what it should do. Nothing when nothing is
 * left to do: with groups "Front" and "Front red", "front red" is about the colour.
 */
export function splitValueNames(text: string, groups: readonly Group[]) {
  const prepared = normalisePhraseText(text);
  let rest = prepared;
  const found = groups
    .toSorted((a, b) => b.name.length - a.name.length)
    .filter(({ name }) => {
      const pattern = valueNamePattern(prepared, name);
      const before = rest;
      // Says that somebody is meant, but not who.
      if (pattern) rest = rest.replace(pattern, 'fixture');
      return rest !== before;
    });
  if (found.length === 0) return undefined;
  // "All dimmer 35" has a level alone.
  const wanted = [rest, rest.replace('fixture', 'fixture dimmer')];
  const left = wanted.find((phrase) => parsePhraseValues(phrase).valueLabels.length > 0);
  return left === undefined ? undefined : { groups: found, rest: left };
}

const level = '(?:(?:at|to) \\d+(?:\\.\\d+)?(?: ?%| percent)?|(?:at )?full)';
const namesWithValue = new RegExp(
  `^(?:(?:set|make|put|turn(?: (on|off))?) )?(?:the )?(.+?)(?: (${level}|on|off|(?:to )?(${colourWords})(?: ${level})?))?$`,
);

/**
 * In "Dimmer 3 at 50" the dimmer belongs to the name of a lamp, and so does the 3. "Dimmer 3" alone is a level, and so it is
 * in "dimmer 3 red" while lamps are selected that may get both.
 */
export function splitLampNames(text: string, { fixtures, groups }: ShowNames) {
  const prepared = normalisePhraseText(text);
  const [, turned, said = '', value = turned, colour] = namesWithValue.exec(prepared) ?? [];
  if (!value || (colour && fixtures.some(({ selected }) => selected))) return undefined;
  const ofGroups = new Set(groups.map(({ name }) => normalisePhraseText(name)));
  const names = [...new Set(fixtures.map(({ name }) => normalisePhraseText(name)))].filter(
    (name) => name && said.includes(name) && !ofGroups.has(name),
  );
  if (!names.some((name) => valueNamePattern(prepared, name))) return undefined;
  const pattern = names
    .sort((a, b) => b.length - a.length)
    .join('|')
    .replaceAll('.', '\\.');
  const meant = new Set(said.match(new RegExp(`(?<!\\S)(?:${pattern})(?!\\S)`, 'g')));
  const others = said.replace(new RegExp(`(?<!\\S)(?:${pattern}|and)(?!\\S)`, 'g'), '').trim();
  if (others !== '' || ![...meant].some((name) => valueNamePattern(prepared, name))) return undefined;
  const found = fixtures.filter(({ name }) => meant.has(normalisePhraseText(name)));
  return { targets: targetsOf(found), rest: value };
}

/** Whom the phrase means: those it names, else those that are selected. */
function resolvePhraseTargets(text: string, show: ShowNames, foundGroups: readonly Group[] = []): PhraseTargets {
  const { fixtures, groups } = show;
  const prepared = normalisePhraseText(text);
  const saidGroups = prepared.match(numberedGroups)?.join(' ').split(' ') ?? [];
  const groupNumbers = new Set(
    parseFixtureNumberList(
      saidGroups,
      groups.map(({ number }) => ({ fixtureNumber: number })),
    ),
  );
  const targetWords = phraseTargetWords(prepared.replace(numberedGroups, 'group'));
  const said = new Set(targetWords);
  const known = byId(fixtures);
  const found = new Set<string>();
  const labels = new Set<string>();
  const add = (ids: readonly string[]) => {
    for (const id of ids) if (known.has(id)) found.add(id);
  };

  if (/\b(?:all|every) (?:fixtures?|lights?|lamps?)\b/.test(prepared)) {
    add(fixtures.map(({ id }) => id));
    labels.add('all fixtures');
  }
  const names = saidNames(said, [...groups.map(({ name }) => name), ...fixtures.flatMap(namesOf)]);
  const namedGroups = groups.filter(
    (group) => foundGroups.includes(group) || names.has(group.name) || groupNumbers.has(group.number),
  );
  for (const group of namedGroups) {
    // A cell that it holds stands for its lamp.
    add(group.fixtureIds.map(baseFixtureId));
    labels.add(group.name || `Group ${group.number}`);
  }
  const named = fixtures.filter((fixture) => namesOf(fixture).some((name) => names.has(name)));
  const isNobodyNamed = namedGroups.length === 0 && named.length === 0;
  const matched = isNobodyNamed ? describedLamps(prepared, targetWords, show) : named;
  add(matched.map(({ id }) => id));
  const matchedNames = new Set(matched.map(({ name, fixtureNumber }) => name || String(fixtureNumber)));
  for (const name of [...matchedNames].slice(0, 3)) labels.add(name);

  const namesNobody = saidGroups.length === 0 && foundGroups.length === 0 && !phraseNamesTargets(prepared);
  const meansSelected = /\b(?:selected|current)\s/.test(prepared) || namesNobody;
  const isSelection = found.size === 0 && meansSelected;
  if (isSelection) {
    add(fixtures.filter(({ selected }) => selected).map(({ id }) => id));
    if (found.size > 0) labels.add('selected fixtures');
  }
  return { fixtureIds: [...found], targetLabel: joinWithAnd([...labels]) || 'no matching fixtures', isSelection };
}

export const namesOf = ({ name, manufacturer, model, fixtureNumber }: Fixture) => [
  name,
  `${manufacturer} ${model}`,
  model,
  String(fixtureNumber),
];

/** "Mover 3" is that lamp, and not also the group of all movers: a name that is part of a longer one was not meant. */
function saidNames(said: ReadonlySet<string>, names: readonly string[]): ReadonlySet<string> {
  const found = new Map<string, readonly string[]>();
  for (const name of new Set(names)) {
    const words = saidName(said, name);
    if (words) found.set(name, words);
  }
  const isPartOf = (words: readonly string[], longer: readonly string[]) =>
    new Set(longer).size > new Set(words).size && words.every((word) => longer.includes(word));
  const all = [...found.values()];
  return new Set([...found].filter(([, words]) => !all.some((other) => isPartOf(words, other))).map(([name]) => name));
}

/** Those that no name spells out: a series, a kind, or a name that was mistyped or misheard. */
function describedLamps(prepared: string, targetWords: readonly string[], show: ShowNames): readonly Fixture[] {
  const { fixtures } = show;
  const words = targetWords.filter((word) => !anybody.has(word));
  if (words.length === 0) return [];
  const series = words.some((word) => /^\d+$/.test(word)) ? [] : seriesOf(fixtures, new Set(words));
  const ways = [() => series, () => lampsThatAre(withoutWays(prepared, words), show), () => mostAlike(fixtures, words)];
  for (const find of ways) {
    const found = find();
    if (found.length > 0) return found;
  }
  return [];
}

/** "Moving heads", "front pars": lamps that each word fits, by what they can do or by a part of their name. */
function lampsThatAre(words: readonly string[], { fixtures, personalities }: ShowNames): Fixture[] {
  return words.reduce<Fixture[]>(
    (left, word) => {
      const typeIds = [...new Set(left.map(({ personalityId }) => personalityId))];
      const types = new Set(typeIds.filter((id) => isOfKind(findPersonality(id, personalities), word)));
      const isCalled = (name: string) => name.toLowerCase().includes(word) && nameWords(name).includes(word);
      return left.filter(
        ({ personalityId, name, manufacturer, model }) =>
          types.has(personalityId) || isCalled(`${name} ${manufacturer} ${model}`),
      );
    },
    words.length > 0 ? [...fixtures] : [],
  );
}

/** "Strips" are Strip 1 to Strip 8. */
function seriesOf(fixtures: readonly Fixture[], said: ReadonlySet<string>): Fixture[] {
  return fixtures.filter(({ name }) => /\s\d+$/.test(name) && saidName(said, name.replace(/\s\d+$/, '')));
}

/** For names that were mistyped or misheard. */
function mostAlike(fixtures: readonly Fixture[], targetWords: readonly string[]): Fixture[] {
  // Most lamps of a show have one of a few models.
  const known = new Map<string, number>();
  const scoreOf = (name: string) => {
    const score = known.get(name) ?? nameMatchScore(targetWords, name);
    known.set(name, score);
    return score;
  };
  const scores = fixtures.map((fixture) => Math.max(...namesOf(fixture).slice(0, 3).map(scoreOf)));
  const best = scores.reduce((highest, score) => Math.max(highest, score), 0);
  return best > 0 ? fixtures.filter((_, index) => (scores[index] as number) >= best - 0.02) : [];
}
