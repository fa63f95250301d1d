const yellow = { red: 100, green: 100, blue: 0, cyan: 0, magenta: 0, yellow: 100 };
const blue = { red: 0, green: 0, blue: 100, cyan: 100, magenta: 100, yellow: 0 };
const mixes = [
  ['red', 'green', 'blue'],
  ['cyan', 'magenta', 'yellow'],
] as const;

type Level = readonly [key: string, value: number];

/**
 * What Highlight lays over the values of a lamp: yellow for the highlighted one, blue for the rest of the selection. A lamp
 * that mixes them opens its wheels; one that can't keeps the colour that it has.
 */
export function highlightValues(
  has: (key: string) => boolean,
  openWheels: readonly Level[],
  isHighlighted: boolean,
): Level[] {
  const colour = isHighlighted ? yellow : blue;
  const mix = mixes.find((keys) => keys.every(has)) ?? [];
  return [
    ...(has('dimmer') ? [['dimmer', 100] as const] : []),
    ...mix.map((key) => [key, colour[key]] as const),
    ...(mix.length > 0 ? openWheels : []),
    // Lamps that have only white would go out.
    ...(mix.length > 0 ? ['white', 'amber', 'uv'].filter(has).map((key) => [key, 0] as const) : []),
  ];
}
