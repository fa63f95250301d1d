/** How many letters lie between two words. Two neighbours that were swapped count as one. */
export function damerauLevenshteinDistance(a: string, b: string): number {
  let beforeLast: number[] = [];
  let last = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let row = 1; row <= a.length; row += 1) {
    const next = [row];
    for (let column = 1; column <= b.length; column += 1) {
      const cost = a[row - 1] === b[column - 1] ? 0 : 1;
      const edits = [
        (last[column] as number) + 1,
        (next[column - 1] as number) + 1,
        (last[column - 1] as number) + cost,
      ];
      const isSwapped = row > 1 && column > 1 && a[row - 1] === b[column - 2] && a[row - 2] === b[column - 1];
      if (isSwapped) edits.push((beforeLast[column - 2] as number) + cost);
      next.push(Math.min(...edits));
    }
    beforeLast = last;
    last = next;
  }
  return last[b.length] as number;
}

const vowels = /[aeiouy]/g;
const startsWithVowel = /^[aeiouy]/;

/** From 0 to 1, where 1 is the same word. Numbers and short words are the same or not alike at all. */
export function wordSimilarity(a: string, b: string): number {
  if (a === b) return 1;
  if (Math.min(a.length, b.length) < 3 || /^\d+$/.test(a) || /^\d+$/.test(b)) return 0;
  const consonants = a.replace(vowels, '');
  // People write what they hear: "ora" for "aura".
  if (startsWithVowel.test(a) && startsWithVowel.test(b) && consonants !== '' && consonants === b.replace(vowels, '')) {
    return 0.8;
  }
  return 1 - damerauLevenshteinDistance(a, b) / Math.max(a.length, b.length);
}
