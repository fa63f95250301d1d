import { memoised } from '../core/identity';
import { createId } from '../core/ids';
import { isRecord } from '../core/maps';

/** Longer texts are models, pictures and sounds. */
const longestText = 1 << 15;

/** Stands in the JSON where a part belongs. */
const partMark = createId('part');

/**
 * Writes a show again after every edit, as the UTF-8 bytes of its JSON. Nearly all of it is cues, palettes and media: the
 * bytes of each are kept for as long as it stays the very same, and only the small rest is written anew.
 */
export class ShowJson {
  /** Of cues and palettes. */
  private readonly encodeRecord = memoised(encodePart);
  private media = new Map<string, Uint8Array>();

  /** In pieces, of which those that were kept are the very same as before. */
  encode(show: object): Uint8Array[] {
    const parts: Uint8Array[] = [];
    const media = new Map<string, Uint8Array>();
    const rest = JSON.stringify(show, (_, value: unknown) => {
      if (typeof value === 'string' && value.length > longestText) {
        const bytes = this.media.get(value) ?? media.get(value) ?? encodePart(value);
        media.set(value, bytes);
        parts.push(bytes);
      } else if (isRecord(value) && 'values' in value) {
        parts.push(this.encodeRecord(value));
      } else {
        return value;
      }
      return partMark;
    });
    // Media that the show has lost are forgotten.
    this.media = media;
    const encoder = new TextEncoder();
    // The first text, the first part, the second text and so on.
    const texts = rest.split(`"${partMark}"`);
    return texts.flatMap((text, index) => [encoder.encode(text), ...parts.slice(index, index + 1)]);
  }
}

function encodePart(value: object | string): Uint8Array {
  return new TextEncoder().encode(JSON.stringify(value));
}
