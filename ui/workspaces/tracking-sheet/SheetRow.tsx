/*
 * Draws one row of the tracking sheet, which is one attribute of one fixture in the step that is
 * shown. The row's own data comes in as props, while palettes, colours and names are read from the
 * show through slices. An edited time goes to withFixtureTiming or withValueTiming, and store
 * writes the cue they give back into the step.
 */
import { memo } from 'react';
import { labelFromId } from '../../../domain/core/text';
import { fadeCurves } from '../../../domain/cues/choices';
import { withFixtureTiming, withValueTiming } from '../../../domain/cues/own-times';
import { cueListStepLabel } from '../../../domain/cues/transport';
import type { ValueTarget } from '../../../domain/cues/value-targets';
import { paletteColourHex } from '../../../domain/engine/master-colours';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import type { TrackingSheetRow } from '../../../domain/engine/tracking-sheet';
import { attributeLabel } from '../../../domain/programmer/attribute-banks';
import type { CueListStep, TimingCurve, ValueTiming } from '../../../domain/records/cues';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { updateCueListStep } from '../../commands/playback/cue-lists';
import { NumberField } from '../../fields';
import { Cell, classes, cssVariables, Key, Row, Select } from '../../shared';
import { formatDecimal } from '../../shared/format';
import { formatSeconds } from '../cue-lists/cells';
import { Status } from './Legend';

/** In letters. What is longer gets narrow ones. */
const WIDEST_NAME = 10;

interface SheetRowProps {
  /** Among the rows of the table. */
  place: number;
  /**
   * Together with the id of the step it says where store writes.
   */
  cueListId: string;
  /**
   * The step that is shown. Times are written into its cue, also when the value itself comes from
   * an earlier one.
   */
  step: CueListStep;
  row: TrackingSheetRow;
  target: ValueTarget;
  /** The first row of its fixture. */
  begins: boolean;
  /** The step that the value comes from. */
  origin: CueListStep | undefined;
  selected: boolean;
  onShowOrigin(row: TrackingSheetRow): void;
}

/**
 * With memo a row is skipped while its props stay the same. Each prop is compared by identity, so
 * a callback made anew at every drawing of the table would draw all rows in sight again.
 */
export const SheetRow = memo(function SheetRow({
  place,
  cueListId,
  step,
  row,
  target: { number, label },
  begins,
  origin,
  selected,
  onShowOrigin,
}: SheetRowProps) {
  const app = useApp();
  // Both groups of timing cells get the same effectiveTiming, so where neither the fixture nor the
  // attribute has a time of its own they show the same one.
  const { fixtureId, attribute, status, paletteId, fixtureTiming, attributeTiming, effectiveTiming } = row;
  const { cue } = step;
  const palette = useSlice(app.show, ({ show }) => byId(show.palettes).get(paletteId ?? ''));
  const colour = useSlice(app.show, ({ show }) => paletteColourHex(show, paletteId));
  // Gives false for a row without a value, which the cell shows as a dash. The test is for
  // undefined, so a value of 0 is still resolved and shown as a number.
  const value = useSlice(
    app.show,
    ({ show }) =>
      row.value !== undefined && resolvePaletteValue(show, fixtureId, attribute, { value: row.value, paletteId }),
  );
  const name = useSlice(app.show, ({ show }) => attributeLabel(show.personalities, attribute));
  // Only these two let the attribute times be edited. In tracked and blocked rows those fields are
  // disabled, while the fixture times stay open in every row.
  const isOwn = status === 'stored' || status === 'referenced';
  // A helper that gives back the very same cue has changed nothing, and then the step is not
  // written.
  const store = (changed: typeof cue) => {
    if (changed !== cue) updateCueListStep(app, cueListId, step.id, { cue: changed });
  };
  // The number is printed bold and then cut from the front of the label by its length, so the
  // label has to begin with it: 12 and "12 Spot" leave " Spot".
  return (
    <Row
      selected={selected}
      data-place={place}
      className={`${isOwn ? 'own' : 'earlier'} ${begins ? 'begins' : 'again'}`}
    >
      <Cell className="target" title={label}>
        <b>{number}</b>
        {label.slice(number.length)}
      </Cell>
      <Cell className={classes('attribute', name.length > WIDEST_NAME && 'long')} title={name}>
        {name}
      </Cell>
      <Cell className="origin">
        <Status of={status} />
        {status === 'tracked' && origin && (
          <Key look="quiet" title={`Show cue ${cueListStepLabel(origin)}`} onClick={() => onShowOrigin(row)}>
            {`Cue ${origin.cue.number}`}
          </Key>
        )}
      </Cell>
      <Cell figure className="value">
        {value === false ? '—' : formatDecimal(value)}
      </Cell>
      <Cell className="reference">
        {colour && <i style={cssVariables({ gel: colour })} />}
        {palette?.name ?? paletteId ?? '—'}
      </Cell>
      <TimingCells
        name={`${label} fixture`}
        own={fixtureTiming}
        effective={effectiveTiming}
        onChange={(timing) => store(withFixtureTiming(cue, fixtureId, timing))}
      />
      <TimingCells
        name={`${label} ${name}`}
        own={attributeTiming}
        effective={effectiveTiming}
        disabled={!isOwn}
        onChange={(timing) => store(withValueTiming(cue, fixtureId, attribute, timing))}
      />
    </Row>
  );
});

interface TimingCellsProps {
  name: string;
  /**
   * Undefined as a whole, or lacking single keys, where no time was set here.
   */
  own: ValueTiming | undefined;
  /**
   * Complete, so that there is something to show for each key that own lacks.
   */
  effective: Required<ValueTiming>;
  disabled?: boolean;
  /**
   * Gets only the one key that was edited.
   */
  onChange(timing: ValueTiming): void;
}

const curves = fadeCurves.map((value) => ({ value, label: labelFromId(value) }));

/** Own times are bright, those that come from elsewhere dim. */
function TimingCells({ name, own, effective, disabled, onChange }: TimingCellsProps) {
  // Each key is judged alone. With own times of { fadeTime: 2 } the fade is bright, while delay
  // and curve are dim and show the effective ones. A time of 0 counts as set.
  const lookOf = (key: keyof ValueTiming) => (own?.[key] === undefined ? 'input inherited' : 'input');
  // One key picks the look, the shown time and the field that is sent: 1.5 in the fade field sends
  // { fadeTime: 1.5 }.
  const seconds = (key: 'fadeTime' | 'delayTime', label: string) => (
    <Cell figure>
      <NumberField
        aria-label={`${name} ${label}`}
        className={lookOf(key)}
        min={0}
        step={0.1}
        format={formatSeconds}
        disabled={disabled}
        value={own?.[key] ?? effective[key]}
        onCommit={(time) => onChange({ [key]: time })}
      />
    </Cell>
  );
  return (
    <>
      {seconds('fadeTime', 'fade')}
      {seconds('delayTime', 'delay')}
      <Cell>
        <Select<TimingCurve>
          aria-label={`${name} curve`}
          className={lookOf('curve')}
          isOneOfMany
          disabled={disabled}
          value={own?.curve ?? effective.curve}
          options={curves}
          onChange={(curve) => onChange({ curve })}
        />
      </Cell>
    </>
  );
}
