import { followTimeIn } from '../../../domain/cues/cue-timing';
import type { CueDraft, CueDraftProblem } from '../../../domain/cues/editing';
import type { FollowMode, TrackingMode } from '../../../domain/records/cues';
import { DraftNumberField, NumberField, TimecodeField } from '../../fields';
import { CheckBox, classes, Field, Select } from '../../shared';
import { followModes, formatSeconds, MARK_HINT, trackingModes } from './cells';

type TimeKey = 'fadeIn' | 'delayIn' | 'delayOut' | 'followTime' | 'waitTime';

interface CueFactsProps {
  draft: CueDraft;
  change(fields: Partial<CueDraft>): void;
  /** The field that Save has refused. */
  wrong: CueDraftProblem['field'] | undefined;
  frameRate: number;
}

/** A cue's own fields. They stay in sight beside what it holds. */
export function CueFacts({ draft, change, wrong, frameRate }: CueFactsProps) {
  const isOnClock = draft.followMode === 'timecode';
  const { delayIn, delayOut } = draft;
  const invalid = (field: CueDraftProblem['field']) => wrong === field && 'invalid';
  const seconds = (
    label: string,
    key: TimeKey,
    { className, disabled }: { className?: string; disabled?: boolean } = {},
  ) => (
    <Field label={label} className={className}>
      <NumberField
        min={0}
        step={0.1}
        format={formatSeconds}
        disabled={disabled}
        value={draft[key]}
        onCommit={(value) =>
          change({ ...(key === 'delayIn' && { delayOut: followTimeIn(delayOut, delayIn, value) }), [key]: value })
        }
      />
    </Field>
  );
  return (
    <div className="cue-facts">
      <Field label="Name" className={classes('wide', invalid('name'))}>
        <input
          type="text"
          required
          value={draft.name}
          onChange={(event) => change({ name: event.currentTarget.value })}
        />
      </Field>
      <Field label="Cue number" className={classes(invalid('number'))}>
        <DraftNumberField step={0.1} value={draft.number} onChange={(number) => change({ number })} />
      </Field>
      <Field label="Tracking">
        <Select<TrackingMode>
          value={draft.trackingMode}
          options={trackingModes}
          onChange={(trackingMode) => change({ trackingMode })}
        />
      </Field>
      {seconds('Fade in', 'fadeIn', { className: 'apart' })}
      <Field label="Fade out" className={classes('apart', invalid('fadeOut'))}>
        <DraftNumberField
          min={0}
          step={0.1}
          placeholder="Same as fade in"
          format={formatSeconds}
          value={draft.fadeOut}
          onChange={(fadeOut) => change({ fadeOut })}
        />
      </Field>
      {seconds('Delay in', 'delayIn', { disabled: isOnClock })}
      {seconds('Delay out', 'delayOut')}
      <Field label="Follow" className="apart">
        <Select<FollowMode>
          value={draft.followMode}
          options={followModes}
          onChange={(followMode) => change({ followMode })}
        />
      </Field>
      <Field label="Timecode" className="apart">
        <TimecodeField
          frameRate={frameRate}
          disabled={!isOnClock}
          value={draft.timecodeStart}
          onCommit={(timecodeStart) => change({ timecodeStart })}
        />
      </Field>
      {seconds('Follow time', 'followTime', { disabled: isOnClock })}
      {seconds('Wait', 'waitTime', { disabled: isOnClock })}
      <CheckBox label="Mark" title={MARK_HINT} checked={draft.mark} onChange={(mark) => change({ mark })} />
      <CheckBox label="Release" checked={draft.release} onChange={(release) => change({ release })} />
    </div>
  );
}
