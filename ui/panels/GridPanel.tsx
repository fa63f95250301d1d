import { Frame, Grid2x2, Move, X } from 'lucide-react';
import { memo } from 'react';
import { controlLayoutBackgroundTint } from '../../domain/layout/control-layout';
import type { ControlWindow } from '../../domain/records/layout';
import { useApp } from '../app/context';
import { closePanel } from '../commands/layout/panels';
import { classes, IconKey, Panel } from '../shared';
import { PanelActions } from '../workspaces/PanelActions';
import { View } from '../workspaces/View';
import { workspaces } from '../workspaces/workspaces';
import { FloatingSettings } from './FloatingSettings';
import { PanelSettings } from './PanelSettings';
import { useArranging } from './use-arranging';

interface GridPanelProps {
  panel: ControlWindow;
  /** Where panels overlap, the higher one is seen. */
  level: number;
  isEditing: boolean;
  /** In the hand: it can be moved, resized and set up. */
  isArranged: boolean;
  isNew: boolean;
  isClosing: boolean;
  onArrange(panelId: string | null): void;
}

/** Memoised: while one panel is dragged or changes, the others are left alone. */
export const GridPanel = memo(function GridPanel({
  panel,
  level,
  isEditing,
  isArranged,
  isNew,
  isClosing,
  onArrange,
}: GridPanelProps) {
  const app = useApp();
  const { id, view, x, y, w, h, controlLayout } = panel;
  const isControlLayout = view === 'control-layout';
  const title = isControlLayout
    ? `${controlLayout?.number ?? 1} ${controlLayout?.name ?? 'Control Layout'}`
    : panel.title;
  const tint = isControlLayout ? controlLayoutBackgroundTint(controlLayout?.background) : undefined;
  const arranging = useArranging(panel);

  return (
    <Panel
      title={title}
      icon={workspaces[view]?.icon ?? Grid2x2}
      hideHeader={panel.hideHeader && !isEditing}
      area={{ x, y, w, h }}
      className={classes(isArranged && 'layout-mode', tint && 'tinted', isNew && 'entering', isClosing && 'closing')}
      bodyClassName={isArranged && !isControlLayout ? 'arranged' : undefined}
      style={{ zIndex: isArranged ? 100 : level, background: tint }}
      data-midi-scope={`window:${id}:${view}`}
      onPointerDown={isArranged ? arranging.pressHeader : undefined}
      actions={
        <>
          <PanelActions panel={panel} />
          {isEditing && (
            <span className="panel-chrome">
              {isArranged && <IconKey icon={Move} look="quiet" label={`Move ${title}`} {...arranging.handle('move')} />}
              {isArranged && isControlLayout && <FloatingSettings panel={panel} />}
              <IconKey
                icon={Frame}
                look="quiet"
                latched={isArranged}
                label={isArranged ? 'Exit layout mode' : 'Layout mode'}
                onClick={() => onArrange(isArranged ? null : id)}
              />
              <IconKey icon={X} look="quiet" label={`Close ${title}`} onClick={() => closePanel(app, id)} />
            </span>
          )}
        </>
      }
    >
      {isArranged && !isControlLayout && <PanelSettings panel={panel} />}
      <div className="panel-content" inert={isArranged && !isControlLayout}>
        <View id={view} panel={panel} />
      </div>
      {isArranged && (
        <>
          <button
            type="button"
            className="resize-handle right"
            aria-label="Resize width"
            {...arranging.handle('right')}
          />
          <button
            type="button"
            className="resize-handle bottom"
            aria-label="Resize height"
            {...arranging.handle('bottom')}
          />
          <button type="button" className="resize-handle corner" aria-label="Resize" {...arranging.handle('corner')} />
        </>
      )}
    </Panel>
  );
});
