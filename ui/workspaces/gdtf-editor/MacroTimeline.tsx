/*
 * Draws a macro's steps as a line of buttons sized by their duration, or as a table when the
 * timeline view is off. Clicking a step makes it the single selection in the editor's store;
 * nothing here changes the document.
 */
import { counted } from '../../../domain/core/text';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { childrenOf, collectSubtree, ownText } from '../../../domain/gdtf-document/tree';
import { CheckBox, classes, cssVariables } from '../../shared';
import { Card } from './Card';
import { useEditor, useEditorValue } from './context';
import { singleSelection } from './session';

/** The steps of a macro, as long as they last. */
export function MacroTimeline({ macro }: { macro: GdtfNode }) {
  const { store } = useEditor();
  const [isTimeline, setTimeline] = useEditorValue('isTimeline');
  // Steps are gathered from the whole subtree, so they are found at any depth below the macro, and
  // are numbered from 1 in that order.
  const steps = collectSubtree(macro).filter(({ tag }) => tag === 'MacroDMXStep');
  return (
    <Card title="Fixture macro timeline">
      <CheckBox label="Timeline view" checked={isTimeline} onChange={setTimeline} />
      {steps.length > 0 && (
        <div className={classes('macro-line', !isTimeline && 'as-table')}>
          {steps.map((step, place) => {
            // A step without a duration counts as one second, in the text as well as in the width.
            const duration = ownText(step, 'Duration') ?? '1';
            const note = `${duration} s · ${counted(childrenOf(step, 'MacroDMXValue').length, 'value')}`;
            // The share is the duration times 1000: '2' gives 2000. Zero, negative or unreadable
            // durations fall to the floor of 0.05 and give 50, so such a step can still be seen
            // and clicked.
            return (
              <button
                key={step.id}
                type="button"
                title={`Step ${place + 1}: ${note}`}
                style={cssVariables({ share: Math.max(0.05, Number(duration) || 0) * 1000 })}
                onClick={() => store.setState(singleSelection(step.id))}
              >
                <b>{`Step ${place + 1}`}</b>
                <small>{note}</small>
              </button>
            );
          })}
        </div>
      )}
      <p className="note">This is an offline sequence preview. Editing never sends DMX.</p>
    </Card>
  );
}
