/*
 * Lets the editor choose what a handle holds: first the type, then the item of that type. Nothing
 * is written to the show; each choice sends a partial draft through change. Cues go through
 * chooseCue, masters get a fresh master draft and a fader range, and cue lists and macros set an
 * id and perhaps a name. That name follows the chosen item until the user has given the handle one
 * of his own.
 */
import {
  chooseCue,
  createMasterDraft,
  type PlaybackContents,
  type PlaybackDraft,
} from '../../../../domain/playback/editing';
import { isMasterType, masterMaximumLevel, masterTypeNames, masterTypes } from '../../../../domain/playback/masters';
import type { Show } from '../../../../domain/records/show';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { Field, Select } from '../../../shared';
import { MasterFields } from './MasterFields';
import type { DraftProps } from './PlaybackEditor';

interface Numbered {
  id: string;
  number: number;
  name: string;
}

/**
 * Describes the second field for a type: its label, its blank entry and where its items come from.
 */
interface Choice {
  label: string;
  /** What stands there before anything is chosen. */
  none: string;
  items(show: Show): readonly Numbered[];
}

/**
 * 'empty' and 'master' have no entry, so the item field is not drawn for them; a master gets
 * MasterFields instead.
 */
const choices: Partial<Record<PlaybackContents, Choice>> = {
  cue: { label: 'Playback', none: 'Create/update from contents below', items: (show) => show.cues },
  'cue-list': { label: 'Cue list', none: 'Choose cue list', items: (show) => show.cueLists },
  macro: { label: 'Macro', none: 'Choose macro', items: (show) => show.macros },
};

/**
 * Each master type is an option of its own, written with the prefix 'master:', though the draft
 * keeps 'master' and the type apart.
 */
const types: { value: string; label: string }[] = [
  { value: 'empty', label: 'Empty' },
  { value: 'cue', label: 'Playback' },
  { value: 'cue-list', label: 'Cue List' },
  { value: 'macro', label: 'Macro' },
  ...masterTypes.map((type) => ({ value: `master:${type}`, label: masterTypeNames[type] })),
];

/** What the handle holds. */
export function AssignmentFields({ draft, change }: DraftProps) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const { contents, assignedId = '' } = draft;
  const choice = choices[contents];

  const chooseType = (value: string) => {
    // 'master:grand' becomes 'grand' and passes the test below; a value without the prefix, such
    // as 'macro', is unchanged and goes on.
    const type = value.replace('master:', '');
    if (isMasterType(type)) {
      const master = createMasterDraft(show, type);
      // The old id is cleared and the range reset to the full span of the new type, since limits
      // set for another type need not fit.
      change({ contents: 'master', assignedId: undefined, master, masterMin: 0, masterMax: masterMaximumLevel(type) });
      return;
    }
    const next = value as PlaybackContents;
    if (next === 'cue') {
      // Takes the first cue, or undefined when the show has none.
      change(chooseCue(show.cues[0]));
      return;
    }
    // The first item is chosen at once. For 'empty' there is no choice, so the id is cleared and
    // the name stays.
    const first = choices[next]?.items(show)[0];
    change({ contents: next, assignedId: first?.id, ...nameAfter(draft, show, first) });
  };
  const chooseItem = (id: string) => {
    if (contents === 'cue') {
      change(chooseCue(show.cues.find((cue) => cue.id === id)));
      return;
    }
    // The blank entry matches no item, which clears the id and leaves the name alone.
    const item = choice?.items(show).find((candidate) => candidate.id === id);
    change({ assignedId: item?.id, ...nameAfter(draft, show, item) });
  };
  const cueList = contents === 'cue-list' ? show.cueLists.find(({ id }) => id === assignedId) : undefined;
  return (
    <section className="editor-section">
      <h3>Assignment</h3>
      <div className="editor-fields">
        <Field label="Type">
          <Select<string>
            value={contents === 'master' ? `master:${draft.master.type}` : contents}
            options={types}
            onChange={chooseType}
          />
        </Field>
        {choice && (
          <Field
            label={choice.label}
            hint={contents === 'cue-list' ? describeCueList(cueList?.name, cueList?.steps.length) : undefined}
          >
            <Select
              value={assignedId}
              options={[
                { value: '', label: choice.none },
                ...choice.items(show).map(({ id, number, name }) => ({ value: id, label: `${number} ${name}` })),
              ]}
              onChange={chooseItem}
            />
          </Field>
        )}
      </div>
      {contents === 'master' && <MasterFields draft={draft} change={change} />}
    </section>
  );
}

/**
 * The defaults apply when no cue list is found, giving "No cue list selected, 0 step(s)".
 */
const describeCueList = (name = 'No cue list selected', steps = 0) => `${name}, ${steps} step(s)`;

/** A handle without a name of its own is called after what it holds. */
function nameAfter({ name, assignedId, contents }: PlaybackDraft, show: Show, item: Numbered | undefined) {
  // Looks up the item held until now, so the draft passed in must be the one from before the
  // change.
  const before = choices[contents]?.items(show).find(({ id }) => id === assignedId);
  // A name is the user's own if it differs from the old item's name, is not of the form "Handle
  // 12" and is not blank. A handle called "Intro" after the list "Intro" takes the name "Verse"
  // with the next list, while "My key" stays.
  const isOwn = name !== before?.name && !/^Handle \d+$/.test(name) && name.trim() !== '';
  return item && !isOwn ? { name: item.name } : {};
}
