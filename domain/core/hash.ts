/** FNV-1a over the text's 16-bit units: an unsigned number of 32 bits. Files hold such hashes, so it can't change. */
export function hashText(text: string): number {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  return hash >>> 0;
}
