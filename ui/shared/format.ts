/** At most three decimals and no trailing zeros. */
export function formatDecimal(value: number): string {
  return Number.isFinite(value) ? String(Number(value.toFixed(3))) : String(value);
}
