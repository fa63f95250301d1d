/*
 * Draws the cell that tells where a value comes from, trying three cases in turn: no palette id,
 * an id that the show does not have, and a palette that is found.
 */
import { capitalise } from '../../../domain/core/text';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Cell, classes } from '../../shared';

/** Whether a value of a playback is its own, or which palette gives it. */
export function ValueSource({ paletteId }: { paletteId: string | undefined }) {
  const app = useApp();
  // Stands before the first return because hooks must run in the same order on each render.
  // Without an id the result goes unused.
  const palette = useSlice(app.show, ({ show }) => byId(show.palettes).get(paletteId ?? ''));
  if (!paletteId) {
    return <Source title="This value is stored directly in the playback." label="Direct value" />;
  }
  if (!palette) {
    const title = `The referenced preset ${paletteId} is not available in this show file.`;
    return <Source title={title} label="Missing preset" detail={paletteId} isMissing />;
  }
  // Number 4 with the name Red gives the label "4 Red".
  const { number, name, type } = palette;
  const kind = `${capitalise(type)} preset`;
  return <Source title={`${kind} ${number}: ${name}`} label={`${number} ${name}`} detail={kind} />;
}

interface SourceProps {
  title: string;
  label: string;
  detail?: string;
  isMissing?: boolean;
}

/**
 * Only a direct value comes without a detail and so gets the default text.
 */
function Source({ title, label, detail = 'Stored in this playback', isMissing }: SourceProps) {
  return (
    <Cell className={classes('value-source', isMissing && 'missing')} title={title}>
      <b>{label}</b>
      <small>{detail}</small>
    </Cell>
  );
}
