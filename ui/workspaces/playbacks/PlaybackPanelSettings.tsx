/*
 * Settings for a playback panel: how many handles a page shows and which flash keys are hidden.
 * Each choice is sent through change as a partial panel.
 */
import { useApp } from '../../app/context';
import { addMissingHandles } from '../../commands/playback/pages';
import { NumberField } from '../../fields';
import { CheckBox, Field } from '../../shared';
import type { PanelSettingsProps } from '../workspace';

export function PlaybackPanelSettings({ panel, change }: PanelSettingsProps) {
  const app = useApp();
  // A panel without a count shows 12, and unset flags read as unticked. A new count, say 16, goes
  // to the panel and then to addMissingHandles, so that the pages can have handles for all the
  // places shown.
  return (
    <>
      <Field label="Playbacks per page">
        <NumberField
          value={panel.playbacksPerPage ?? 12}
          integer
          min={4}
          max={48}
          onCommit={(playbacksPerPage) => {
            change({ playbacksPerPage });
            addMissingHandles(app, playbacksPerPage);
          }}
        />
      </Field>
      <CheckBox label="Hide flash" checked={panel.hideFlash === true} onChange={(hideFlash) => change({ hideFlash })} />
      <CheckBox
        label="Hide timed flash"
        checked={panel.hideTimedFlash === true}
        onChange={(hideTimedFlash) => change({ hideTimedFlash })}
      />
    </>
  );
}
