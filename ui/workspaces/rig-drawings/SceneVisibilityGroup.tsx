/*
 * Draws one titled block of tick boxes from a list of options and a list of hidden ids, and hands
 * a toggle to the caller without keeping any state of its own.
 */
import { CheckBox } from '../../shared';
import './scene-visibility.css';

interface SceneVisibilityGroupProps {
  title: string;
  options: readonly { id: string; name: string }[];
  /**
   * Ids whose boxes are unticked. An option that isn't named here counts as shown, so an empty
   * list ticks every box.
   */
  hiddenIds: readonly string[];
  disabled?: boolean;
  onToggle(id: string, shown: boolean): void;
}

/** Which layers or classes a sheet shows. */
export function SceneVisibilityGroup({ title, options, hiddenIds, disabled, onToggle }: SceneVisibilityGroupProps) {
  const hidden = new Set(hiddenIds);
  return (
    <fieldset className="scene-visibility-group" disabled={disabled}>
      <legend>{title}</legend>
      <div>
        {options.map(({ id, name }) => (
          <CheckBox
            key={id}
            label={name}
            title={name}
            checked={!hidden.has(id)}
            onChange={(shown) => onToggle(id, shown)}
          />
        ))}
      </div>
    </fieldset>
  );
}
