import type { Steps } from './steps';

/** Whatever walks through a record within a record goes a step deeper each time, and somewhere its memory ends. */
export function* isDeeperThan(limit: number, value: unknown): Steps<boolean> {
  const waiting = [value];
  const depths = [0];
  for (let count = 1; waiting.length > 0; count++) {
    const holder = waiting.pop() as object;
    const depth = (depths.pop() ?? 0) + 1;
    if (depth > limit) return true;
    for (const part of Array.isArray(holder) ? holder : Object.values(holder ?? {})) {
      if (typeof part !== 'object' || part === null) continue;
      waiting.push(part);
      depths.push(depth);
    }
    if (count % 1000 === 0) yield;
  }
  return false;
}
