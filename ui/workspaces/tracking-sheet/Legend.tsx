/*
 * Draws a tracking status as an icon with its label, and a legend that shows each status once.
 * Both read the icon table, so an entry added there appears in the legend as well, in the order of
 * the table.
 */
import { Ban, CornerDownRight, Link2, type LucideIcon, Square } from 'lucide-react';
import { labelFromId } from '../../../domain/core/text';
import type { TrackingStatus } from '../../../domain/engine/tracking-sheet';
import { Icon } from '../../shared';

/**
 * The Record type lets the compiler ask for an icon whenever TrackingStatus gets another member.
 */
const icons: Readonly<Record<TrackingStatus, LucideIcon>> = {
  stored: Square,
  referenced: Link2,
  tracked: CornerDownRight,
  blocked: Ban,
};

/** Where a value comes from. Its shape says it without colour. */
export function Status({ of }: { of: TrackingStatus }) {
  return (
    <span className={`status ${of}`}>
      <Icon of={icons[of]} small />
      {labelFromId(of)}
    </span>
  );
}

export function Legend() {
  return (
    <div className="sheet-legend">
      <p className="caption">
        Stored, palette-referenced, tracked and blocked values use the same state calculation as live output.
      </p>
      <ul>
        {(Object.keys(icons) as TrackingStatus[]).map((status) => (
          <li key={status}>
            <Status of={status} />
          </li>
        ))}
      </ul>
    </div>
  );
}
