import {
  ArrowDown,
  ArrowDownLeft,
  ArrowLeft,
  ArrowRight,
  ArrowUp,
  ArrowUpRight,
  type LucideIcon,
  MoveDiagonal,
  MoveHorizontal,
  MoveVertical,
} from 'lucide-react';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { AlignMode } from '../../../../domain/stage/align';
import type { Axis } from '../../../../domain/stage/edit-objects';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { alignSceneItems, distributeSceneItems } from '../../../commands/scene/align';
import { selectedSceneObjects } from '../../../commands/scene/editor';
import { leavesFixtures } from '../../../commands/visualiser/selection';
import { Key } from '../../../shared';

/** Towards the audience z grows. */
const alignments: readonly [string, LucideIcon, Axis, AlignMode][] = [
  ['Top', ArrowUp, 'y', 'max'],
  ['Middle Y', MoveVertical, 'y', 'center'],
  ['Bottom', ArrowDown, 'y', 'min'],
  ['Left', ArrowLeft, 'x', 'min'],
  ['Middle X', MoveHorizontal, 'x', 'center'],
  ['Right', ArrowRight, 'x', 'max'],
  ['Front', ArrowDownLeft, 'z', 'max'],
  ['Middle Z', MoveDiagonal, 'z', 'center'],
  ['Back', ArrowUpRight, 'z', 'min'],
];

const distributions: readonly [string, LucideIcon, Axis][] = [
  ['Horizontal', MoveHorizontal, 'x'],
  ['Vertical', MoveVertical, 'y'],
  ['Depth', MoveDiagonal, 'z'],
];

/** Brings what is selected into line, or apart. There is nothing to line up with one thing. */
export function AlignBar({ layoutId }: { layoutId?: string }) {
  const app = useApp();
  const ids = useSlice(app.programmer, (state) => state.selectedSceneObjectIds);
  const objects = useSlice(
    app.show,
    ({ show }) => selectedSceneObjects(show, ids).filter(({ locked }) => !locked).length,
  );
  const fixtures = useSlice(app.show, ({ show }) => selectedFixturesInOrder(show).length);
  const count = objects + (useSlice(app.programmer, leavesFixtures) ? 0 : fixtures);
  if (count < 2) return <p className="scene-align">Select several things to align them.</p>;
  return (
    <div role="toolbar" aria-label="Align and distribute selected objects and fixtures" className="scene-align">
      <span>Align</span>
      {alignments.map(([label, icon, axis, mode]) => (
        <Key
          key={label}
          icon={icon}
          title={label}
          aria-label={label}
          onClick={() => alignSceneItems(app, axis, mode, layoutId)}
        >
          {label}
        </Key>
      ))}
      <span>Distribute</span>
      {distributions.map(([label, icon, axis]) => (
        <Key
          key={label}
          icon={icon}
          title={label}
          aria-label={label}
          disabled={count < 3}
          onClick={() => distributeSceneItems(app, axis, layoutId)}
        >
          {label}
        </Key>
      ))}
    </div>
  );
}
