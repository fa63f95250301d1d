/*
 * Works a control on the page with a controller's value, and reads the control back as a value to
 * show. The element is looked up by its target id; if it is absent, its workspace is opened and
 * the lookup made once more after a pause. What happens then depends on the kind of element: a
 * choice by index, a custom event, a click or a typed value.
 */
import { resolveMappedOptionIndex } from '../../../domain/control/messages';
import { isFiniteNumber, mapRange } from '../../../domain/core/numbers';
import { workspaceIds } from '../../../domain/layout/panel-kinds';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import type { App } from '../../app/app';
import { setNativeInputValue } from '../../fields/native-value';
import { controlKind } from '../../shared/page/controls';
import type { ControlInput, ControlState, ControlView } from './targets/row';

// What has no command of its own is worked on the screen, as by a hand.

/** A workspace that has just been opened needs a moment until its controls are there. */
const OPENING_MS = 50;

/** Works the control that the mapping names. Where it isn't on the screen, its workspace is opened first. */
export function driveControl(app: App, _: unknown, input: ControlInput): void {
  const { targetId } = input.mapping;
  const element = app.page.findControl(targetId);
  if (element) applyValueToControlElement(element, input);
  else if (openWorkspaceOf(app, targetId)) {
    // There is no second wait: if the control is still absent, this value is dropped.
    app.clock.after(OPENING_MS, () => {
      const opened = app.page.findControl(targetId);
      if (opened) applyValueToControlElement(opened, input);
    });
  }
}

function openWorkspaceOf(app: App, targetId: string): boolean {
  // A locked desk opens nothing, but a control that is already on the screen was handled before
  // this point.
  if (app.window.getState().locked) return false;
  if (targetId === 'attribute:position:fan') {
    showAttributeBank(app, 'position');
    return true;
  }
  const drawer =
    targetId === 'pixel-mapper:global-tap'
      ? 'pixel-mapper'
      : workspaceIds.find((id) => targetId.startsWith(`ui:workspace-${id}:`));
  // The colon after the id in the prefix keeps an id from matching a longer one that begins with
  // it.
  if (drawer) app.layout.setState({ drawer });
  return drawer !== undefined;
}

/** The bank in the panel of the Attribute Editor, else in the drawer. */
export function showAttributeBank(app: App, bank: AttributeFamily): void {
  app.programmer.setState({ activeBank: bank });
  const isPanel = app.layout.getState().windows.some(({ view }) => view === 'programmer');
  // With the panel open the drawer is closed, whatever it held.
  app.layout.setState({ drawer: isPanel ? null : 'programmer' });
}

export function applyValueToControlElement(element: HTMLElement, input: ControlInput): void {
  const { mapping, value, pressed, pressEdge } = input;
  const { disabled, readOnly } = element as HTMLInputElement;
  if (disabled || readOnly) return;
  const choose = (current: number, count: number) =>
    resolveMappedOptionIndex(mapping, value, current, count, pressEdge);
  // A list of our own only gets the index, and has to make the change itself.
  if (element.dataset.midiKind === 'select') {
    const index = choose(...optionsOf(element));
    if (index !== undefined) element.dispatchEvent(new CustomEvent('kestrane-midi-select', { detail: { index } }));
    return;
  }
  if (element instanceof HTMLSelectElement) {
    const index = choose(element.selectedIndex, element.options.length);
    if (index === undefined) return;
    element.selectedIndex = index;
    // Setting selectedIndex from a script fires no event, so listeners would miss the choice
    // without this one.
    element.dispatchEvent(new Event('change', { bubbles: true }));
    return;
  }
  // A control that calls preventDefault on this event has taken the value itself, and nothing more
  // is done to it.
  const isFree = element.dispatchEvent(new CustomEvent('kestrane-midi-value', { detail: { value }, cancelable: true }));
  if (!isFree) return;
  if (!(element instanceof HTMLInputElement)) {
    // Only the edge clicks, so a held key that sends again doesn't repeat the action.
    if (pressEdge) element.click();
  } else if (isSwitch(element)) {
    // A switch follows the key rather than toggling: pressed while already checked does nothing.
    if (element.checked !== pressed) element.click();
  } else setNativeInputValue(element, String(value));
}

const isSwitch = ({ type }: HTMLInputElement) => type === 'checkbox' || type === 'radio';

/** The option that a list of our own shows, and how many it has. */
function optionsOf({ dataset }: HTMLElement): [current: number, count: number] {
  // Missing or unreadable attributes count as the first of one option.
  return [Number(dataset.midiSelectedIndex) || 0, Math.max(1, Number(dataset.midiOptionCount) || 1)];
}

/** What the control on the screen shows. */
export function controlState(_: App, __: unknown, { mapping, findControl }: ControlView): ControlState {
  const element = findControl(mapping.targetId);
  if (!element) return undefined;
  const { controlMin, controlMax } = mapping;
  if (controlKind(element) === 'select') {
    const [current, count] =
      element instanceof HTMLSelectElement ? [element.selectedIndex, element.options.length] : optionsOf(element);
    // The first option maps to controlMin and the last to controlMax; index 2 of five options lies
    // halfway along 0 to 4.
    return mapRange(current, 0, count - 1, controlMin, controlMax);
  }
  if (element instanceof HTMLInputElement) return isSwitch(element) ? element.checked : finite(element.value);
  if (element.tagName !== 'BUTTON') return undefined;
  const { classList } = element;
  return classList.contains('active') || classList.contains('selected') || element.ariaPressed === 'true';
}

/**
 * Number('') is 0, so an empty field has to be ruled out first or it would read as zero.
 */
const finite = (text: string) => (text !== '' && isFiniteNumber(Number(text)) ? Number(text) : undefined);
