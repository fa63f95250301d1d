import type { App } from '../app/app';
import { watch } from '../app/store';
import { learnFromScreen } from '../commands/control/learn-from-screen';
import { followScreenControls, selectControl } from '../commands/control/screen';
import { followInterfaceLock } from '../commands/lock/access';
import { followUpdates } from '../commands/updates';
import { runMenuCommand } from '../frame/commands';
import { installShortcuts } from '../frame/shortcuts';
import { installDecimalComma } from '../shared/page/decimal-comma';
import { installDragToScroll } from '../shared/page/drag-to-scroll';
import { installFieldSelection } from '../shared/page/field-selection';
import { installFingerPresses } from '../shared/page/finger-presses';
import { drawingUrl } from '../shared/page/fit-drawing';
import { installBlurOnOutsidePointer } from '../shared/page/focus-release';
import { whenIdle } from '../shared/page/idle';
import { dismissStartupSplash } from './splash';
import { isStarted } from './start';

/** What a drawing may take to be measured. */
const SPARE_MS = 3;

/** What listens to the page for as long as it is drawn, after all that `startApp` began. Answers with the way to stop. */
export function installPage(app: App): () => void {
  const stops = [
    learnFromScreen(app, window),
    uncoverWhenStarted(app),
    showMode(app),
    showBlind(app),
    followInterfaceLock(app),
    followUpdates(app),
    installShortcuts(app),
    app.bridge?.onAppCommand((command) => runMenuCommand(app, command)),
    installDragToScroll(document),
    installFingerPresses(document),
    installFieldSelection(document),
    installDecimalComma(document),
    installBlurOnOutsidePointer(document, () => selectControl(app, undefined)),
    followScreenControls(app, document),
    measureDrawings(app),
  ];
  return () => {
    for (const stop of stops) stop?.();
  };
}

function uncoverWhenStarted(app: App): () => void {
  const look = () => isStarted(app) && dismissStartupSplash();
  look();
  const stops = [app.window.subscribe(look), app.dialogs.subscribe(look)];
  return () => {
    for (const stop of stops) stop();
  };
}

/** While nobody waits for them, so that a view full of pictures opens as fast as any other. */
function measureDrawings(app: App): () => void {
  let cancel = () => {};
  const begin = () => {
    cancel();
    cancel = whenIdle(measure);
  };
  const measure = (idle: Pick<IdleDeadline, 'timeRemaining'>) => {
    for (const drawing of app.show.getState().show.buttonDrawings) {
      if (idle.timeRemaining() < SPARE_MS) return begin();
      drawingUrl(drawing);
    }
  };
  begin();
  const stop = watch(app.show, ({ show }) => show.buttonDrawings, begin);
  return () => {
    stop();
    cancel();
  };
}

/** Every mark of the programmer is hollow as long as its values stay off the stage. */
function showBlind(app: App): () => void {
  const show = (blind: boolean) => document.documentElement.toggleAttribute('data-blind', blind);
  show(app.programmer.getState().programmer.blind);
  return watch(app.programmer, ({ programmer }) => programmer.blind, show);
}

/** The mode lies over the whole desk like a tape. */
function showMode(app: App): () => void {
  const { dataset } = document.documentElement;
  const show = (mode: string) => {
    if (mode === 'none') delete dataset.mode;
    else dataset.mode = mode;
  };
  show(app.modes.getState().globalMode);
  return watch(app.modes, ({ globalMode }) => globalMode, show);
}
