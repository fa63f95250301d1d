/*
 * Lists the findings of the last check, errors first, under a line of totals. Each entry names the
 * place, the message and the present value, and a click passes the finding to `showFinding`.
 * Ordering, counting and cutting the list are done here at each render; the findings themselves
 * are not changed.
 */
import { ChevronRight } from 'lucide-react';
import { gdtfKindLabel, gdtfNodePathLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfDocument, GdtfFinding } from '../../../domain/gdtf-document/records';
import { childrenOf, findGdtfNode, firstChild, fixtureTypeNode, ownText } from '../../../domain/gdtf-document/tree';
import { Icon } from '../../shared';
import { Card } from './Card';
import { useEditor, useEditorSlice } from './context';
import { showFinding } from './navigation';
import { SeverityMark } from './SeverityMark';

/** So many are read at most; whoever mends them sees the next ones. */
const mostShown = 500;

/** What is missing: each line leads to its field. */
export function Findings() {
  const session = useEditor();
  // Both come from the same check, so paths and current values are looked up in the very document
  // that the findings speak of, even if the store's own document were a newer one.
  const { document, findings } = useEditorSlice(({ checked }) => checked);
  // Filtering keeps the order within each group, and the list is cut only after the groups are
  // joined. With 600 notices and 20 errors, all 20 errors and 480 notices are shown, and the note
  // speaks of 120 more.
  const errors = findings.filter(({ severity }) => severity === 'error');
  // They come first: until they are mended, nothing can be applied.
  const inOrder = [...errors, ...findings.filter(({ severity }) => severity !== 'error')];
  const modes = childrenOf(firstChild(fixtureTypeNode(document), 'DMXModes'), 'DMXMode').length;
  // The words are singular; the line below adds an “s” unless the count is exactly 1, so 0 gives
  // “errors”. They also serve as keys and must differ.
  const sum: [number, string][] = [
    [errors.length, 'error'],
    [findings.length - errors.length, 'notice'],
    [modes, 'mode'],
    [Object.keys(document.assets).length, 'asset'],
  ];
  return (
    <Card title="Fixture checks">
      <p className="findings-sum">
        {sum.map(([count, what], place) => (
          <span key={what}>
            {place > 0 && <span className="visually-hidden"> · </span>}
            <b>{count}</b> {count === 1 ? what : `${what}s`}
          </span>
        ))}
      </p>
      {findings.length === 0 && <p>Document checks passed. Preview and test the fixture before live use.</p>}
      <div className="findings">
        {inOrder.slice(0, mostShown).map((finding) => (
          <button
            key={`${finding.nodeId} ${finding.field} ${finding.message}`}
            type="button"
            onClick={() => showFinding(session, finding)}
          >
            <SeverityMark severity={finding.severity} />
            <small>{placeOf(document, finding)}</small>
            <span>
              {`${finding.severity === 'error' ? 'Error' : 'Notice'}: ${finding.message}`}
              <em>{currentValue(document, finding)}</em>
            </span>
            <Icon of={ChevronRight} />
          </button>
        ))}
      </div>
      {findings.length > mostShown && (
        <p className="note">{`${findings.length - mostShown} more will be shown when these are resolved.`}</p>
      )}
    </Card>
  );
}

/**
 * A finding may concern a node as a whole; then there is no field and the path stands alone.
 */
const placeOf = (document: GdtfDocument, { nodeId, field }: GdtfFinding) =>
  `${gdtfNodePathLabel(document, nodeId)}${field ? ` → ${gdtfKindLabel(field)}` : ''}`;

/**
 * An empty value and an absent one are told apart: an empty text is shown as a pair of quotes with
 * nothing between, while undefined, or a finding without a field, adds nothing.
 */
function currentValue(document: GdtfDocument, { nodeId, field }: GdtfFinding): string {
  const value = field ? ownText(findGdtfNode(document, nodeId), field) : undefined;
  return value === undefined ? '' : ` Current value: “${value}”.`;
}
