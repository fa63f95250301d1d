import { isSameData } from '../core/identity';
import type { Personality } from '../fixtures/records';
import { personalityPowerData } from '../power/personality-power';

/** All that is exported of a type and can be changed elsewhere than in the GDTF editor. */
function exported(type: Personality) {
  const names = [type.manufacturer, type.model, type.mode, type.shortName, type.longName];
  const pictures = [type.thumbnailUrl, type.thumbnailFileName, type.symbolUrl, type.symbolFileName];
  return {
    texts: [...names, ...pictures].map((text) => text || ''),
    power: personalityPowerData(type),
    attributes: [type, ...(type.segments ?? [])].map(({ attributes }) => attributes),
  };
}

/**
 * What the GDTF editor wrote is exported as it is. A type that was changed elsewhere since says more than that archive,
 * and loses the mark.
 */
export function keepEditorMark(personality: Personality, stored: Personality | undefined): Personality {
  const { metadata } = personality;
  if (!metadata?.gdtfEditorDocument || !stored) return personality;
  // The editor has just written another one.
  if (metadata.gdtfArchiveDataUrl !== stored.metadata?.gdtfArchiveDataUrl) return personality;
  if (isSameData(exported(personality), exported(stored))) return personality;
  return { ...personality, metadata: { ...metadata, gdtfEditorDocument: false } };
}
