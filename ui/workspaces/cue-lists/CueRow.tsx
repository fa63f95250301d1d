import { CornerDownLeft } from 'lucide-react';
import { type MouseEvent, memo, type PointerEvent } from 'react';
import type { CueList, CueListStep } from '../../../domain/cues/records';
import { useApp } from '../../app/context';
import { jumpCueList, updateCueListStep } from '../../commands/playback/cue-lists';
import { useStepProgress } from '../../commands/playback/use-step-progress';
import { Cell, CueNumberCell, IconKey, type Marks, Row } from '../../shared';
import { cueColumnControls } from './cells';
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
}

const FIELDS = 'input, textarea, select, [contenteditable], [role="textbox"], [role="spinbutton"], button, label';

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
  ...marks
}: CueRowProps) {
  const app = useApp();
  const progress = useStepProgress(runningList);
  const change = (fields: Partial<CueListStep>) => updateCueListStep(app, cueListId, step.id, fields);
  const press = () => pressCueListStep(app, cueListId, step);

  // A mode wants the cue itself, so its fields stay out of the way.
  const pointerDown = (event: PointerEvent) => {
    if (!marks.target || event.button !== 0 || isWithin(event.target, 'button')) return;
    event.preventDefault();
    press();
  };
  const click = (event: MouseEvent) => {
    if (!marks.target && !isWithin(event.target, FIELDS)) press();
  };
  return (
    <Row cue={cue} {...marks} data-place={place} onPointerDown={pointerDown} onClick={click}>
      {columns.map(({ id, figure }) => {
        const Control = cueColumnControls[id];
        const control = Control && <Control step={step} steps={steps} frameRate={frameRate} onChange={change} />;
        return id === 'number' ? (
          <CueNumberCell key={id} number={control} progress={progress} />
        ) : (
          <Cell key={id} figure={figure} className={`cue-${id}`}>
            {control}
          </Cell>
        );
      })}
      {hasFiller && <Cell />}
      <Cell className="cue-actions">
        <IconKey
          icon={CornerDownLeft}
          look="quiet"
          label="Goto cue"
          onClick={() => jumpCueList(app, cueListId, step.id)}
        />
      </Cell>
    </Row>
  );
});

const isWithin = (target: EventTarget, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;
