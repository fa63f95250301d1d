import type { ControlLayoutItem } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { ButtonDrawingArtwork, FitText } from '../../shared';

interface ControlFaceProps {
  item: ControlLayoutItem;
  target: { buttonDrawingId?: string };
  children?: string;
}

/** The picture of the control, or that of what it drives, and the name. */
export function ControlFace({ item, target, children }: ControlFaceProps) {
  const app = useApp();
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  const drawingId = item.buttonDrawingId === undefined ? target.buttonDrawingId : item.buttonDrawingId;
  return (
    <>
      <ButtonDrawingArtwork drawings={drawings} drawingId={drawingId} />
      {children !== undefined && <FitText>{children}</FitText>}
    </>
  );
}
