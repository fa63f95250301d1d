import type { PlaybackTiming } from '../../../../domain/playback/editing';
import { NumberField } from '../../../fields';
import type { DraftProps } from './PlaybackEditor';

const headings = ['Fade in', 'Hold duration', 'Fade out'];

const rows: { name: string; fields: (PlaybackTiming | undefined)[] }[] = [
  { name: 'Fader', fields: ['faderFadeIn', undefined, 'faderFadeOut'] },
  { name: 'Flash', fields: ['flashFadeIn', undefined, 'flashFadeOut'] },
  { name: 'Timed flash', fields: ['timedFlashFadeIn', 'timedFlashDuration', 'timedFlashFadeOut'] },
];

/** Seconds that the handle takes for itself. A cue list has no flash. */
export function TimingFields({ draft, change }: DraftProps) {
  const shown = draft.contents === 'cue-list' ? rows.slice(0, 1) : rows;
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
          {shown.map(({ name, fields }) => (
            <tr key={name}>
              <th scope="row">{name}</th>
              {fields.map((field, place) => (
                <td key={headings[place]}>
                  {field && (
                    <NumberField
                      aria-label={`${name} ${headings[place]?.toLowerCase()}`}
                      value={draft[field]}
                      min={0}
                      step={0.1}
                      commitWhileTyping
                      onCommit={(seconds) => change({ [field]: seconds })}
                    />
                  )}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
