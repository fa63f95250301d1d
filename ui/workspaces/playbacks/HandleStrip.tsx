/*
 * Draws one playback handle, either as a strip with keys, fader, level, cue status and artwork, or
 * as a bare slot when nothing is assigned to it. The playback record comes in as a prop, while its
 * name, cue list and drawings are looked up in the show, and the global mode in the modes store.
 * The mode decides whether an empty slot can be pressed and whether the fader area answers to a
 * tap. The select key, the mode overlay, the fader tap and the empty slot all lead to one press
 * function, so the handle behaves the same wherever it is touched.
 */
import { memo } from 'react';
import { adjacentCueListSteps, cueListStepLabel } from '../../../domain/cues/transport';
import { playbackName } from '../../../domain/playback/contents';
import type { CueList } from '../../../domain/records/cues';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { pressPlaybackHandle } from '../../commands/playback/press';
import { useStepProgress } from '../../commands/playback/use-step-progress';
import { ButtonDrawingArtwork, classes, control, EmptyPlayback, type Marks, PlaybackStrip } from '../../shared';
import { HandleKeys } from './HandleKeys';
import { LiveFader, LiveLevel } from './LiveFader';

/**
 * A filled strip passes all three marks on to PlaybackStrip; an empty slot uses only moveSource.
 */
interface HandleStripProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  playback: Playback;
  selected: boolean;
  hideFlash?: boolean;
  hideTimedFlash?: boolean;
  /** Another picture than the handle's own; null for none. */
  drawingId?: string | null;
}

/** Memoised: what happens on one handle leaves the others alone. */
export const HandleStrip = memo(function HandleStrip({
  playback,
  selected,
  hideFlash,
  hideTimedFlash,
  drawingId = playback.buttonDrawingId,
  ...marks
}: HandleStripProps) {
  const app = useApp();
  const { id, handleNumber, label, active, assignedType, assignedId = '' } = playback;
  const name = useSlice(app.show, ({ show }) => playbackName(show, playback));
  // Stays undefined for other types and for an id the show does not hold, and the strip then gets
  // no cue status.
  const cueList = useSlice(app.show, ({ show }) =>
    assignedType === 'cue-list' ? byId(show.cueLists).get(assignedId) : undefined,
  );
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const progress = useStepProgress(cueList);
  const press = () => pressPlaybackHandle(app, playback);

  // Must stay below the hooks: React needs the same hooks on each render, also when an empty
  // handle is filled later.
  if (assignedType === 'empty') {
    // In 'none' and 'delete', for example, the slot is still drawn but disabled.
    const isUsable = mode === 'record' || mode === 'edit' || mode === 'move';
    return (
      <EmptyPlayback
        number={handleNumber}
        disabled={!isUsable}
        aria-label={`${handleNumber} Empty playback slot`}
        {...control(`Playback ${handleNumber} empty slot`, 'playback:<id>:select', { id })}
        className={marks.moveSource ? 'move-source' : undefined}
        onClick={press}
      />
    );
  }
  // The overlay button exists only while a mode is on. An undefined hideButtonText hides the name
  // as soon as there is a drawing; only an explicit false keeps both.
  return (
    <PlaybackStrip
      number={handleNumber}
      name={name ?? 'Empty'}
      active={active}
      selected={selected}
      {...marks}
      actions={<HandleKeys playback={playback} hideFlash={hideFlash} hideTimedFlash={hideTimedFlash} />}
      fader={
        <>
          <LiveFader playback={playback} onTap={mode === 'none' ? undefined : press} />
          {mode !== 'none' && (
            <button
              type="button"
              className={classes('mode-overlay', mode === 'edit' && 'whole')}
              title={`${mode === 'edit' ? 'Edit' : 'Select'} ${label}`}
              onClick={press}
            />
          )}
        </>
      }
      level={<LiveLevel playback={playback} />}
      cues={cueList && { label: `${cueList.name} cue status`, steps: cueSteps(cueList, progress) }}
      selectKey={{
        'aria-label': `Select ${label}`,
        ...control(`Select ${label}`, 'playback:<id>:select', { id }),
        onClick: press,
      }}
      artwork={drawingId ? <ButtonDrawingArtwork drawings={drawings} drawingId={drawingId} /> : undefined}
      hideName={Boolean(drawingId) && playback.hideButtonText !== false}
    />
  );
});

/** Previous, current and next cue. A dash before the one with which the list starts over. */
function cueSteps(cueList: CueList, progress: number | undefined) {
  const { previous, current, next, boundaryBefore } = adjacentCueListSteps(cueList);
  // The || also catches an empty label, which ?? would let through as a blank entry.
  const text = (step: typeof current) => cueListStepLabel(step) || '—';
  // Only the current step carries progress: an active list without a measured value counts as 100,
  // an inactive one gets undefined. With boundaryBefore 'next', the third entry is the one marked
  // startsOver.
  return [
    { text: text(previous) },
    {
      text: text(current),
      progress: cueList.active ? (progress ?? 100) : undefined,
      startsOver: boundaryBefore === 'current',
    },
    { text: text(next), startsOver: boundaryBefore === 'next' },
  ];
}
