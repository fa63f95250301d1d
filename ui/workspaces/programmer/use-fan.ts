import { useEffect, useRef, useState } from 'react';
import { clampNumber } from '../../../domain/core/numbers';
import { type Fan, fanAttributeValues, startFan } from '../../../domain/programmer/attribute-values';
import { attributeRange } from '../../../domain/programmer/display-colour';
import { useApp } from '../../app/context';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { useSlice } from '../../app/store';
import { editedTargets } from '../../commands/programmer/attributes';
import { setProgrammerValues, whileDragging } from '../../commands/programmer/values';
import { useEditedFixtures } from './use-editor';

const keys = ['pan', 'tilt'] as const;
type Axis = (typeof keys)[number];

const isAxis = (key: string): key is Axis => key === 'pan' || key === 'tilt';

/** Pan and tilt of several fixtures, spread around where they started. A new selection begins anew. */
export function useFan() {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const signature = fixtures.map(({ id }) => id).join('\0');
  const direction = useSlice(app.timing, (state) => state.overlapDirection);
  const [isActive, setActive] = useState(false);
  const [fans, setFans] = useState<{ signature: string } & Partial<Record<Axis, Fan>>>({ signature });
  const latest = useRef(fans);
  const put = (next: typeof fans) => {
    latest.current = next;
    setFans(next);
  };

  const begin = (key: Axis) => startFan(app.programmer.getState().live.values, editedTargets(app, key));
  const apply = (key: Axis, fan: Fan, options?: ProgrammerChangeOptions) => {
    const targets = editedTargets(app, key);
    const [first] = targets;
    if (!first) return;
    const { overlapDirection } = app.timing.getState();
    setProgrammerValues(
      app,
      fanAttributeValues(fan, targets, overlapDirection, attributeRange(first.attribute)),
      options,
    );
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another direction spreads the fixtures anew
  useEffect(() => {
    for (const key of keys) {
      const fan = latest.current[key];
      if (isActive && fan?.isTouched && latest.current.signature === signature) apply(key, fan, whileDragging);
    }
  }, [direction]);

  return {
    isActive,
    direction,
    toggle() {
      setActive(!isActive);
      put(isActive ? { signature } : { signature, pan: begin('pan'), tilt: begin('tilt') });
    },
    /** Where the control stands; nothing while no fan moves this attribute. */
    shown: (key: string) =>
      isActive && isAxis(key) && fans.signature === signature ? fans[key]?.driverValue : undefined,
    /** False when the fan has nothing to do with the attribute: then it is set like any other. */
    move(key: string, value: number, options?: ProgrammerChangeOptions): boolean {
      if (!isActive || !isAxis(key)) return false;
      const known = latest.current.signature === signature ? latest.current : { signature };
      const fan = known[key] ?? begin(key);
      const range = editedTargets(app, key)[0];
      if (!fan || !range) return false;
      const { min, max } = attributeRange(range.attribute);
      const moved = { ...fan, driverValue: clampNumber(value, min, max), isTouched: true };
      put({ ...known, [key]: moved });
      apply(key, moved, options);
      return true;
    },
  };
}
