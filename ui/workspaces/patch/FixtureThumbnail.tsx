import type { Personality } from '../../../domain/fixtures/records';
import { cssVariables } from '../../shared';

const movingHead = 'M8 26h16l-2-5H10zM10 21V10m12 11V10M10.5 11a5.5 5.5 0 1 0 11 0a5.5 5.5 0 1 0-11 0';

/** The first that its icon or name speaks of. */
const drawings: readonly [RegExp, string][] = [
  [/(mov|robin).*wash/, `${movingHead}M16 8v6m-3-3h6`],
  [/mov|viper|robin|scanner/, movingHead],
  [/batten|strip|pixel|\bbar\b|blinder|strobe/, 'M6 12h20v9H6zM13 12v9m6-9v9'],
  [/fader|dimmer/, 'M11 9a5 5 0 1 1 10 0c0 4-2 5-2 8h-6c0-3-2-4-2-8M13 21h6m-5 4h4'],
];
const stageLamp = 'M4 12h12l10-2v12l-10-2H4zM16 12v8M10 20v6h6';

/** The picture of a fixture type, or a drawing of its kind. */
export function FixtureThumbnail({ personality }: { personality: Personality }) {
  const { thumbnailUrl, symbolUrl, icon, model, colour } = personality;
  const picture = thumbnailUrl || symbolUrl;
  if (picture) return <img className="fixture-thumbnail" src={picture} alt="" />;
  const kind = `${icon} ${model}`.toLowerCase();
  return (
    <svg className="fixture-thumbnail" viewBox="0 0 32 32" aria-hidden="true" style={cssVariables({ type: colour })}>
      <path d={drawings.find(([words]) => words.test(kind))?.[1] ?? stageLamp} />
    </svg>
  );
}
