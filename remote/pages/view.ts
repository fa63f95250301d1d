import type { MavrinDevice } from '../../domain/remote/devices';
import type { MavrinStateSnapshot } from '../../domain/remote/snapshot';
import type { Choices } from '../choices';

/** What a view is made of. */
export interface View {
  show: MavrinStateSnapshot;
  choices: Choices;
  /** The other phones that the desk knows. */
  others: readonly MavrinDevice[];
  /** Shows at once and is remembered. */
  choose(change: Partial<Choices>): void;
  /** Counts from the next picture until the page closes. */
  keep(change: Partial<Choices>): void;
}
