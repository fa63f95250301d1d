import type { Fixture } from '../../records/patch';
import type { Show } from '../../records/show';
import { compileOptions, type OptionColumns } from './options';
import { type Plan, planFor } from './plan';
import { buildWriter, type Writer } from './writer';

/**
 * Numbers the attributes of one show after another, and keeps whatever the next one does not change. The worker and the
 * page each have one, and come to the same numbers.
 */
export class ShowPlanner {
  private lastPlan?: { fixtures: Show['fixtures']; personalities: Show['personalities']; plan: Plan };
  private lastWriter?: { plan: Plan; fixtures: readonly Fixture[]; universes: Show['dmxUniverses']; writer: Writer };
  private lastOptions?: { plan: Plan; fixtures: readonly Fixture[]; options: OptionColumns };

  plan(show: Show): Plan {
    const { fixtures, personalities } = show;
    const last = this.lastPlan;
    if (last?.fixtures === fixtures && last.personalities === personalities) return last.plan;
    const plan = planFor(show, last?.plan);
    this.lastPlan = { fixtures, personalities, plan };
    return plan;
  }

  /** Which slot goes to which channel: kept until a fixture moves to another address. */
  writer(show: Show, plan: Plan): Writer {
    const { fixtures, dmxUniverses } = show;
    const last = this.lastWriter;
    const isSame = last?.plan === plan && last.universes === dmxUniverses && isPatchedAlike(last.fixtures, fixtures);
    const writer = isSame ? last.writer : buildWriter(plan, show);
    if (last?.fixtures !== fixtures || !isSame) {
      this.lastWriter = { plan, fixtures, universes: dmxUniverses, writer };
    }
    return writer;
  }

  options(show: Show, plan: Plan): OptionColumns {
    const { fixtures } = show;
    if (this.lastOptions?.plan !== plan || this.lastOptions.fixtures !== fixtures) {
      this.lastOptions = { plan, fixtures, options: compileOptions(plan, show) };
    }
    return this.lastOptions.options;
  }
}

function isPatchedAlike(before: readonly Fixture[], after: readonly Fixture[]): boolean {
  if (before === after) return true;
  return after.every((fixture, place) => {
    const last = before[place];
    return (
      fixture === last ||
      (fixture.universe === last?.universe && fixture.address === last.address && fixture.dmxBreaks === last.dmxBreaks)
    );
  });
}
