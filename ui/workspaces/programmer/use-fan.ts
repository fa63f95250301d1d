import { useEffect, useRef, useState } from 'react';
import { arraysEqual } from '../../../domain/core/identity';
import { clampNumber } from '../../../domain/core/numbers';
import { attributeLevels, type Fan, fanAttributeValues, startFan } from '../../../domain/programmer/attribute-values';
import { attributeRange } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { useSlice } from '../../app/store';
import { beginsMove } from '../../commands/level-moves';
import { editedTargets, type MoveOptions } from '../../commands/programmer/attributes';
import { presentOf } from '../../commands/programmer/present';
import { setProgrammerValues, whileDragging } from '../../commands/programmer/values';
import { useEditedFixtures } from './use-editor';

const keys = ['pan', 'tilt'] as const;
type Axis = (typeof keys)[number];

const isAxis = (key: string): key is Axis => key === 'pan' || key === 'tilt';

export interface FanState {
  value: number;
  lowest: number;
  highest: number;
}

interface HeldFan extends Fan {
  /** Where it has left the fixtures. */
  levels: readonly number[];
}

/**
 * Pan and tilt of several fixtures, spread around where they started. It begins anew with another selection, and where
 * something else has moved them: a palette, Clear, an undo.
 */
export function useFan() {
  const app = useApp();
  const fixtures = useEditedFixtures();
  const signature = fixtures.map(({ id }) => id).join('\0');
  const direction = useSlice(app.timing, (state) => state.overlapDirection);
  const [isActive, setActive] = useState(false);
  const [fans, setFans] = useState<{ signature: string } & Partial<Record<Axis, HeldFan>>>({ signature });
  const latest = useRef(fans);
  const put = (next: typeof fans) => {
    latest.current = next;
    setFans(next);
  };

  const levelsOf = (key: Axis) => attributeLevels(presentOf(app), editedTargets(app, key));
  const begin = (key: Axis): HeldFan | undefined => {
    const fan = startFan(presentOf(app), editedTargets(app, key));
    return fan && { ...fan, levels: levelsOf(key) };
  };
  /** The fan of an attribute while the fixtures are where it has left them. */
  const heldFan = (fans: typeof latest.current, key: Axis): HeldFan | undefined => {
    const fan = fans.signature === signature ? fans[key] : undefined;
    return fan && arraysEqual(fan.levels, levelsOf(key)) ? fan : undefined;
  };
  const apply = (key: Axis, fan: HeldFan, options?: ProgrammerChangeOptions) => {
    const targets = editedTargets(app, key);
    const [first] = targets;
    if (!first) return;
    const { overlapDirection } = app.timing.getState();
    setProgrammerValues(
      app,
      fanAttributeValues(fan, targets, overlapDirection, attributeRange(first.attribute)),
      options,
    );
    const known = latest.current.signature === signature ? latest.current : { signature };
    put({ ...known, [key]: { ...fan, levels: levelsOf(key) } });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another direction spreads the fixtures anew
  useEffect(() => {
    for (const key of keys) {
      const fan = heldFan(latest.current, key);
      if (isActive && fan?.isTouched) apply(key, fan, whileDragging);
    }
  }, [direction]);

  // It also ends with the panel. The line that says how to end it would stay.
  useEffect(() => (isActive ? () => app.status.say('Fan off') : undefined), [app, isActive]);

  return {
    isActive,
    direction,
    toggle() {
      setActive(!isActive);
      put(isActive ? { signature } : { signature, pan: begin('pan'), tilt: begin('tilt') });
    },
    /** Where the control stands, and the fixtures around it; nothing while no fan moves this attribute. */
    shown(key: string): FanState | undefined {
      const fan = isActive && isAxis(key) ? (heldFan(fans, key) ?? begin(key)) : undefined;
      return fan && { value: fan.driverValue, lowest: Math.min(...fan.levels), highest: Math.max(...fan.levels) };
    },
    /** False when the fan has nothing to do with the attribute: then it is set like any other. */
    move(key: string, value: number, options?: MoveOptions): boolean {
      if (!isActive || !isAxis(key)) return false;
      const fan = heldFan(latest.current, key) ?? begin(key);
      const range = editedTargets(app, key)[0];
      if (!fan || !range) return false;
      const { min, max } = attributeRange(range.attribute);
      // A controller works the field, into which it writes every value on its way.
      const goesOn = options?.isTyped && !beginsMove(app, `Fan ${key}`);
      const driverValue = clampNumber(value, min, max);
      apply(key, { ...fan, driverValue, isTouched: true }, goesOn ? whileDragging : options);
      // It stays on for hours, also through Clear, and who types a value expects all of them there.
      app.status.say(`Fan spreads ${range.attribute.name} over the selected lamps. Press Fan to end that`);
      return true;
    },
  };
}
