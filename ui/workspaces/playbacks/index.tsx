/*
 * Shows the handles of the open page, or a single handle, as a full workspace or inside a panel.
 * One hook picks the handles, and the row turns them into strips with their selection, mode marks
 * and the panel's options. The page steps and tabs stand either in the body or in the panel's
 * header. Only the full workspace adds the mode hint and the footer with its summary.
 */
import { useMemo } from 'react';
import { counted } from '../../../domain/core/text';
import type { ControlWindow } from '../../../domain/records/layout';
import type { Playback } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { GlobalMode } from '../../app/stores/modes';
import { useModeMarks } from '../../commands/modes/use-marks';
import { PlaybackRow } from '../../shared';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import { HandleStrip } from './HandleStrip';
import { PageSteps } from './PageSteps';
import { PageTabs } from './PageTabs';
import { PlaybackPanelSettings } from './PlaybackPanelSettings';
import { PlaybackSettingsKey, usePlaybacksPerPage } from './PlaybackSettings';
import './playbacks.css';
import { Summary } from './Summary';
import { shownHandles } from './shown-handles';
import { useNarrowStrips } from './use-narrow-strips';
import { useActivePage } from './use-pages';

export const workspace: WorkspaceParts = {
  component: PlaybacksWorkspace,
  panelActions: PlaybackActions,
  panelSettings: PlaybackPanelSettings,
};

/** What a press on a playback does now. */
const hints: Record<GlobalMode, string> = {
  none: 'Select a handle, then use its action buttons',
  record: 'Record mode: tap a playback to store the programmer or add a new page',
  edit: 'Edit mode: tap a playback to open settings or tap a page to rename it',
  delete: 'Delete mode: tap a page to delete it or mark handles to clear',
  move: 'Move mode: drag pages into order or select a playback, then its destination handle',
};

/** The operator's fader wing: the handles of one page. */
function PlaybacksWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const locked = useSlice(app.window, (state) => state.locked);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const cueCount = useSlice(app.show, ({ show }) => show.cues.length);
  const selectedId = useSlice(app.playback, (state) => state.selectedPlaybackId);
  const handles = useShownHandles(panel);
  // Stands after the hooks because React needs the same ones in the same order on every render,
  // even when the panel's setting changes.
  if (panel?.singlePlaybackId) return <HandleRow handles={handles} panel={panel} />;

  const present = handles.filter((handle) => handle.assignedType !== 'empty');
  // The selected playback may be empty or on another page. With handle 1 empty and 2 and 3
  // assigned, the summary then describes handle 2, while the stored selection stays as it is. On a
  // page without assigned handles this is undefined.
  const selected = present.find((handle) => handle.id === selectedId) ?? present[0];
  // The header of a panel has room for the pages, but it has no keys while the interface is locked.
  const hasOwnTabs = !panel || panel.hideHeader === true || locked;
  return (
    <div className="playbacks-workspace">
      {hasOwnTabs && (
        <div className="playbacks-toolbar">
          <PageSteps />
          <PageTabs />
          {!panel && <p className="caption">{hints[mode]}</p>}
          {!panel && <PlaybackSettingsKey />}
        </div>
      )}
      <HandleRow handles={handles} panel={panel} />
      {!panel && (
        <footer>
          <Summary playback={selected} />
          <p className="caption">
            <span>{`${counted(cueCount, 'cue')} recorded`}</span>
            <span>Use global Record then tap a playback to store the current programmer.</span>
          </p>
        </footer>
      )}
    </div>
  );
}

/** The keys of its panel's header. */
function PlaybackActions({ panel }: { panel: ControlWindow }) {
  // Without a header the body draws the steps and tabs itself.
  if (panel.hideHeader) return null;
  return (
    <>
      <PageSteps />
      <PageTabs />
      <PlaybackSettingsKey panel={panel} />
    </>
  );
}

function HandleRow({ handles, panel }: { handles: readonly Playback[]; panel?: ControlWindow }) {
  const app = useApp();
  const selectedId = useSlice(app.playback, (state) => state.selectedPlaybackId);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marks = useModeMarks('playback');
  // The ref has to sit on the element around the row, whose size is observed. Eight handles need 8
  // × 98 = 784 pixels, so an area 700 wide turns narrow, provided that it is at least 184 high.
  // Before the first measurement the strips are wide.
  const { area, isNarrow } = useNarrowStrips(handles.length);
  return (
    <div ref={area} className="handle-area">
      <PlaybackRow className={isNarrow ? 'narrow' : undefined}>
        {handles.map((playback) => {
          // `target` is taken out because an empty handle is no target in delete mode: it has
          // nothing to clear. The other marks pass through unchanged.
          const { target, ...others } = marks(playback.id);
          return (
            <HandleStrip
              key={playback.id}
              playback={playback}
              selected={playback.id === selectedId && mode !== 'delete' && mode !== 'move'}
              target={target && !(mode === 'delete' && playback.assignedType === 'empty')}
              {...others}
              hideFlash={panel?.hideFlash}
              hideTimedFlash={panel?.hideTimedFlash}
              drawingId={panel?.singlePlaybackId ? panel.buttonDrawingId : undefined}
            />
          );
        })}
      </PlaybackRow>
    </div>
  );
}

/**
 * Picks the handles in the order in which they are drawn, and keeps the same array until the
 * playbacks, page, count or single handle change.
 */
function useShownHandles(panel: ControlWindow | undefined): Playback[] {
  const app = useApp();
  const playbacks = useSlice(app.show, ({ show }) => show.playbacks);
  const page = useActivePage();
  const count = usePlaybacksPerPage(panel);
  const singleId = panel?.singlePlaybackId;
  return useMemo(() => {
    // A single handle is found by its id in the whole show, so turning the page does not affect
    // it. If its playback is gone, the list is empty.
    if (singleId) return playbacks.filter(({ id }) => id === singleId);
    // A show without pages has no active one and yields no handles.
    return page ? shownHandles(playbacks, page.id, count) : [];
  }, [playbacks, page, count, singleId]);
}
