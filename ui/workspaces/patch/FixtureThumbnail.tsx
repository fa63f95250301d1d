import type { Personality } from '../../../domain/records/fixture-types';
import { fixtureSymbolDataUrl } from '../../../domain/rig-drawings/symbols';

/** The picture of a fixture type, or the symbol with which it is drawn on plans. */
export function FixtureThumbnail({ personality }: { personality: Personality }) {
  return (
    <img className="fixture-thumbnail" src={personality.thumbnailUrl || fixtureSymbolDataUrl(personality)} alt="" />
  );
}
