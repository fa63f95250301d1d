/*
 * Edits the draft fields that belong to the handle itself: name, number, priority and the two
 * modes. What is offered depends on the contents, and each field sends only its own change, so the
 * parent keeps the rest of the draft.
 */
import type { ColourMode, FaderMode } from '../../../../domain/records/cues';
import { NumberField, PrioritySelect } from '../../../fields';
import { CheckBox, Field, Select } from '../../../shared';
import type { DraftProps } from './PlaybackEditor';

/** Name, place, and how the playback meets the others. */
export function HandleFields({ draft, change }: DraftProps) {
  // A master has no name field here, since MasterFields asks for the master's name. Priority and
  // modes are left out for both 'empty' and 'master', so an empty handle keeps just name, text and
  // number.
  const { contents } = draft;
  // "Hide text" can be changed only with a drawing set and no image being worked on; its tick is
  // kept meanwhile. The hint on the colour mode appears for Fade To Fader together with Add. It
  // only advises: neither value is changed for the user.
  return (
    <div className="editor-fields">
      {contents !== 'master' && (
        <Field label="Name" className="wide">
          <input required value={draft.name} onChange={(event) => change({ name: event.currentTarget.value })} />
        </Field>
      )}
      {contents !== 'master' && (
        <CheckBox
          label="Hide text"
          disabled={!draft.buttonDrawingId || draft.isImageBusy}
          checked={draft.hideButtonText}
          onChange={(hideButtonText) => change({ hideButtonText })}
        />
      )}
      <Field label="ID / handle">
        <NumberField
          value={draft.handleNumber}
          integer
          min={1}
          commitWhileTyping
          onCommit={(handleNumber) => change({ handleNumber })}
        />
      </Field>
      {contents !== 'empty' && contents !== 'master' && (
        <>
          <Field label="Priority">
            <PrioritySelect value={draft.priority} onChange={(priority) => change({ priority })} />
          </Field>
          <Field label="Fader mode">
            <Select<FaderMode>
              value={draft.faderMode}
              options={[
                { value: 'normal', label: 'Normal' },
                { value: 'fade-to-fader', label: 'Fade To Fader' },
              ]}
              onChange={(faderMode) => change({ faderMode })}
            />
          </Field>
          <Field
            label="Colour / effect dimmer mode"
            hint={
              draft.faderMode === 'fade-to-fader' && draft.colourMode === 'add'
                ? 'Fade To Fader needs Replace (LTP) to reach its own colour'
                : undefined
            }
          >
            <Select<ColourMode>
              value={draft.colourMode}
              options={[
                { value: 'add', label: 'Add' },
                { value: 'replace', label: 'Replace (LTP)' },
              ]}
              onChange={(colourMode) => change({ colourMode })}
            />
          </Field>
        </>
      )}
    </div>
  );
}
