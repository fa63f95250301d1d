/*
 * Lists the segments of a fixture and lets each follow a certain dimmer, none, or an automatic
 * choice. The options are built once from the intensity attributes and shared by all rows. To keep
 * the memoised rows still, the dimmers are first reduced to a string, which changes only when a
 * dimmer does. The caller holds the masters and has to pass a steady `onChoose`, or all rows are
 * drawn again.
 */
import { memo, useMemo } from 'react';
import type { EditedAttribute } from '../../../../../domain/fixtures/edit-mode';
import type { Segment } from '../../../../../domain/records/fixture-types';
import { Select } from '../../../../shared';

interface SegmentMastersProps {
  segments: readonly Pick<Segment, 'id' | 'name'>[];
  attributes: readonly EditedAttribute[];
  /**
   * A segment without an entry is automatic; null is an entry of its own.
   */
  masters: ReadonlyMap<string, number | null>;
  /** Null for no master, nothing for the automatic choice. */
  onChoose(segmentId: string, channel: number | null | undefined): void;
}

/** Which dimmer each cell follows. */
export function SegmentMasters({ segments, attributes, masters, onChoose }: SegmentMastersProps) {
  // One line for each dimmer, the channel before the name. Edits to other attributes yield the
  // same string, so the memo below keeps its options.
  const dimmers = attributes
    .filter(({ attribute }) => attribute.group === 'intensity')
    .map(({ attribute: { name, channel } }) => `${channel} ${name}`)
    .join('\n');
  const options = useMemo(() => masterOptions(dimmers), [dimmers]);
  return (
    <section className="segment-masters">
      <h3>Segment dimmer masters</h3>
      <p className="caption">Choose which fixture dimmer master gates each segment in the visualiser.</p>
      {segments.map(({ id, name }) => (
        <SegmentMaster key={id} id={id} name={name} master={masters.get(id)} options={options} onChoose={onChoose} />
      ))}
    </section>
  );
}

function masterOptions(dimmers: string) {
  const channels = dimmers.split('\n').flatMap((line) => {
    // Takes a line apart again: `5 Dimmer` becomes the value `5` with the label `Dimmer · DMX 5`.
    // The empty line that is left when there are no dimmers doesn't match and gives no option.
    const [, channel, name] = /^(\d+) (.*)$/.exec(line) ?? [];
    return channel ? [{ value: channel, label: `${name} · DMX ${channel}` }] : [];
  });
  return [{ value: '', label: 'Automatic' }, { value: 'none', label: 'No master' }, ...channels];
}

interface SegmentMasterProps extends Pick<SegmentMastersProps, 'onChoose'> {
  id: string;
  name: string;
  /**
   * Null is shown as `none` and undefined as the empty value; choosing reverses this and turns
   * other values back into numbers.
   */
  master: number | null | undefined;
  options: ReturnType<typeof masterOptions>;
}

/** Memoised: a panel has hundreds of cells. */
const SegmentMaster = memo(function SegmentMaster({ id, name, master, options, onChoose }: SegmentMasterProps) {
  return (
    <div>
      <span title={name}>{name}</span>
      <Select
        isOneOfMany
        aria-label={`${name} dimmer master`}
        value={master === null ? 'none' : String(master ?? '')}
        options={options}
        onChange={(value) => onChoose(id, value === 'none' ? null : value === '' ? undefined : Number(value))}
      />
    </div>
  );
});
