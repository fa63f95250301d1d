import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { CatalogueTarget } from '../../../domain/control/catalogue';
import {
  type MappedFunction,
  type MappedTarget,
  mappedLabel,
  mappingInput,
} from '../../../domain/control/mapping-list';
import { labelFromId } from '../../../domain/core/text';
import type { MidiMapping } from '../../../domain/records/control';
import { Icon } from '../../shared';
import { MappingRow } from './MappingRow';
import './mapping-list.css';

interface MappingListProps {
  functions: readonly MappedFunction[];
  describe(targetId: string): CatalogueTarget | undefined;
  onEditTarget(mapping: MidiMapping): void;
}

/** A target is one line with what moves it. Open, it shows how. */
export function MappingList({ functions, ...row }: MappingListProps) {
  return (
    <div className="mapping-list goes-on">
      {functions.map(({ name, targets, count }) => (
        <details key={name} className="mapped-function" open>
          <summary>
            <Icon of={ChevronRight} small />
            <b>{labelFromId(name)}</b>
            <span>{count}</span>
          </summary>
          <div>
            {targets.map((target) => (
              <Target key={target.targetId} target={target} {...row} />
            ))}
          </div>
        </details>
      ))}
    </div>
  );
}

interface TargetProps extends Omit<MappingListProps, 'functions'> {
  target: MappedTarget;
}

function Target({ target: { targetId, label, mappings }, describe, onEditTarget }: TargetProps) {
  const [isOpen, setOpen] = useState(false);
  return (
    <details className="mapped-target" open={isOpen} onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      <summary>
        <Icon of={ChevronRight} small />
        <b title={label}>{label}</b>
        <small>{mappings.map(mappingInput).join(' · ')}</small>
        <span>{mappings.length}</span>
      </summary>
      {isOpen &&
        mappings.map((mapping) => (
          <MappingRow
            key={mapping.id}
            mapping={mapping}
            label={mappedLabel(mapping, describe(targetId))}
            onEditTarget={() => onEditTarget(mapping)}
          />
        ))}
    </details>
  );
}
