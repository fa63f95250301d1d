/** Ids are opaque; only the ids of cells are taken apart, at their first full stop. */
export function createId(prefix: string): string {
  return `${prefix}-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`;
}

export function currentIsoTime(): string {
  return new Date().toISOString();
}
