import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, useMemo, useRef } from 'react';
import { capitalise } from '../../../domain/core/text';
import type { OutputEngineResult } from '../../../domain/engine/runtime';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { ProgrammerValue, ProgrammerValues } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import { showIndex, targetAttribute, targetFixture } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { drivingSource } from '../../commands/programmer/driving-source';
import { Cell, Row, Table } from '../../shared';
import { formatDecimal } from '../../shared/format';

const ROW_HEIGHT = 40;

/** Everything that the programmer holds, and who really drives it. */
export function LiveValues() {
  const app = useApp();
  const values = useSlice(app.programmer, ({ programmer }) => programmer.values);
  const rows = useMemo(() => new ValueRows(values), [values]);
  const table = useRef<HTMLDivElement>(null);
  const virtualizer = useVirtualizer({
    count: rows.count,
    getScrollElement: () => table.current?.closest('.control-list') ?? null,
    estimateSize: () => ROW_HEIGHT,
    scrollMargin: table.current?.offsetTop ?? 0,
    overscan: 6,
  });
  const drawn = virtualizer.getVirtualItems();
  const { scrollMargin } = virtualizer.options;
  const above = (drawn[0]?.start ?? scrollMargin) - scrollMargin;
  const below = virtualizer.getTotalSize() + scrollMargin - (drawn.at(-1)?.end ?? scrollMargin);
  return (
    <div ref={table} className="live-values" hidden={rows.count === 0}>
      <h3 className="caption">Live Programmer Values</h3>
      <Table
        label="Live Programmer Values"
        columns={[
          { heading: 'Fixture' },
          { heading: 'Attribute' },
          { heading: 'Value', figure: true },
          { heading: 'Source', spare: true },
        ]}
      >
        {above > 0 && <tr style={{ height: above }} />}
        {drawn.map(({ index }) => {
          const row = rows.at(index);
          return row && <ValueRow key={`${row.targetId} ${row.attribute}`} {...row} />;
        })}
        {below > 0 && <tr style={{ height: below }} />}
      </Table>
    </div>
  );
}

interface ValueRowProps {
  targetId: string;
  attribute: string;
  entry: ProgrammerValue;
}

/** The values one after the other. There may be thousands, of which a few are in sight. */
class ValueRows {
  readonly count: number;
  private readonly targets: { targetId: string; first: number }[] = [];

  constructor(private readonly values: ProgrammerValues) {
    let count = 0;
    for (const targetId of Object.keys(values)) {
      this.targets.push({ targetId, first: count });
      count += Object.keys(values[targetId] ?? {}).length;
    }
    this.count = count;
  }

  at(index: number): ValueRowProps | undefined {
    const target = this.targets.findLast(({ first }) => first <= index);
    const [attribute, entry] =
      Object.entries(this.values[target?.targetId ?? ''] ?? {})[index - (target?.first ?? 0)] ?? [];
    return target && attribute && entry ? { targetId: target.targetId, attribute, entry } : undefined;
  }
}

const ValueRow = memo(function ValueRow({ targetId, attribute, entry }: ValueRowProps) {
  const app = useApp();
  const { show } = app.show.getState();
  const source = useSlice(app.output, ({ displayed }) => sourceOf(show, displayed, targetId, attribute));
  return (
    <Row>
      <Cell>{targetName(show, targetId)}</Cell>
      <Cell>{targetAttribute(show, targetId, attribute)?.name ?? attribute}</Cell>
      <Cell figure>
        <b>{formatDecimal(entry.value)}%</b>
      </Cell>
      <Cell spare className="caption">
        {source ?? capitalise(entry.source)}
      </Cell>
    </Row>
  );
});

function targetName(show: Show, targetId: string): string {
  const fixture = targetFixture(show, targetId);
  if (!fixture) return targetId;
  const label = fixtureDisplayLabel(fixture);
  const cell = (showIndex(show).personality(fixture).segments ?? []).find(
    ({ id }) => targetId === `${fixture.id}.${id}`,
  );
  return cell ? `${label} · ${cell.name}` : label;
}

function sourceOf(show: Show, { engine }: OutputEngineResult, targetId: string, key: string): string | undefined {
  const record = drivingSource(show, engine, targetId, key);
  if (!record) return undefined;
  const { source, valueSource = source, valueGenerator = source === 'Home' ? 'Default' : 'Direct' } = record;
  return `${valueSource} - ${valueGenerator}`;
}
