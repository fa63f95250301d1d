import { compareNumbered } from '../../../domain/core/text';
import { executorName } from '../../../domain/playback/executors';
import { isPlaybackAssigned } from '../../../domain/playback/handles';
import type { ControlLayoutItem, ControlLayoutItemKind, SavedLayout } from '../../../domain/records/layout';
import type { Playback } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';
import { paletteTypeName } from '../palettes/palette-types';

/** Something that a single control can drive. */
export interface ControlTarget {
  id: string;
  name: string;
  groupId?: string;
  groupName?: string;
}

/** The picture that a control shows: its own, or that of what it drives. */
export function shownDrawingId(
  { kind, targetId, buttonDrawingId }: ControlLayoutItem,
  show: Show,
  views: readonly SavedLayout[],
): string | undefined {
  if (buttonDrawingId !== undefined) return buttonDrawingId ?? undefined;
  const lists: Partial<Record<ControlLayoutItemKind, readonly { id: string; buttonDrawingId?: string }[]>> = {
    playback: show.playbacks,
    palette: show.palettes,
    executor: show.executors,
    view: views,
  };
  return lists[kind]?.find(({ id }) => id === targetId)?.buttonDrawingId;
}

/** What there is for controls of this kind. Panels and texts drive nothing. */
export function controlTargets(
  kind: ControlLayoutItemKind,
  show: Show,
  views: readonly SavedLayout[],
): ControlTarget[] {
  switch (kind) {
    case 'playback':
      return playbackTargets(show);
    case 'palette':
      return show.palettes
        .map(({ id, number, name, type }) => ({
          id,
          name: `${number} ${name}`,
          groupId: type,
          groupName: paletteTypeName(type),
        }))
        .sort((a, b) => compareTexts(a.groupName, b.groupName) || compareNumbered(a.name, b.name));
    case 'executor':
      return show.executors.map((executor) => ({
        id: executor.id,
        name: `${executor.number} ${executorName(show, executor)}`,
      }));
    case 'view':
      return views.map(({ id, slot, name }) => ({ id, name: `${slot} ${name}` }));
    default:
      return [];
  }
}

function playbackTargets(show: Show): ControlTarget[] {
  const pages = new Map(show.playbackPages.map((page) => [page.id, `${page.number} ${page.name}`]));
  return show.playbacks
    .filter(isPlaybackAssigned)
    .map((playback) => ({
      id: playback.id,
      name: `${playback.handleNumber} ${contentName(show, playback) ?? playback.label}`,
      groupId: playback.pageId,
      groupName: pages.get(playback.pageId) ?? 'Other',
    }))
    .sort((a, b) => compareNumbered(a.groupName, b.groupName) || compareNumbered(a.name, b.name));
}

function contentName(show: Show, { assignedType, assignedId }: Playback): string | undefined {
  const lists: Partial<Record<Playback['assignedType'], readonly { id: string; name: string }[]>> = {
    cue: show.cues,
    'cue-list': show.cueLists,
    macro: show.macros,
  };
  return lists[assignedType]?.find(({ id }) => id === assignedId)?.name;
}

const compareTexts = (a: string, b: string) => (a < b ? -1 : Number(a > b));
