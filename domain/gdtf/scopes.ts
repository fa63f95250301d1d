import type { Attribute, CelledType, Segment } from '../records/fixture-types';

// An editor shows all attributes of a fixture type as one list, and puts them back where they came from.

/** Equal for the very same attribute only: two DMX breaks have channels of the same number. */
function attributeSignature({ key, channel, fineChannel, fineChannels, gdtf }: Attribute): string {
  return JSON.stringify([key, gdtf?.dmxBreak ?? 1, channel, fineChannel, fineChannels]);
}

/** The attributes of the whole fixture and those of its cells, each once. */
export function collectPersonalityAttributes({ attributes, segments = [] }: CelledType): Attribute[] {
  const seen = new Set(attributes.map(attributeSignature));
  const ofCells = segments
    .flatMap((segment) => segment.attributes)
    .filter((attribute) => {
      const signature = attributeSignature(attribute);
      return !seen.has(signature) && seen.add(signature);
    });
  return [...attributes, ...ofCells];
}

/** Says for each collected attribute where it belongs: "root" or "segment:" and the id of the cell. */
export function attributeScopes(personality: CelledType): string[] {
  const cells = new Map<string, string>();
  for (const { id, attributes } of personality.segments?.toReversed() ?? []) {
    for (const attribute of attributes) cells.set(attributeSignature(attribute), `segment:${id}`);
  }
  return collectPersonalityAttributes(personality).map(
    (attribute) => cells.get(attributeSignature(attribute)) ?? 'root',
  );
}

/**
 * Takes the edited list apart again. The former positions say where each of its attributes stood in the collected list,
 * or nothing for a new one.
 */
export function splitAttributesByScope(
  personality: CelledType,
  edited: readonly Attribute[],
  formerPositions: readonly (number | undefined)[],
): { attributes: Attribute[]; segments: Segment[] | undefined } {
  const rootCount = personality.attributes.length;
  const editedBySignature = new Map<string, Attribute>();
  const collected = collectPersonalityAttributes(personality).map(attributeSignature);
  edited.forEach((attribute, index) => {
    const signature = collected[formerPositions[index] ?? -1];
    if (signature !== undefined) editedBySignature.set(signature, attribute);
  });
  return {
    attributes: edited.filter((_, index) => (formerPositions[index] ?? -1) < rootCount),
    segments: personality.segments?.map((segment) => ({
      ...segment,
      attributes: segment.attributes.flatMap((attribute) => editedBySignature.get(attributeSignature(attribute)) ?? []),
    })),
  };
}

export function sortAttributesByChannel(attributes: readonly Attribute[]): { attribute: Attribute; index: number }[] {
  return attributes
    .map((attribute, index) => ({ attribute, index }))
    .sort((a, b) => a.attribute.channel - b.attribute.channel);
}
