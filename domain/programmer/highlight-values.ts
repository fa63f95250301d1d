const yellow = { red: 100, green: 100, blue: 0, cyan: 0, magenta: 0, yellow: 100 };
const blue = { red: 0, green: 0, blue: 100, cyan: 100, magenta: 100, yellow: 0 };
const mixes = [
  ['red', 'green', 'blue'],
  ['cyan', 'magenta', 'yellow'],
] as const;

/** What Highlight lays over the values of a lamp: yellow for the highlighted one, blue for the rest of the selection. */
export function highlightValues(has: (key: string) => boolean, isHighlighted: boolean): (readonly [string, number])[] {
  const colour = isHighlighted ? yellow : blue;
  const mix = mixes.find((keys) => keys.every(has)) ?? [];
  return [
    ...(has('dimmer') ? [['dimmer', 100] as const] : []),
    ...mix.map((key) => [key, colour[key]] as const),
    ...['white', 'amber', 'uv'].filter(has).map((key) => [key, 0] as const),
  ];
}
