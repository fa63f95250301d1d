import type { GridRectangle } from '../../../domain/layout/grid-placement';
import type { ControlLayoutItem, ControlWindow } from '../../../domain/records/layout';

/** A control as it is before anybody has said what it shall be. */
export function newItem(area: GridRectangle): ControlLayoutItem {
  const id = crypto.randomUUID();
  return {
    id,
    kind: 'panel',
    ...area,
    hideFlash: true,
    hideTimedFlash: true,
    panel: newPanel(id),
    text: 'Text',
    fontSize: 24,
    fontWeight: 400,
    colour: '#ffffff',
    textAlign: 'left',
    verticalAlign: 'top',
    backgroundColour: 'transparent',
  };
}

export function newPanel(itemId: string): ControlWindow {
  return { id: `layout-panel-${itemId}`, title: 'Playbacks', view: 'playbacks', x: 1, y: 1, w: 6, h: 6 };
}
