import { descendantElements, type XmlElement } from '../core/xml';
import type { GdtfWheel, ParsedGdtfMode } from '../records/gdtf';

/** A damaged file could have thousands, and nobody reads them. */
const mostWarnings = 20;

/** What an operator should know about a file that can be used all the same. */
export function listWarnings(
  modes: readonly ParsedGdtfMode[],
  modeElements: readonly XmlElement[],
  wheels: readonly GdtfWheel[],
): string[] {
  const warnings = new Set<string>();
  if (modes.length === 0) warnings.add('No DMX modes were found.');
  modes.forEach(({ name, channels }, index) => {
    if (channels.every(({ offsets }) => offsets.length === 0)) warnings.add(`${name} has no DMX channel offsets.`);
    const element = modeElements[index];
    for (const value of element ? oddValues(element) : []) warnings.add(`${name}: "${value}" is no DMX value.`);
  });
  for (const { name, slots } of wheels) {
    const bare = slots.filter(({ imageFileName, imageUrl }) => imageFileName && !imageUrl);
    if (bare.length === 1) warnings.add(`${name}: the picture of slot "${bare[0]?.name}" is missing.`);
    else if (bare.length > 1) warnings.add(`${name}: the pictures of ${bare.length} slots are missing.`);
  }
  const shown = [...warnings].slice(0, mostWarnings);
  const more = warnings.size - shown.length;
  return more > 0 ? [...shown, `There are ${more} more warnings.`] : shown;
}

const valueAttributes = ['DMXFrom', 'DMXTo', 'Default', 'Highlight', 'ModeFrom', 'ModeTo'];

/** "128", "128/1", "128/1s" and "None" are as they should be. */
const dmxValue = /^\s*(\d+(\/\ds?)?|none)?\s*$/i;

function* oddValues(mode: XmlElement): Generator<string> {
  for (const element of descendantElements(mode)) {
    for (const name of valueAttributes) {
      const value = element.getAttribute(name);
      if (value && !dmxValue.test(value)) yield value;
    }
  }
}
