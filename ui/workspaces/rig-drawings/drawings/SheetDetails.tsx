/*
 * Shows which layers and classes of the scene the selected sheet draws, and counts the show's
 * fixtures by type. Visibility comes from the sheet's own override if it has one, and from the
 * master settings if not; that one value feeds both groups, and toggles go out as commands with
 * the sheet's id. The fixture schedule reads the whole show and stays the same whichever sheet is
 * selected.
 */
import { useMemo } from 'react';
import type { RigSheet } from '../../../../domain/records/rig-drawings';
import { sceneClassificationOptions } from '../../../../domain/rig-drawings/visibility';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { followMasterVisibility, toggleSheetVisibility } from '../../../commands/rig-drawings/settings';
import { CheckBox } from '../../../shared';
import { SceneVisibilityGroup } from '../SceneVisibilityGroup';

/** What the sheet shows of the scene, and what the whole rig is made of. */
export function SheetDetails({ sheet }: { sheet: RigSheet | undefined }) {
  const app = useApp();
  // The scene and its objects are taken as slices of their own, so the options below are worked
  // out again when one of these changes and not at every edit of the show.
  const mvrScene = useSlice(app.show, ({ show }) => show.mvrScene);
  const sceneObjects = useSlice(app.show, ({ show }) => show.sceneObjects);
  const master = useSlice(app.show, ({ show }) => show.rigDrawings.settings.sceneVisibility);
  const options = useMemo(() => sceneClassificationOptions({ mvrScene, sceneObjects }), [mvrScene, sceneObjects]);
  const own = sheet?.sceneVisibilityOverride;
  // An override stands in for the master as a whole; the two aren't merged here. Without one the
  // groups show the master's ticks but are locked, so the sheet must first leave the master before
  // a box can be changed.
  const shown = own ?? master;
  // Without a sheet the check box and both groups are disabled, so the fallback isn't sent to a
  // command from here.
  const id = sheet?.id ?? '';
  return (
    <section className="scene-pane sheet-details" aria-label="Visibility and schedule">
      <header>
        <h3>Scene visibility</h3>
        <small>{own ? 'Custom for this sheet' : 'Using master settings'}</small>
      </header>
      <div className="sheet-details-body goes-on">
        <CheckBox
          label="Use master visibility"
          checked={!own}
          disabled={!sheet}
          onChange={(follows) => followMasterVisibility(app, id, follows)}
        />
        <div className="sheet-visibility">
          <SceneVisibilityGroup
            title="Layers"
            options={options.layers}
            hiddenIds={shown.hiddenLayerIds}
            disabled={!own}
            onToggle={(layer, isShown) => toggleSheetVisibility(app, id, 'hiddenLayerIds', layer, isShown)}
          />
          <SceneVisibilityGroup
            title="Classes"
            options={options.classes}
            hiddenIds={shown.hiddenClassIds}
            disabled={!own}
            onToggle={(sceneClass, isShown) => toggleSheetVisibility(app, id, 'hiddenClassIds', sceneClass, isShown)}
          />
        </div>
        {sheet?.stale && <p className="caption">Regenerate this sheet to apply visibility changes.</p>}
        <FixtureCounts />
      </div>
    </section>
  );
}

/**
 * Groups fixtures by the text that is shown, so the same manufacturer, model and mode share a row,
 * while another mode of the same model gets its own.
 */
function FixtureCounts() {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => show.fixtures);
  const counts = useMemo(() => {
    const byType = new Map<string, number>();
    for (const { manufacturer, model, mode } of fixtures) {
      const type = `${manufacturer} ${model} — ${mode}`;
      // The first of a type starts from 0. Two fixtures in one mode and a third in another end as
      // 2 and 1.
      byType.set(type, (byType.get(type) ?? 0) + 1);
    }
    // A Map keeps the order of insertion, so rows stand in the order in which their types first
    // appear among the fixtures.
    return [...byType];
  }, [fixtures]);
  return (
    <>
      <h3>Fixture schedule</h3>
      <dl className="fixture-counts">
        {counts.map(([type, count]) => (
          <div key={type}>
            <dt>{type}</dt>
            <dd>{count}</dd>
          </div>
        ))}
      </dl>
    </>
  );
}
