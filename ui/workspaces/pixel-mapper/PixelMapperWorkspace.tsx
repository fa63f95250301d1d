import { useEffect, useState } from 'react';
import { activePixelLayout } from '../../../domain/pixel-mapper/mapping';
import type { PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { classes, cssVariables } from '../../shared';
import { layerColumnArea } from '../../shared/tables/areas';
import { ColumnHandle, usePaneWidth } from '../ColumnHandle';
import type { WorkspaceProps } from '../workspace';
import { ArrangeBar } from './ArrangeBar';
import { LayerStack } from './LayerStack';
import { MappedPixels } from './MappedPixels';
import { PixelBar } from './PixelBar';
import { PixelStage } from './PixelStage';
import './pixel-mapper.css';
import { useCellSelection } from './use-cell-selection';

/** Paints moving patterns over fixtures, which stand as cells on a canvas. */
export default function PixelMapperWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const layout = useSlice(app.show, ({ show }) => activePixelLayout(show));
  return layout ? <LayoutWorkspace layout={layout} isBare={panel?.hideSettings === true} /> : null;
}

function LayoutWorkspace({ layout, isBare }: { layout: PixelMapperLayout; isBare: boolean }) {
  const app = useApp();
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const [isEdit, setEdit] = useState(false);
  useEffect(() => {
    if (mode !== 'edit' && mode !== 'move') setEdit(false);
  }, [mode]);
  const canEditCells = !isBare && (isEdit || mode === 'move');
  const choice = useCellSelection(layout, canEditCells);
  const [width, resize] = usePaneWidth('pixelMapperLayers', layerColumnArea);
  return (
    <div className={classes('pixel-workspace', isBare && 'bare')} style={cssVariables({ layers: `${width}px` })}>
      {!isBare && <PixelBar choice={choice} isEdit={isEdit} canEditCells={canEditCells} onEdit={setEdit} />}
      <section className="pixel-stage" aria-label="Canvas">
        <PixelStage choice={choice} isEditing={canEditCells} />
        {canEditCells && <ArrangeBar choice={choice} />}
      </section>
      {canEditCells ? (
        <MappedPixels choice={choice} hasLayoutFields={isEdit} />
      ) : (
        <>
          <ColumnHandle
            label="Resize Pixel Mapper layers column"
            {...layerColumnArea}
            width={width}
            edge="left"
            onResize={resize}
          />
          <LayerStack />
        </>
      )}
    </div>
  );
}
