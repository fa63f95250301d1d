import type { ComponentType } from 'react';
import { groupBy } from '../../../domain/core/maps';
import { highestItemNumber } from '../../../domain/core/numbers';
import { labelFromId } from '../../../domain/core/text';
import { cueFollowModes, cueTrackingModes } from '../../../domain/cues/choices';
import { fadeInOf, fadeOutOf } from '../../../domain/cues/cue-timing';
import { withDelayIn, withFadeIn } from '../../../domain/cues/editing';
import { cueListStepLabel } from '../../../domain/cues/transport';
import type { Cue, CueListStep, FollowMode, TrackingMode } from '../../../domain/records/cues';
import { DELAY_HINT } from '../../commands/playback/cue-lists';
import { NumberField, TextField, TimecodeField } from '../../fields';
import { Key, Select } from '../../shared';
import { formatDecimal } from '../../shared/format';

interface CellProps {
  step: CueListStep;
  /** Of the whole list; only the link asks for them. */
  steps?: readonly CueListStep[];
  frameRate: number;
  onChange(fields: Partial<CueListStep>): void;
}

const withCue = ({ cue }: CueListStep, fields: Partial<Cue>): Pick<CueListStep, 'cue'> => ({
  cue: { ...cue, ...fields },
});

/** Steps that follow the clock have no times of their own. */
const isOnClock = ({ followMode }: CueListStep) => followMode === 'timecode';

/** Under headings that say what they do. */
const explained = <Id extends string>(ids: readonly Id[], headings: Record<Id, string>) => {
  const options = ids.map((value) => ({ value, label: labelFromId(value), group: headings[value] }));
  return [...groupBy(options, ({ group }) => group).values()].flat();
};

/** Only a time is about the cue itself: the others say when the one after it starts. */
export const followModes = explained(cueFollowModes, {
  'wait-for-go': 'The next cue waits',
  'auto-follow': 'The next cue starts after this one',
  'after-previous': 'The next cue starts after this one',
  'with-previous': 'The next cue starts with this one',
  timecode: 'This cue starts at its time',
});
export const trackingModes = explained(cueTrackingModes, {
  state: 'Earlier cues stay',
  track: 'Earlier cues stay',
  'cue-only': 'Earlier cues stay, this one ends with the next',
  block: 'Lights of earlier cues go out',
  solo: 'Lights of earlier cues go out',
  'solo-excluding-shapes': 'The same, but their effects stay',
});

export const MARK_HINT =
  "Pre-position this cue's non-intensity values while its fixtures are dark, even when Move Dark is off.";

/** With a tenth, so that the points of a column stand in line. */
export const formatSeconds = (seconds: number) =>
  Number.isInteger(Math.round(seconds * 1000) / 100) ? seconds.toFixed(1) : formatDecimal(seconds);

interface SecondsFieldProps extends CellProps {
  label: string;
  title?: string;
  field: 'delayTime' | 'followTime' | 'waitTime';
}

function SecondsField({ step, label, title, field, onChange }: SecondsFieldProps) {
  return (
    <NumberField
      aria-label={label}
      title={title}
      value={step[field] ?? 0}
      min={0}
      step={0.1}
      format={formatSeconds}
      disabled={isOnClock(step)}
      onCommit={(value) => onChange({ [field]: value })}
    />
  );
}

/** What shows and edits a cue in each column of its table. */
export const cueColumnControls: Record<string, ComponentType<CellProps>> = {
  number: ({ step, onChange }) => (
    <NumberField
      aria-label="Cue number"
      value={step.cue.number}
      min={-highestItemNumber}
      max={highestItemNumber}
      step={0.1}
      onCommit={(number) => onChange(withCue(step, { number }))}
    />
  ),
  name: ({ step, onChange }) => (
    <TextField
      aria-label="Cue name"
      required
      value={step.label || step.cue.name}
      onCommit={(name) => onChange({ label: name, ...withCue(step, { name, legend: name }) })}
    />
  ),
  fadeIn: ({ step, onChange }) => (
    <NumberField
      aria-label="Cue fade in"
      value={fadeInOf(step)}
      min={0}
      step={0.1}
      format={formatSeconds}
      onCommit={(fadeIn) => onChange(withFadeIn(step, fadeIn))}
    />
  ),
  fadeOut: ({ step, onChange }) => (
    <NumberField
      aria-label="Cue fade out"
      value={fadeOutOf(step)}
      min={0}
      step={0.1}
      format={formatSeconds}
      onCommit={(fadeOut) => onChange(withCue(step, { fadeOut }))}
    />
  ),
  delay: ({ step, onChange, ...cell }) => (
    <SecondsField
      {...cell}
      step={step}
      label="Delay in seconds"
      title={DELAY_HINT}
      field="delayTime"
      onChange={({ delayTime = 0 }) => onChange(withDelayIn(step, delayTime))}
    />
  ),
  follow: ({ step, onChange }) => (
    <Select<FollowMode>
      aria-label="Follow mode"
      value={step.followMode}
      options={followModes}
      onChange={(followMode) => onChange({ followMode })}
    />
  ),
  timecode: ({ step, frameRate, onChange }) => (
    <TimecodeField
      aria-label="Cue timecode"
      value={step.timecodeStart}
      frameRate={frameRate}
      disabled={!isOnClock(step)}
      onCommit={(timecodeStart) => timecodeStart !== step.timecodeStart && onChange({ timecodeStart })}
    />
  ),
  tracking: ({ step, onChange }) => (
    <Select<TrackingMode>
      aria-label="Tracking mode"
      value={step.trackingMode}
      options={trackingModes}
      onChange={(trackingMode) => onChange({ trackingMode })}
    />
  ),
  followTime: (cell) => <SecondsField {...cell} label="Follow time in seconds" field="followTime" />,
  wait: (cell) => <SecondsField {...cell} label="Wait time in seconds" field="waitTime" />,
  link: ({ step, steps = [], onChange }) => (
    <Select
      aria-label="Linked cue"
      value={step.linkStepId ?? ''}
      disabled={isOnClock(step)}
      options={[
        { value: '', label: 'Next' },
        ...steps
          .filter(({ id }) => id !== step.id)
          .map((other) => ({ value: other.id, label: cueListStepLabel(other) })),
      ]}
      onChange={(id) => onChange({ linkStepId: id || undefined })}
    />
  ),
  flags: ({ step, onChange }) => (
    <span className="cue-flags">
      <Key latched={step.mark} title={MARK_HINT} onClick={() => onChange({ mark: !step.mark })}>
        Mark
      </Key>
      <Key latched={step.release} onClick={() => onChange({ release: !step.release })}>
        Release
      </Key>
    </span>
  ),
};
