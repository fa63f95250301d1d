import { mapUnchanged, withFields } from '../core/identity';
import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { trimmedText } from '../core/text';
import type { ButtonDrawing, ButtonImage } from '../records/button-drawings';
import type { ControlLayoutItem, ControlWindow } from '../records/layout';
import type { Palette } from '../records/palettes';
import type { Show } from '../records/show';
import { parseButtonSvgCached, sanitiseButtonSvg } from './parse';

const nameOr = (name: unknown) => trimmedText(name) || 'Button Drawing';

/** Refused like any drawing, with an error that says why. */
export function createButtonDrawing(name: string, svg: string): ButtonDrawing {
  return { id: createId('button-drawing'), name: nameOr(name), svg: sanitiseButtonSvg(svg), updatedAt: Date.now() };
}

/** Changes the show, and of its drawings only this one: others may have been drawn elsewhere meanwhile. */
export function upsertButtonDrawing({ buttonDrawings }: Pick<Show, 'buttonDrawings'>, drawing: ButtonDrawing): void {
  const place = buttonDrawings.findIndex(({ id }) => id === drawing.id);
  buttonDrawings.splice(place < 0 ? buttonDrawings.length : place, 1, drawing);
}

export const waitForImage = 'Wait for the button image to finish, or Cancel to discard changes.';

/** Changes the show: what an editor has drawn comes in, and the item gets its picture. */
export function storeButtonImage(
  show: Pick<Show, 'buttonDrawings'>,
  item: { buttonDrawingId?: string },
  { buttonDrawingId, newDrawings = [] }: ButtonImage,
): void {
  for (const drawing of newDrawings) upsertButtonDrawing(show, drawing);
  if (buttonDrawingId) item.buttonDrawingId = buttonDrawingId;
  else delete item.buttonDrawingId;
}

type DrawingUsers = Pick<Show, 'palettes' | 'groups' | 'playbacks' | 'executors' | 'views'>;

/**
 * Keeps each drawing once and points every button to it. Buttons whose drawing is missing or refused lose it, and the
 * artwork that palettes of older shows hold in themselves becomes a drawing.
 */
export function normaliseButtonDrawings(
  show: DrawingUsers & { buttonDrawings: unknown },
): DrawingUsers & { drawings: ButtonDrawing[] } {
  const drawings = new DrawingCollection(show.buttonDrawings);
  const withKeptDrawing = <T extends { buttonDrawingId?: string }>(user: T): T =>
    withFields<{ buttonDrawingId?: string }>(user, { buttonDrawingId: drawings.keptId(user.buttonDrawingId) }) as T;
  const withKeptArtwork = (panel: ControlWindow) => withLayoutDrawings(panel, drawings);
  return {
    palettes: mapUnchanged(show.palettes, (palette) => withoutOwnSvg(withKeptDrawing(palette), drawings)),
    groups: mapUnchanged(show.groups, withKeptDrawing),
    playbacks: mapUnchanged(show.playbacks, (playback) => {
      const { buttonDrawingId, hideButtonText } = withKeptDrawing(playback);
      const hides = typeof hideButtonText === 'boolean' ? hideButtonText : buttonDrawingId !== undefined;
      return withFields(playback, { buttonDrawingId, hideButtonText: hides });
    }),
    executors: mapUnchanged(show.executors, withKeptDrawing),
    views: mapUnchanged(show.views, (view) =>
      withFields(withKeptDrawing(view), { windows: mapUnchanged(view.windows, withKeptArtwork) }),
    ),
    drawings: drawings.list,
  };
}

class DrawingCollection {
  readonly list: ButtonDrawing[] = [];
  private readonly idsBySvg = new Map<string, string>();
  private readonly keptIds = new Map<string, string>();

  constructor(stored: unknown) {
    for (const entry of Array.isArray(stored) ? stored : []) {
      const svg = isRecord(entry) ? parseButtonSvgCached(entry.svg) : undefined;
      if (!svg || typeof entry.id !== 'string' || !entry.id) continue;
      const twin = this.idsBySvg.get(svg);
      this.keptIds.set(entry.id, twin ?? entry.id);
      if (!twin)
        this.keep(
          withFields(entry, { name: nameOr(entry.name), svg, updatedAt: Number(entry.updatedAt) || Date.now() }),
        );
    }
  }

  keptId(id: string | null | undefined): string | undefined {
    return id ? this.keptIds.get(id) : undefined;
  }

  /** The drawing with this artwork, made when there is none yet. */
  idOfSvg(svg: string, name: string): string {
    return this.idsBySvg.get(svg) ?? this.keep(createButtonDrawing(name, svg));
  }

  private keep(drawing: ButtonDrawing): string {
    this.list.push(drawing);
    this.idsBySvg.set(drawing.svg, drawing.id);
    return drawing.id;
  }
}

function withoutOwnSvg(palette: Palette, drawings: DrawingCollection): Palette {
  if (!('buttonSvg' in palette)) return palette;
  const { buttonSvg, ...withoutSvg } = palette;
  const svg = palette.buttonDrawingId ? undefined : parseButtonSvgCached(buttonSvg);
  if (!svg) return withoutSvg;
  return { ...withoutSvg, buttonDrawingId: drawings.idOfSvg(svg, `${palette.name} button`) };
}

/** Buttons on control layouts may show artwork of their own, also those in panels that a layout holds. */
function withLayoutDrawings(panel: ControlWindow, drawings: DrawingCollection): ControlWindow {
  const layout = panel.controlLayout;
  if (!layout) return panel;
  const items = mapUnchanged(layout.items, (item: ControlLayoutItem) =>
    withFields(item, {
      buttonDrawingId: drawings.keptId(item.buttonDrawingId) ?? item.buttonDrawingId,
      panel: item.panel && withLayoutDrawings(item.panel, drawings),
    }),
  );
  return withFields(panel, { controlLayout: withFields(layout, { items }) });
}
