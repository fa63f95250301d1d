import { Bookmark, CornerDownLeft, PanelRight } from 'lucide-react';
import { type FocusEvent, type KeyboardEvent, type MouseEvent, memo, type PointerEvent } from 'react';
import type { CueList, CueListStep } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { jumpCueList, updateCueListStep } from '../../commands/playback/cue-lists';
import { useStepProgress } from '../../commands/playback/use-step-progress';
import { Cell, CueNumberCell, classes, Icon, IconKey, type Marks, Row } from '../../shared';
import { leaveFieldIn } from '../../shared/page/focus-release';
import { cueColumnControls, MARK_HINT } from './cells';
import type { ShownColumn } from './columns';
import { pressCueListStep } from './press-step';

interface CueRowProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  /** Among the rows of the table. */
  place: number;
  cueListId: string;
  step: CueListStep;
  /** Of the whole list; absent while no column needs them. */
  steps?: readonly CueListStep[];
  columns: readonly ShownColumn[];
  /** Takes the spare width while the names are hidden. */
  hasFiller: boolean;
  frameRate: number;
  cue?: 'current' | 'next';
  /** The list, when this is the cue that it plays. */
  runningList?: CueList;
  /** Whether the panel beside the table shows this cue, another one, or is closed. */
  setting: 'shown' | 'other' | 'closed';
  onShowSetting(stepId: string | undefined): void;
  isSelected: boolean;
  onSelectStep(stepId: string): void;
}

const FIELDS = 'input, textarea, select, [contenteditable], [role="textbox"], [role="spinbutton"], button, label';

/** Whoever types on a key has come to it from a time field with Tab, and takes it for the next one: Enter plays nothing. */
const notTyped = {
  onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { key, currentTarget } = event;
    if (key.length === 1 && key !== ' ') currentTarget.dataset.typed = '';
    else if (key === 'Enter' && currentTarget.dataset.typed !== undefined) event.preventDefault();
  },
  onBlur({ currentTarget }: FocusEvent<HTMLElement>) {
    delete currentTarget.dataset.typed;
  },
};

/** Memoised: a GO draws only the rows whose cue comes or goes. */
export const CueRow = memo(function CueRow({
  place,
  cueListId,
  step,
  steps,
  columns,
  hasFiller,
  frameRate,
  cue,
  runningList,
  setting,
  onShowSetting,
  isSelected,
  onSelectStep,
  ...marks
}: CueRowProps) {
  const app = useApp();
  const progress = useStepProgress(runningList);
  const change = (fields: Partial<CueListStep>) => updateCueListStep(app, cueListId, step.id, fields);

  const pointerDown = ({ target }: PointerEvent) => {
    if (marks.target || setting !== 'other' || isWithin(target, '.setting-key')) return;
    leaveFieldIn(document.body);
    onShowSetting(step.id);
  };
  // Also in a mode: the table can be dragged by its rows, and whoever does that presses none.
  const click = ({ target }: MouseEvent) => {
    if (!marks.target) onSelectStep(step.id);
    if (!isWithin(target, FIELDS)) pressCueListStep(app, cueListId, step);
  };
  const mark = step.mark && (
    <span className="cue-mark" role="img" title={MARK_HINT} aria-label="Marked">
      <Icon of={Bookmark} small />
    </span>
  );
  return (
    <Row
      cue={cue}
      {...marks}
      selected={setting === 'shown' || isSelected}
      data-place={place}
      onPointerDown={pointerDown}
      onClick={click}
    >
      {columns.map(({ id, figure }) => {
        const Control = cueColumnControls[id];
        const control = Control && <Control step={step} steps={steps} frameRate={frameRate} onChange={change} />;
        return id === 'number' ? (
          <CueNumberCell key={id} number={control} progress={progress} />
        ) : (
          <Cell key={id} figure={figure} className={`cue-${id}`}>
            {control}
            {id === 'name' && mark}
          </Cell>
        );
      })}
      {hasFiller && <Cell>{mark}</Cell>}
      <Cell className="cue-actions">
        <IconKey
          icon={CornerDownLeft}
          look="quiet"
          label="Goto cue"
          aria-label={`Goto cue ${step.cue.number}`}
          data-midi-label="Goto cue"
          {...notTyped}
          onClick={() => jumpCueList(app, cueListId, step.id)}
        />
        <IconKey
          icon={PanelRight}
          look="quiet"
          className={classes('setting-key', setting === 'shown' && 'active')}
          aria-pressed={setting === 'shown'}
          label={`Cue Setting for cue ${step.cue.number}`}
          onClick={() => onShowSetting(setting === 'shown' ? undefined : step.id)}
        />
      </Cell>
    </Row>
  );
});

const isWithin = (target: EventTarget, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;
