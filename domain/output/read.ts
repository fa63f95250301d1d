// Readers of stored fields.

export function text(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

export function flag(value: unknown, fallback: boolean): boolean {
  return Boolean(value ?? fallback);
}
