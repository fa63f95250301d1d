import type { MidiMapping, TargetKind } from '../../../domain/control/records';
import { type RestOfTarget, type TargetForm, targetForms, writeTarget } from '../../../domain/control/target-forms';
import { slugifyControlLabel } from '../../../domain/control/targets';

// Every control on the screen can be driven by a controller. The attributes `data-midi-...` say how; without them the
// control is known by its place and its name.

export interface ControllableTarget {
  id: string;
  label: string;
  kind: TargetKind;
  controlMin: number;
  controlMax: number;
}

/** Names the target that an element is: `<Key {...control('Clear', 'global:clear')}>`. */
export function control<Form extends TargetForm>(label: string, form: Form, ...parameters: RestOfTarget<Form>) {
  const { range } = targetForms[form];
  return {
    'data-midi-control': writeTarget(form, ...parameters),
    'data-midi-label': label,
    ...(range && { 'data-midi-min': String(range[0]), 'data-midi-max': String(range[1]) }),
  };
}

const CANDIDATES = 'button, input, select, [data-midi-control]';
const SCOPES = '.workspace-drawer, .control-window, .topbar, .sidebar';

export function controlLabel(element: HTMLElement): string {
  const input = element instanceof HTMLInputElement ? element : undefined;
  const label =
    element.dataset.midiLabel ||
    element.getAttribute('aria-label') ||
    element.title ||
    input?.name ||
    input?.type ||
    element.textContent?.trim() ||
    element.tagName.toLowerCase();
  return label.replace(/\s+/g, ' ').trim();
}

export function controlKind(element: HTMLElement): TargetKind {
  const kind = element.dataset.midiKind;
  if (kind === 'select' || kind === 'range' || kind === 'toggle') return kind;
  if (element instanceof HTMLSelectElement) return 'select';
  if (!(element instanceof HTMLInputElement)) return 'button';
  return element.type === 'checkbox' || element.type === 'radio' ? 'toggle' : 'range';
}

/** The target that this element stands for, or lies in. */
export function controllableTargetFromElement(from: Element): ControllableTarget | undefined {
  const element = from.closest<HTMLElement>(CANDIDATES);
  if (!element || element.closest('[data-midi-ignore="true"]')) return undefined;
  const input = element instanceof HTMLInputElement ? element : undefined;
  const label = controlLabel(element);
  return {
    id: element.dataset.midiControl || generatedId(element, label),
    label,
    kind: controlKind(element),
    controlMin: finiteNumber(element.dataset.midiMin) ?? finiteNumber(input?.min) ?? 0,
    controlMax: finiteNumber(element.dataset.midiMax) ?? finiteNumber(input?.max) ?? 100,
  };
}

export function findMidiControlElement(targetId: string): HTMLElement | undefined {
  // Only ids that were made from names need all names of the screen.
  const candidates = document.querySelectorAll<HTMLElement>(
    targetId.startsWith('ui:') ? CANDIDATES : '[data-midi-control]',
  );
  return [...candidates].find((element) => controllableTargetFromElement(element)?.id === targetId);
}

export function assignMappingTarget(mapping: MidiMapping, target: ControllableTarget): MidiMapping {
  const { id: targetId, label: targetLabel, kind: targetKind, controlMin, controlMax } = target;
  return { ...mapping, targetId, targetLabel, targetKind, controlMin, controlMax };
}

/** The same whether its workspace stands in the drawer or in a panel. */
function generatedId(element: HTMLElement, label: string): string {
  const scope =
    element.closest<HTMLElement>('[data-midi-scope]') ?? element.closest<HTMLElement>(SCOPES) ?? document.body;
  const tag = element.tagName.toLowerCase();
  const alike = [...scope.querySelectorAll<HTMLElement>('button, input, select')].filter(
    (other) => other.tagName === element.tagName && controlLabel(other) === label,
  );
  const index = Math.max(0, alike.indexOf(element));
  return writeTarget('ui:<scope>:<tag>:<label>:<index>', {
    scope: slugifyControlLabel(scopeName(scope)),
    tag,
    label: slugifyControlLabel(label),
    index,
  });
}

function scopeName(scope: HTMLElement): string {
  const name =
    scope.dataset.midiScope ||
    [...scope.classList].find((className) => className !== 'active') ||
    scope.tagName.toLowerCase();
  if (name.startsWith('drawer:')) return name.replace('drawer:', 'workspace:');
  return name.startsWith('window:') ? `workspace:${name.split(':').at(-1)}` : name;
}

function finiteNumber(text: string | undefined): number | undefined {
  const number = text ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}
