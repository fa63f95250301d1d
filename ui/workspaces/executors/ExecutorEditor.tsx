import { useMemo, useState } from 'react';
import { roundToTenth } from '../../../domain/core/numbers';
import { playbackName } from '../../../domain/playback/contents';
import type { Executor } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import {
  type ExecutorDraft,
  type ExecutorTime,
  longestExecutorTime,
  saveExecutor,
} from '../../commands/playback/edit-executor';
import { NumberField } from '../../fields';
import { CheckBox, Field, Select } from '../../shared';
import { ButtonImageSection } from '../drawings/ButtonImageSection';
import { ItemForm } from '../ItemForm';
import type { ItemEditorProps } from '../item-editor-props';
import './executors.css';

const actions: { value: Executor['action']; label: string }[] = [
  { value: 'flash', label: 'Flash' },
  { value: 'timed-flash', label: 'Timed Flash' },
  { value: 'toggle', label: 'Toggle On/Off' },
];

const times: [ExecutorTime, string][] = [
  ['fadeIn', 'Fade in'],
  ['fadeOut', 'Fade out'],
  ['timedDuration', 'Timed duration'],
];

/** Which playback an executor plays, and how. */
export function ExecutorEditor({ item: executor, close }: ItemEditorProps<'executor'>) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const [title] = useState(`Edit Executor ${executor.number}`);
  const [draft, setDraft] = useState<ExecutorDraft>(executor);
  const change = (fields: Partial<ExecutorDraft>) => setDraft((last) => ({ ...last, ...fields }));
  const playbacks = useMemo(() => playbackOptions(show, executor.playbackId), [show, executor.playbackId]);
  return (
    <ItemForm
      title={title}
      subtitle="Playback assignment, action and executor-specific timing"
      className="executor-editor"
      onClose={close}
      save={() => saveExecutor(app, executor.id, draft)}
    >
      <Field label="Name" className="wide">
        <input required value={draft.name} onChange={(event) => change({ name: event.currentTarget.value })} />
      </Field>
      <Field label="ID / slot">
        <NumberField value={draft.number} integer min={1} onCommit={(number) => change({ number })} />
      </Field>
      <Field label="Playback" className="playback-choice">
        <Select value={draft.playbackId} options={playbacks} onChange={(playbackId) => change({ playbackId })} />
      </Field>
      <Field label="Action" className="action-choice">
        <Select value={draft.action} options={actions} onChange={(action) => change({ action })} />
      </Field>
      {times.map(([field, label]) => (
        <Field key={field} label={label}>
          <NumberField
            value={draft[field]}
            min={0}
            max={longestExecutorTime}
            step={0.1}
            format={(seconds) => seconds.toFixed(1)}
            onCommit={(seconds) => change({ [field]: roundToTenth(seconds) })}
          />
        </Field>
      ))}
      <div className="all">
        <CheckBox
          label="Clear other executors"
          checked={draft.clearOtherExecutors === true}
          onChange={(clearOtherExecutors) => change({ clearOtherExecutors })}
        />
        <p className="caption">
          On activation, fade out other executor-triggered playbacks using their executor fade-out times.
          Slider-triggered playbacks are left running.
        </p>
      </div>
      <ButtonImageSection image={draft} onChange={change} />
    </ItemForm>
  );
}

/** The handles in use on all pages. One that has been emptied or deleted since stands there as long as it is chosen. */
function playbackOptions(show: Show, chosenId: string) {
  const pages = byId(show.playbackPages);
  const pageOf = (pageId: string) => pages.get(pageId)?.number ?? 0;
  const used = show.playbacks
    .filter(({ assignedType }) => assignedType !== 'empty')
    .sort((a, b) => pageOf(a.pageId) - pageOf(b.pageId) || a.handleNumber - b.handleNumber)
    .map((playback) => ({
      value: playback.id,
      label: `${playback.handleNumber} ${playbackName(show, playback) ?? playback.label}`,
    }));
  const options = [{ value: '', label: 'Empty' }, ...used];
  if (options.some(({ value }) => value === chosenId)) return options;
  const chosen = byId(show.playbacks).get(chosenId);
  return [...options, { value: chosenId, label: chosen ? `${chosen.handleNumber} Empty` : 'Missing playback' }];
}
