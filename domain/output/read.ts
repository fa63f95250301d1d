// Readers of stored fields.

export function flag(value: unknown, fallback: boolean): boolean {
  return Boolean(value ?? fallback);
}
