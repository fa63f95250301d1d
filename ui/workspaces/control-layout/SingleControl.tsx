/*
 * Looks up the record that an item points to and draws the control for its kind, or a short notice
 * if the record is gone. A playback is shown through the Playbacks view with a panel made up for
 * it. Views and executors are buttons that watch the stores for their lit state and pass presses
 * on to commands.
 */
import { executorName } from '../../../domain/playback/executors';
import { isPlaybackAssigned } from '../../../domain/playback/handles';
import type { ControlLayoutItem, SavedLayout } from '../../../domain/records/layout';
import type { Executor } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { pressView } from '../../commands/layout/views';
import { fireExecutor, pressFlashExecutor } from '../../commands/playback/executors';
import { currentLevel } from '../../commands/playback/levels';
import { useHold } from '../../commands/playback/use-hold';
import { classes } from '../../shared';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { View } from '../View';
import { ControlFace } from './ControlFace';
import { PaletteControl } from './PaletteControl';

/** One playback, palette, view or executor on a layout. What it drives may have been deleted since. */
export function SingleControl({ item }: { item: ControlLayoutItem }) {
  const app = useApp();
  const { kind, targetId } = item;
  // All four lookups run at every render, because hooks must be called in the same order each
  // time. The check of the kind spares the search: for a view, the other three give undefined.
  const playback = useSlice(app.show, ({ show }) =>
    kind === 'playback' ? show.playbacks.find(({ id }) => id === targetId) : undefined,
  );
  const palette = useSlice(app.show, ({ show }) =>
    kind === 'palette' ? show.palettes.find(({ id }) => id === targetId) : undefined,
  );
  const view = useSlice(app.show, ({ savedLayouts }) =>
    kind === 'view' ? savedLayouts.find(({ id }) => id === targetId) : undefined,
  );
  const executor = useSlice(app.show, ({ show }) =>
    kind === 'executor' ? show.executors.find(({ id }) => id === targetId) : undefined,
  );

  switch (kind) {
    case 'playback':
      return playback ? (
        <PlaybackControl item={item} playbackId={playback.id} />
      ) : (
        <Missing>Playback unavailable</Missing>
      );
    case 'palette':
      return palette ? <PaletteControl item={item} palette={palette} /> : <Missing>Palette unavailable</Missing>;
    case 'view':
      return view ? <ViewControl item={item} view={view} /> : <Missing>View unavailable</Missing>;
    // Stands for 'executor': `ItemContent` has already dealt with 'text' and 'panel' before it
    // comes to this component.
    default:
      return executor ? <ExecutorControl item={item} executor={executor} /> : <Missing>Executor unavailable</Missing>;
  }
}

const Missing = ({ children }: { children: string }) => <p className="control-missing">{children}</p>;

/** The handle as the Playbacks panel has it. */
function PlaybackControl({ item, playbackId }: { item: ControlLayoutItem; playbackId: string }) {
  const { id, hideFlash, hideTimedFlash, buttonDrawingId } = item;
  // Made anew at each render and not stored in the layout. It takes the id of the item, and the
  // place of one cell is there to complete the panel, since the item itself decides where the
  // control stands.
  const panel = {
    id,
    title: 'Playback',
    view: 'playbacks' as const,
    ...{ x: 1, y: 1, w: 1, h: 1 },
    singlePlaybackId: playbackId,
    hideFlash,
    hideTimedFlash,
    buttonDrawingId,
  };
  return <View id="playbacks" panel={panel} />;
}

function ViewControl({ item, view }: { item: ControlLayoutItem; view: SavedLayout }) {
  const app = useApp();
  const isActive = useSlice(app.show, (state) => state.activeSavedLayoutId === view.id);
  return (
    <button
      type="button"
      className={classes('control-button', isActive && 'selected')}
      aria-pressed={isActive}
      aria-label={view.name}
      onClick={() => pressView(app, view)}
    >
      <ControlFace item={item} target={view}>
        {view.name}
      </ControlFace>
    </button>
  );
}

function ExecutorControl({ item, executor }: { item: ControlLayoutItem; executor: Executor }) {
  const app = useApp();
  // Undefined if the executor points to no existing playback; the button is then drawn as not
  // active.
  const playback = useSlice(app.show, ({ show }) => show.playbacks.find(({ id }) => id === executor.playbackId));
  // Either level is enough: a fader at 0 with a flash at 60 gives 60, so the button is lit. An
  // unassigned playback does not light it, whatever its levels.
  const isUp = useSlice(app.playback, () =>
    Boolean(
      playback &&
        isPlaybackAssigned(playback) &&
        Math.max(currentLevel(app, playback, 'fader'), currentLevel(app, playback, 'flash')) > 0,
    ),
  );
  const { number, action } = executor;
  const name = useSlice(app.show, ({ show }) => executorName(show, executor));
  // Holding sends 100 and letting go sends 0. The action is not checked here, nor in the click
  // below: both pass on the executor's number and leave the rest to the commands.
  const hold = useHold((isHeld) => pressFlashExecutor(app, number, isHeld ? 100 : 0));
  return (
    <button
      type="button"
      className={classes('control-button', isUp && 'active')}
      aria-pressed={isUp}
      aria-label={name}
      data-touch-drag-scroll-ignore={action === 'flash'}
      {...hold}
      onClick={() => fireExecutor(app, number)}
      onPointerDown={(event) => {
        // This handler stands after the spread and so replaces the one from `hold`, which is why
        // it has to call that one itself; without the call the hold would not begin. The capture
        // brings the release to this button even if the finger has slid off, so that a flash does
        // not stay up.
        setPointerCaptureSafely(event.currentTarget, event.pointerId);
        hold.onPointerDown(event);
      }}
    >
      <ControlFace item={item} target={executor}>
        {name}
      </ControlFace>
    </button>
  );
}
