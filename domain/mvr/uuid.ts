/**
 * The identity of a record in scene files: what is a uuid already keeps it, in one way of writing, and any other id always
 * gives the same. Files are full of them, so the rule can't change.
 */
export function deterministicMvrUuid(id: string): string {
  const digits = id.replace(/[{}\s-]/g, '').toUpperCase();
  return group(/^[0-9A-F]{32}$/.test(digits) ? digits : hashDigits(id));
}

/** Something of a plan that is an object for each of its models: those add their numbers to its uuid. */
const pieceOfWhole = /^(.{36})-(\d+)$/;

export function wholeOfPiece({ mvrUuid = '' }: { mvrUuid?: string }): { uuid: string; number: number } | undefined {
  const [, uuid, number] = pieceOfWhole.exec(mvrUuid) ?? [];
  return uuid && number ? { uuid: deterministicMvrUuid(uuid), number: Number(number) } : undefined;
}

/** The identity of something in the show that a plan may have brought. */
export function identityOf(item: { id: string; mvrUuid?: string }): string {
  const whole = wholeOfPiece(item);
  return deterministicMvrUuid(whole ? `${whole.uuid}-${whole.number}` : (item.mvrUuid ?? item.id));
}

function hashDigits(text: string): string {
  let [first, second] = [2166136261, 2654435769];
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    first = Math.imul(first ^ unit, 16777619);
    second = Math.imul(second ^ (unit + index), 2246822507);
  }
  return [first, second, first ^ second, Math.imul(first, second)]
    .map((word) => (word >>> 0).toString(16).padStart(8, '0'))
    .join('')
    .toUpperCase();
}

const group = (digits: string) => digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');

/** The layer on which files list the power sources. */
export const powerLayerUuid = deterministicMvrUuid('kestrane-power');
