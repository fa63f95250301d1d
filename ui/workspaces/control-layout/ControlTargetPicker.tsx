/*
 * Turns a list of targets into one chosen id through one or two dropdowns. Playbacks and palettes
 * get a group dropdown that narrows the second list. The group is not stored: it is worked out
 * from the chosen id at each render, so choosing a group means choosing its first target at once.
 */
import type { ControlLayoutItemKind } from '../../../domain/records/layout';
import { Field, Select } from '../../shared';
import type { ControlTarget } from './targets';

interface ControlTargetPickerProps {
  kind: ControlLayoutItemKind;
  targets: readonly ControlTarget[];
  value: string | undefined;
  onChange(targetId: string): void;
}

const groupLabels: Partial<Record<ControlLayoutItemKind, { label: string; name: string }>> = {
  playback: { label: 'Page', name: 'Playback page' },
  palette: { label: 'Preset type', name: 'Preset type' },
};
const targetLabels: Partial<Record<ControlLayoutItemKind, string>> = { playback: 'Playback', palette: 'Preset' };

/** Chooses what a control drives: first the page or type where there are many, then the thing itself. */
export function ControlTargetPicker({ kind, targets, value = '', onChange }: ControlTargetPickerProps) {
  const groupLabel = groupLabels[kind];
  // The Map keeps each group once, at the place of its first target, so the groups follow the
  // order of the targets.
  const groups = new Map(targets.map(({ groupId = '', groupName }) => [groupId, groupName ?? 'Other']));
  // An id that matches no target falls back to the group of the first one, and an empty list gives
  // ''. With a in group 1 and b in group 2, value 'b' shows group 2 and an unknown value group 1.
  const group = (targets.find(({ id }) => id === value) ?? targets[0])?.groupId ?? '';
  const inGroup = groupLabel ? targets.filter(({ groupId = '' }) => groupId === group) : targets;
  return (
    <>
      {groupLabel && (
        <Field label={groupLabel.label}>
          <Select
            aria-label={groupLabel.name}
            value={group}
            options={[...groups].map(([id, name]) => ({ value: id, label: name }))}
            onChange={(id) => onChange(targets.find(({ groupId = '' }) => groupId === id)?.id ?? '')}
          />
        </Field>
      )}
      <Field label={targetLabels[kind] ?? 'Control'}>
        <Select
          aria-label="Control target"
          value={value}
          options={[
            { value: '', label: 'Choose a control' },
            ...inGroup.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={onChange}
        />
      </Field>
    </>
  );
}
