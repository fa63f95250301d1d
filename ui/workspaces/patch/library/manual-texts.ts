/*
 * Words the result of reading a manual for the screen. One function sums up a single mode, the
 * other puts a comparison with the library into lines; both only format what was worked out
 * before.
 */
import { counted } from '../../../../domain/core/text';
import {
  allManualAttributes,
  type ManualImportResult,
  type ManualMode,
} from '../../../../domain/fixtures/manuals/manual';
import type { ManualComparison } from '../../../../domain/fixtures/manuals/personalities';

export function describeManualMode(mode: ManualMode) {
  const { id, name, footprint, attributes, segments } = mode;
  // Three segments put "3 RGB zones and " before the count of global attributes; without segments
  // that count stands alone.
  const zones = segments ? `${segments.length} RGB zones and ` : '';
  return {
    id,
    name,
    summary: `${footprint}ch - ${zones}${counted(attributes.length, 'global attribute')}`,
    attributes: allManualAttributes(mode)
      .map((attribute) => `${attribute.channel}: ${attribute.name}`)
      .join(', '),
  };
}

/** How a mode of the manual differs from a type of the library, line by line. */
export function describeComparison(comparison: ManualComparison, { modes }: ManualImportResult): string[] {
  const { personality, modeName, footprintMatches, importedAttributes, missingFromLibrary, missingFromManual } =
    comparison;
  // The comparison knows the mode only by name, so its footprint is looked up in the import. The
  // first mode of that name counts, and "?" is shown if there is none.
  const footprint = modes.find(({ name }) => name === modeName)?.footprint ?? '?';
  return [
    footprintMatches
      ? 'Footprint matches'
      : `Footprint differs: library ${personality.footprint}ch, manual ${footprint}ch`,
    `Matched: ${importedAttributes.join(', ') || 'none'}`,
    ...(missingFromLibrary.length > 0 ? [`Missing from library: ${missingFromLibrary.join(', ')}`] : []),
    ...(missingFromManual.length > 0 ? [`Not detected in manual: ${missingFromManual.join(', ')}`] : []),
  ];
}
