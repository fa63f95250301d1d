import { snapshot } from '../../../../domain/core/snapshot';
import { exchangeReplacementIds } from '../../../../domain/patch/exchange';
import { matchUniverses } from '../../../../domain/patch/patch-fixtures';
import { allStoredCues, changeStoredValues } from '../../../../domain/patch/transfer-values';
import { withoutEffectTargets } from '../../../../domain/programmer/effect-targets';
import type { FixtureExchange } from '../../../../domain/records/patch';
import type { Show } from '../../../../domain/records/show';
import { baseFixtureId } from '../../../../domain/show/show-index';
import { untouchedDemoGroup } from '../../../../domain/show-file/demo-content';
import { leaveGaps } from '../../../../domain/stage/gaps';
import { mirrorActiveLayout } from '../../../../domain/stage/location-objects';
import type { App } from '../../../app/app';
import { cancelProgrammerFade, updateProgrammer } from '../../../app/programmer-changes';
import { removeGroups } from './remove';

/** Takes fixtures and their cells out of everything that names them. Changes the show. */
export function removeFixtures(show: Show, ids: ReadonlySet<string>): void {
  const goes = (targetId: string) => ids.has(baseFixtureId(targetId));
  const without = (targetIds: string[]) => (targetIds.some(goes) ? targetIds.filter((id) => !goes(id)) : targetIds);

  const former = snapshot(show.fixtures);
  show.fixtures = show.fixtures.filter((fixture) => !ids.has(fixture.id));
  leaveGaps(show, former);
  matchUniverses(show);
  show.fixtureSelectionOrder = without(show.fixtureSelectionOrder);
  show.fixtureExchanges = show.fixtureExchanges.flatMap((exchange) => withoutReplacements(exchange, ids));
  const demoGroup = untouchedDemoGroup({ groups: snapshot(show.groups), masters: snapshot(show.masters) });
  if (demoGroup?.fixtureIds.every(goes)) removeGroups(show, new Set([demoGroup.id]));
  for (const group of show.groups) group.fixtureIds = without(group.fixtureIds);
  for (const master of show.masters) {
    master.fixtureIds = without(master.fixtureIds);
    master.excludedFixtureIds = without(master.excludedFixtureIds);
  }
  for (const layout of show.visualiserLayouts) {
    for (const id of ids) delete layout.fixtures[id];
    if (layout.fixtureIds) layout.fixtureIds = without(layout.fixtureIds);
    if (layout.individualFixtureIds) layout.individualFixtureIds = without(layout.individualFixtureIds);
  }
  if (show.visualiserLayouts.length > 0) mirrorActiveLayout(show);
  else for (const id of ids) delete show.visualiserLayout[id];
  for (const layout of show.pixelMapperLayouts) {
    if (layout.cells.some((cell) => ids.has(cell.fixtureId))) {
      layout.cells = layout.cells.filter((cell) => !ids.has(cell.fixtureId));
    }
  }
  changeStoredValues(show, (values) => {
    const dropped = Object.keys(values).filter(goes);
    return dropped.length > 0 ? { dropped, added: new Map() } : undefined;
  });
  for (const item of [show, ...allStoredCues(show), ...show.palettes]) {
    item.effects = withoutEffectTargets(snapshot(item.effects), goes);
  }
}

/** An exchange lasts as long as one of its replacements is there. */
function withoutReplacements(exchange: FixtureExchange, ids: ReadonlySet<string>): FixtureExchange[] {
  const replacements = exchangeReplacementIds(exchange);
  const left = replacements.filter((id) => !ids.has(id));
  if (left.length === replacements.length) return [exchange];
  return left.length > 0 ? [{ ...exchange, fixtureId: left[0], replacementFixtureIds: left }] : [];
}

/** The programmer lets go of them, and no palette brings them back. */
export function forgetFixtures(app: App, ids: ReadonlySet<string>): void {
  cancelProgrammerFade(app, ({ targetId }) => ids.has(baseFixtureId(targetId)));
  const targets = Object.keys(app.programmer.getState().live.values).filter((id) => ids.has(baseFixtureId(id)));
  if (targets.length === 0) return;
  const forget = ({ values }: { values: Record<string, unknown> }) => {
    for (const id of targets) delete values[id];
  };
  updateProgrammer(app, forget, 'Delete fixtures', { history: false, undo: false });
}
