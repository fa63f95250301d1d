import {
  AlignHorizontalDistributeCenter,
  AlignHorizontalJustifyCenter,
  AlignVerticalDistributeCenter,
  AlignVerticalJustifyCenter,
  type LucideIcon,
} from 'lucide-react';
import type { ArrangeDirection } from '../../../domain/pixel-mapper/arrange';
import { useApp } from '../../app/context';
import { alignPixelSelection, countSelected, distributePixelSelection } from '../../commands/pixel-mapper/cells';
import { Key } from '../../shared';
import type { CellChoice } from './use-cell-selection';

const keys: readonly [string, LucideIcon, typeof alignPixelSelection, ArrangeDirection][] = [
  ['Align Horizontal', AlignVerticalJustifyCenter, alignPixelSelection, 'horizontal'],
  ['Align Vertical', AlignHorizontalJustifyCenter, alignPixelSelection, 'vertical'],
  ['Distribute Horizontal', AlignHorizontalDistributeCenter, distributePixelSelection, 'horizontal'],
  ['Distribute Vertical', AlignVerticalDistributeCenter, distributePixelSelection, 'vertical'],
];

/** Its strip stays while cells are edited, so that the canvas keeps its size. It is empty below two. */
export function ArrangeBar({ choice }: { choice: CellChoice }) {
  const app = useApp();
  const count = countSelected(choice);
  return (
    <div className="arrange-bar">
      {count > 1 && (
        <>
          <b>{`${count} ${choice.mode === 'fixtures' ? 'fixtures' : 'sub-fixtures'} selected`}</b>
          {keys.map(([label, icon, arrange, direction]) => (
            <Key key={label} icon={icon} title={label} onClick={() => arrange(app, choice, direction)}>
              {label}
            </Key>
          ))}
        </>
      )}
    </div>
  );
}
