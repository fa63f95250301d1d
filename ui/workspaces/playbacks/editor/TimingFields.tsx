/*
 * Draws the times of a playback draft as a table that is built from data: each row says which
 * draft field stands under which heading. The draft's `contents` decides the rows and columns, and
 * a committed number goes to the editor as a change of that single field.
 */
import type { PlaybackTiming } from '../../../../domain/playback/editing';
import { NumberField } from '../../../fields';
import type { DraftProps } from './PlaybackEditor';

/**
 * These texts are the column titles and also the keys by which a row finds its field; in lower
 * case they end the accessible names of the inputs.
 */
type Heading = 'Fade in' | 'Hold duration' | 'Fade out';

interface TimingRow {
  name: string;
  /**
   * A heading that a row lacks leaves an empty cell.
   */
  fields: { [Name in Heading]?: PlaybackTiming };
  /** Stands right below, where it is read in time. */
  note?: string;
}

const fader: TimingRow = {
  name: 'Fader',
  fields: { 'Fade in': 'faderFadeIn', 'Fade out': 'faderFadeOut' },
  note: 'A hand moves the fader at once. Fade To Fader takes colours and positions along with it.',
};
const flashes: TimingRow[] = [
  { name: 'Flash', fields: { 'Fade in': 'flashFadeIn', 'Fade out': 'flashFadeOut' } },
  {
    name: 'Timed flash',
    fields: { 'Fade in': 'timedFlashFadeIn', 'Hold duration': 'timedFlashDuration', 'Fade out': 'timedFlashFadeOut' },
  },
];

/** Seconds that the handle takes for itself. A cue list has no flash. */
export function TimingFields({ draft, change }: DraftProps) {
  const hasFlash = draft.contents !== 'cue-list';
  // Only the timed flash has a hold duration, so without flash rows that column would be empty.
  const headings: Heading[] = hasFlash ? ['Fade in', 'Hold duration', 'Fade out'] : ['Fade in', 'Fade out'];
  const rows = hasFlash ? [fader, ...flashes] : [fader];
  return (
    <section className="editor-section">
      <h3>Playback timing</h3>
      <table className="editor-timing">
        <thead>
          <tr>
            <td />
            {headings.map((heading) => (
              <th key={heading} scope="col">
                {heading}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ name, fields, note }) => [
            <tr key={name}>
              <th scope="row">{name}</th>
              {headings.map((heading) => {
                // Undefined for the fader under 'Hold duration', for example. Its cell is still
                // drawn, or 'Fade out' would slip from the third column into the second.
                const field = fields[heading];
                return (
                  <td key={heading}>
                    {field && (
                      <NumberField
                        aria-label={`${name} ${heading.toLowerCase()}`}
                        value={draft[field]}
                        min={0}
                        step={0.1}
                        commitWhileTyping
                        onCommit={(seconds) => change({ [field]: seconds })}
                      />
                    )}
                  </td>
                );
              })}
            </tr>,
            note && (
              <tr key="note">
                <td colSpan={headings.length + 1} className="editor-note">
                  {note}
                </td>
              </tr>
            ),
          ])}
        </tbody>
      </table>
    </section>
  );
}
