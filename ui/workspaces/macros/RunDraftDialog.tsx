import { Play } from 'lucide-react';
import { macroStepSummary, macroStepTitle } from '../../../domain/macros/steps';
import type { Macro, MacroStep } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Dialog, Key } from '../../shared';

interface RunDraftDialogProps {
  macro: Macro;
  onClose(): void;
  onRun(): void;
}

/** Nothing that a service has written runs before somebody has seen it. */
export function RunDraftDialog({ macro, onClose, onRun }: RunDraftDialogProps) {
  const { number, name, description, mode, steps, script } = macro;
  return (
    <Dialog
      title={`Run macro ${number} ${name}?`}
      subtitle={description}
      closeLabel="Close"
      onClose={onClose}
      actions={
        <>
          <Key onClick={onClose}>Review first</Key>
          <Key look="primary" icon={Play} onClick={onRun}>
            Run
          </Key>
        </>
      }
    >
      {mode === 'javascript' ? <pre className="drafted-script">{script}</pre> : <DraftedSteps steps={steps} />}
    </Dialog>
  );
}

function DraftedSteps({ steps }: { steps: readonly MacroStep[] }) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  return (
    <ol className="drafted-steps">
      {steps.map((step) => (
        <li key={step.id}>
          <b>{macroStepTitle(step)}</b> {macroStepSummary(step, show)}
          {step.kind === 'loop' && <DraftedSteps steps={step.steps} />}
          {step.kind === 'if' && <DraftedSteps steps={[...step.then, ...step.else]} />}
        </li>
      ))}
    </ol>
  );
}
