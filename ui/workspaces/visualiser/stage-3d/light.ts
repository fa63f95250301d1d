/** Linear red, green and blue of a body that glows at this temperature, the strongest 1. Good from 1500 to 6500 K. */
export function blackBody(kelvin: number, colour: Float32Array): void {
  const t = kelvin / 1000;
  const x =
    t < 4
      ? -0.2661239 / t ** 3 - 0.234358 / t ** 2 + 0.8776956 / t + 0.17991
      : -3.0258469 / t ** 3 + 2.1070379 / t ** 2 + 0.2226347 / t + 0.24039;
  const y =
    t < 2.222
      ? -1.1063814 * x ** 3 - 1.3481102 * x ** 2 + 2.18555832 * x - 0.20219683
      : t < 4
        ? -0.9549476 * x ** 3 - 1.37418593 * x ** 2 + 2.09137015 * x - 0.16748867
        : 3.081758 * x ** 3 - 5.8733867 * x ** 2 + 3.75112997 * x - 0.37001483;
  const X = x / y;
  const Z = (1 - x - y) / y;
  const red = 3.2406 * X - 1.5372 - 0.4986 * Z;
  const green = -0.9689 * X + 1.8758 + 0.0415 * Z;
  const blue = 0.0557 * X - 0.204 + 1.057 * Z;
  const strongest = Math.max(red, green, blue);
  colour[0] = Math.max(0, red / strongest);
  colour[1] = Math.max(0, green / strongest);
  colour[2] = Math.max(0, blue / strongest);
}

/**
 * Share of the last `frame` seconds in which a strobing shutter was open, as a camera sees it. Asking once for each
 * picture whether it is open makes fast strobes beat or vanish.
 */
export function shutterShare(hz: number, duty: number, now: number, frame: number, isRandom = false): number {
  if (!(hz > 0 && frame > 0)) return 1;
  const open = duty || 0.5;
  return (openTime(now * hz, open, isRandom) - openTime((now - frame) * hz, open, isRandom)) / (frame * hz);
}

/** In flashes, from the first one on. */
function openTime(flashes: number, duty: number, isRandom: boolean): number {
  const whole = Math.floor(flashes);
  const delay = isRandom ? scatter(whole) * (1 - duty) : 0;
  return whole * duty + Math.min(Math.max(flashes - whole - delay, 0), duty);
}

/** 0..1, another for each number and always the same. */
function scatter(number: number): number {
  const value = Math.sin(number * 12.9898) * 43758.5453;
  return value - Math.floor(value);
}

/** A filament heats in about 80 ms and cools in about 180 ms. */
export function filamentLevel(last: number, wanted: number, seconds: number): number {
  return last + (wanted - last) * (1 - Math.exp(-seconds / (wanted > last ? 0.08 : 0.18)));
}
