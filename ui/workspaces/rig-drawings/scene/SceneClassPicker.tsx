import type { ClassificationItem } from '../../../../domain/stage/classes';
import { classes as classNames, PopoverKey } from '../../../shared';
import { SceneClassIcon } from './SceneClassIcon';

/** Stands for several things that are of different classes. */
export const severalClasses = '__multiple__';

interface SceneClassPickerProps {
  /** Empty for no class. */
  value: string;
  classes: readonly ClassificationItem[];
  disabled?: boolean;
  onCommit(classId: string): void;
}

/** A choice takes effect at once. */
export function SceneClassPicker({ value, classes, disabled, onCommit }: SceneClassPickerProps) {
  const isMixed = value === severalClasses;
  const chosen = classes.find(({ id }) => id === value);
  const label = isMixed ? 'Multiple classes' : (chosen?.name ?? 'No class');
  return (
    <PopoverKey
      label="Class"
      minWidth={200}
      className="scene-class-menu"
      trigger={(props) => (
        <button {...props} type="button" disabled={disabled} className="input scene-class-picker" aria-label="Class">
          <SceneClassIcon name={chosen?.name} />
          <span>{label}</span>
        </button>
      )}
    >
      {(close) => (
        <>
          {isMixed && (
            <button type="button" disabled>
              Multiple classes
            </button>
          )}
          {[{ id: '', name: 'No class' }, ...classes].map(({ id, name }) => {
            const isChosen = !isMixed && id === (chosen?.id ?? '');
            return (
              <button
                key={id}
                type="button"
                aria-pressed={isChosen}
                className={classNames(isChosen && 'active') || undefined}
                onClick={() => {
                  close();
                  onCommit(id);
                }}
              >
                <SceneClassIcon name={id && name} />
                {name}
              </button>
            );
          })}
        </>
      )}
    </PopoverKey>
  );
}
