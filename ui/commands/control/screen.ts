import { isSelectOrRecallTarget, SELECTED_CONTROL } from '../../../domain/control/targets';
import { isFiniteNumber } from '../../../domain/core/numbers';
import type { ControllableTarget } from '../../../domain/records/control';
import type { App } from '../../app/app';
import { controllableTargetFromElement } from '../../shared/page/controls';
import { controllers } from './controllers';
import { refreshSelectedControl, refreshTarget, sendTargetFeedback } from './feedback';
import { midiLearn } from './learn';

// What a hand does on the screen, the controllers show at once. The control that it touched last is the one that the
// target "Selected Control" stands for.

const MARK = 'midi-selected-control';

const capture = { capture: true };

export function selectControl(app: App, target: ControllableTarget | undefined): void {
  const { selectedControl: before } = controllers(app).getState();
  if (before?.id === target?.id) return;
  if (before) app.page.findControl(before.id)?.classList.remove(MARK);
  controllers(app).setState({ selectedControl: target });
  if (!target) return;
  app.page.findControl(target.id)?.classList.add(MARK);
  refreshSelectedControl(app, true);
}

/** Hears every control of the page. Answers with the way to stop. */
export function followScreenControls(app: App, page: Document): () => void {
  let pressed: ControllableTarget | undefined;
  const targetOf = ({ target }: Event) =>
    target instanceof Element ? controllableTargetFromElement(target) : undefined;

  const select = (event: Event) => {
    if (midiLearn(app).getState().active) return;
    const target = targetOf(event);
    if (target && target.kind !== 'button' && target.id !== SELECTED_CONTROL) selectControl(app, target);
  };
  const press = (event: Event) => {
    const target = targetOf(event);
    pressed = target?.kind === 'button' && !isSelectOrRecallTarget(target.id) ? target : undefined;
    if (pressed) sendTargetFeedback(app, pressed.id, pressed.controlMax, true);
    select(event);
  };
  // Also where the finger has left the key meanwhile.
  const letGo = () => {
    if (!pressed) return;
    sendTargetFeedback(app, pressed.id, pressed.controlMin, true);
    refreshTarget(app, pressed.id);
    pressed = undefined;
  };
  const move = (event: Event) => {
    const target = targetOf(event);
    const value = target && valueOfControl(event.target);
    if (!target || value === undefined) return;
    sendTargetFeedback(app, target.id, value);
    if (target.id === controllers(app).getState().selectedControl?.id) refreshSelectedControl(app);
  };
  const listeners = {
    pointerdown: press,
    pointerup: letGo,
    pointercancel: letGo,
    focusin: select,
    input: move,
    change: move,
  };
  for (const [type, listener] of Object.entries(listeners)) page.addEventListener(type, listener, capture);
  return () => {
    for (const [type, listener] of Object.entries(listeners)) page.removeEventListener(type, listener, capture);
  };
}

function valueOfControl(element: EventTarget | null): number | undefined {
  if (element instanceof HTMLSelectElement) {
    const last = element.options.length - 1;
    return last > 0 ? (element.selectedIndex / last) * 100 : 0;
  }
  if (!(element instanceof HTMLInputElement)) return undefined;
  if (element.type === 'checkbox' || element.type === 'radio') return element.checked ? 100 : 0;
  const value = Number(element.value);
  return element.value !== '' && isFiniteNumber(value) ? value : undefined;
}
