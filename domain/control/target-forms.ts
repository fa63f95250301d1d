import { attributeFamilyLabels } from '../fixtures/attributes';
import { masterTypes } from '../playback/masters';
import type { TargetKind } from '../records/control';
import type { AttributeFamily } from '../records/fixture-types';

// What controllers drive is named by short texts: "playback-handle:3:flash" is the flash key of handle 3. Shows and mapping
// files store them, so a form never changes once it is out. All of them are written and read here.

interface TargetRow {
  /** Without one, the item or the element on the screen decides. */
  kind?: TargetKind;
  /** Without one, as far as the item goes, else 0 to 100. */
  range?: readonly [min: number, max: number];
  /** A locked desk goes on hearing it: it belongs to playing a show. */
  whileLocked?: true;
}

const rows = {
  'ui:selected-control:value': { kind: 'range' },
  'global:<mode>': { kind: 'toggle' },
  'global:latch': { kind: 'toggle' },
  'global:confirm': { kind: 'button' },
  'global:cancel': { kind: 'button' },
  'global:clear': { kind: 'button' },
  'global:locate': { kind: 'button' },
  'global:fade-time': { kind: 'range', range: [0, 10] },
  'global:fixture-offset': { kind: 'range', range: [0, 1] },
  'global:overlap-direction': { kind: 'select' },
  'safety:blackout': { kind: 'toggle', whileLocked: true },
  'safety:freeze': { kind: 'toggle', whileLocked: true },
  'safety:grand-master': { kind: 'range', whileLocked: true },
  'workspace:<id>': { kind: 'button' },

  'fixture:<number>:select': { kind: 'toggle', whileLocked: true },
  'group:<number>:select': { kind: 'toggle', whileLocked: true },
  'palette:<type>:<number>:recall': { kind: 'button', whileLocked: true },

  'attribute-bank:<bank>': { kind: 'button', whileLocked: true },
  'attribute-editor:control:<number>': { kind: 'range' },
  'attribute:position:fan': { kind: 'button', whileLocked: true },
  'attribute:highlight:toggle': { kind: 'toggle' },
  'attribute:highlight:<direction>': { kind: 'button' },
  'attribute:<key>:value': { kind: 'range', whileLocked: true },
  'attribute:<key>:<action>': { kind: 'button', whileLocked: true },
  'attribute:<key>:preset:<value>': { kind: 'button', whileLocked: true },
  'attribute:<key>:function:<dmxFrom>': { kind: 'button', whileLocked: true },
  'selected-fixture-attribute:<key>:value': { kind: 'range' },
  'selected-fixture-attribute:<key>:<action>': { kind: 'button' },
  'all-fixture-attribute:<key>:value': { kind: 'range', whileLocked: true },
  'all-fixture-attribute:<key>:<action>': { kind: 'button', whileLocked: true },
  'fixture-attribute:<id>:<key>:value': { kind: 'range', whileLocked: true },
  'fixture-attribute:<id>:<key>:<action>': { kind: 'button', whileLocked: true },

  'playback-page:<direction>': { kind: 'button', whileLocked: true },
  'playback-page:<id>:select': { kind: 'button', whileLocked: true },
  'playback-handle:<number>:level': { kind: 'range', whileLocked: true },
  'playback-handle:<number>:flash': { kind: 'range', whileLocked: true },
  'playback-handle:<number>:timed-flash': { kind: 'button', whileLocked: true },
  'playback:<id>:select': { kind: 'button', whileLocked: true },
  'playback:<id>:level': { kind: 'range', whileLocked: true },
  'playback:<id>:flash': { kind: 'range', whileLocked: true },
  'playback:<id>:timed-flash': { kind: 'button', whileLocked: true },
  'playback:<id>:release': { kind: 'button', whileLocked: true },
  'playback:<id>:go': { kind: 'button', whileLocked: true },
  'playback:<id>:go-back': { kind: 'button', whileLocked: true },
  'master:<masterType>:<number>:level': { kind: 'range', whileLocked: true },
  // Flashing ones are a range, the others a button.
  'executor:<number>:fire': { whileLocked: true },

  'effects:new': { kind: 'button' },
  'effects:global-tap': { kind: 'button', whileLocked: true },
  'effect-definition:<id>:start': { kind: 'button', whileLocked: true },
  'effect:<id>:play-pause': { kind: 'toggle', whileLocked: true },
  'effect:<id>:restart': { kind: 'button', whileLocked: true },
  'effect:<id>:remove': { kind: 'button' },
  'macro:<id>:run': { kind: 'button', whileLocked: true },
  'pixel-mapper:bpm': { kind: 'range', range: [20, 300], whileLocked: true },
  'pixel-mapper:global-tap': { kind: 'button', whileLocked: true },

  // Any other control of the screen, by its place and its name.
  'ui:<scope>:<tag>:<label>:<index>': {},
} satisfies Record<string, TargetRow>;

export type TargetForm = keyof typeof rows;

/** What else is to be said of every target stands in a `Record<TargetForm, …>` of its own, where it is used. */
export const targetForms: Readonly<Record<TargetForm, TargetRow>> = rows;

const anyText = (text: string) => text || undefined;
const wholeNumber = (text: string) => (/^\d+$/.test(text) ? Number(text) : undefined);
const anyNumber = (text: string) => (/^-?\d+(?:\.\d+)?(?:e[+-]\d+)?$/.test(text) ? Number(text) : undefined);
const oneOf =
  <Word extends string>(...words: readonly Word[]) =>
  (text: string) =>
    words.find((word) => word === text);

/** How the parts in angle brackets are read; nothing for what can't stand there. */
const readers = {
  id: anyText,
  key: anyText,
  // Older shows have types of palettes that are gone.
  type: anyText,
  number: wholeNumber,
  value: anyNumber,
  dmxFrom: wholeNumber,
  mode: oneOf('record', 'edit', 'move', 'delete'),
  direction: oneOf('previous', 'next'),
  action: oneOf('clear', 'min', 'max', 'centre', 'reset'),
  bank: oneOf(...(Object.keys(attributeFamilyLabels) as AttributeFamily[])),
  masterType: oneOf(...masterTypes),
  scope: anyText,
  tag: anyText,
  label: anyText,
  index: wholeNumber,
} satisfies Record<NamesIn<TargetForm>, (text: string) => unknown>;

type Readers = typeof readers;
type NamesIn<Form extends string> = Form extends `${string}<${infer Name}>${infer Rest}` ? Name | NamesIn<Rest> : never;

export type TargetParameters<Form extends TargetForm> = {
  [Name in NamesIn<Form>]: NonNullable<ReturnType<Readers[Name]>>;
};

/** What follows a form among the arguments of a function: its parameters, where it has any. */
export type RestOfTarget<Form extends TargetForm> = [NamesIn<Form>] extends [never]
  ? []
  : [parameters: TargetParameters<Form>];

export type Target<Form extends TargetForm = TargetForm> = {
  [Each in Form]: { form: Each; parameters: TargetParameters<Each> };
}[Form];

/** The id of a target: `writeTarget('playback-handle:<number>:flash', { number: 3 })`. */
export function writeTarget<Form extends TargetForm>(form: Form, ...[parameters]: RestOfTarget<Form>): string {
  if (!parameters) return form;
  const values: Readonly<Record<string, string | number>> = parameters;
  return form.replace(/<(\w+)>/g, (_, name: string) => String(values[name]));
}

/** Earlier versions found these keys by their place on the screen. */
const renamed: ReadonlyMap<string, string> = new Map([
  ['ui:workspace-programmer:button:highlight:0', 'attribute:highlight:toggle'],
  ['ui:workspace-programmer:button:prev:0', 'attribute:highlight:previous'],
  ['ui:workspace-programmer:button:next:0', 'attribute:highlight:next'],
]);

const forms = Object.keys(rows).map((form) => ({ form, parts: form.split(':') }));

/** What an id names; nothing when it is foreign or damaged. */
export function readTarget(id: string): Target | undefined {
  const texts = (renamed.get(id) ?? id).split(':');
  for (const { form, parts } of forms) {
    if (parts[0] !== texts[0] || parts.length !== texts.length) continue;
    const parameters = readParameters(parts, texts);
    if (parameters) return { form, parameters } as Target;
  }
  return undefined;
}

function readParameters(parts: readonly string[], texts: readonly string[]): object | undefined {
  const parameters: Record<string, string | number> = {};
  for (const [place, part] of parts.entries()) {
    const text = texts[place] ?? '';
    if (part.startsWith('<')) {
      const name = part.slice(1, -1) as keyof Readers;
      const value = readers[name](text);
      if (value === undefined) return undefined;
      parameters[name] = value;
    } else if (part !== text) return undefined;
  }
  return parameters;
}
