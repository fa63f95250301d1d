import type { CueList } from '../../../domain/cues/records';
import type { ControlWindow } from '../../../domain/layout/records';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { classes, EmptyState } from '../../shared';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import { CueTable } from './CueTable';
import './cue-lists.css';
import { ListColumn } from './ListColumn';
import { ListControls, useListColumn } from './ListControls';
import { Transport } from './Transport';
import { useReportedCueList } from './use-shown-list';

export const workspace: WorkspaceParts = { component: CueListsWorkspace, panelActions: CueListActions };

/** One cue list at a time: its transport and its cues. */
function CueListsWorkspace({ panel }: WorkspaceProps) {
  const cueList = useReportedCueList();
  const [showsLists] = useListColumn(panel);
  return (
    <div className={classes('cue-lists-workspace', showsLists && 'with-lists')}>
      {showsLists && <ListColumn shown={cueList} />}
      {(!panel || panel.hideHeader) && (
        <div className="cue-list-toolbar">
          {!panel && <Hint cueList={cueList} />}
          <ListControls panel={panel} asIcons={panel !== undefined} />
        </div>
      )}
      <section className="cue-list">
        <Transport cueList={cueList} />
        {cueList ? (
          <CueTable key={cueList.id} cueList={cueList} />
        ) : (
          <EmptyState
            title="No cue lists"
            body="Create a cue list, then record the current programmer as ordered steps."
          />
        )}
      </section>
    </div>
  );
}

/** The keys of its panel's header. */
function CueListActions({ panel }: { panel: ControlWindow }) {
  return panel.hideHeader ? null : <ListControls panel={panel} asIcons />;
}

/** What a press on a cue does now. */
function Hint({ cueList }: { cueList: CueList | undefined }) {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const hasSource = useSlice(app.modes, ({ moveSource }) => moveSource?.kind === 'cue-list-step');
  return <p className="caption">{hintOf(mode, hasSource, cueList)}</p>;
}

function hintOf(mode: string, hasSource: boolean, cueList: CueList | undefined): string {
  switch (mode) {
    case 'delete':
      return 'Delete mode: tap a cue list or cue row to confirm deletion';
    case 'record':
      return 'Record mode: tap an existing cue to replace or merge, or tap an insertion line to record a new cue';
    case 'move':
      return hasSource
        ? 'Move mode: tap the destination row for the selected cue'
        : 'Move mode: tap a cue row, then tap its destination row';
    default: {
      if (!cueList) return 'Create a cue list, then record programmer states as ordered steps';
      const state = cueList.active ? 'running' : 'stopped';
      return `${cueList.steps.length} cue(s), ${state}${cueList.paused ? ', paused' : ''}; tap a cue row to set Next`;
    }
  }
}
