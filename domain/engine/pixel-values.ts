import type { PixelColour } from '../records/pixel-mapper';

/** A value on its way out of what lies beneath. */
export function layOver(beneath: number, value: number, presence: number): number {
  return presence < 1 ? beneath + (value - beneath) * presence : value;
}

/** The colour of a pixel in one of the patterns that are mixed there. */
export interface MixedPixel {
  colour: PixelColour;
  /** 0..1. */
  share: number;
}

/** Pixels that are written together, and how much of them is there, 0..1. */
export interface PixelWrite {
  pixels: readonly MixedPixel[];
  isBlack: boolean;
  presence: number;
}

/** Black puts out whatever lies beneath, and other colours mix with it: where both meet, black comes last. */
export function pixelWrites(pixels: readonly MixedPixel[], presence: number): PixelWrite[] {
  const isBlack = ({ colour: { red, green, blue } }: MixedPixel) => Math.max(red, green, blue) <= 0.000001;
  const lit = pixels.filter((pixel) => !isBlack(pixel));
  if (lit.length === 0) return [{ pixels, isBlack: true, presence }];
  if (lit.length === pixels.length) return [{ pixels, isBlack: false, presence }];
  const share = lit.reduce((sum, each) => sum + each.share, 0);
  const black = presence * (1 - share);
  return [
    {
      pixels: lit.map((each) => ({ ...each, share: each.share / share })),
      isBlack: false,
      presence: (presence * share) / (1 - black),
    },
    { pixels, isBlack: true, presence: black },
  ];
}

/** What a pixel gives to an attribute, in percent; nothing for attributes that are neither colour nor dimmer. */
export function pixelPercent(
  pixels: readonly MixedPixel[],
  key: string,
  hasWhite: boolean,
  opacity: number,
): number | undefined {
  let percent: number | undefined;
  for (const { colour, share } of pixels) {
    const own = colourPercent(colour, key, hasWhite, opacity);
    if (own !== undefined) percent = (percent ?? 0) + own * share;
  }
  return percent;
}

function colourPercent(
  { red, green, blue }: PixelColour,
  key: string,
  hasWhite: boolean,
  opacity: number,
): number | undefined {
  const white = hasWhite ? Math.min(red, green, blue) : 0;
  const share = pixelShare(key, red, green, blue, white);
  return share === undefined ? undefined : share * 100 * opacity;
}

function pixelShare(key: string, red: number, green: number, blue: number, white: number): number | undefined {
  switch (key) {
    case 'red':
      return red - white;
    case 'green':
      return green - white;
    case 'blue':
      return blue - white;
    case 'white':
      return white;
    case 'cyan':
      return 1 - red;
    case 'magenta':
      return 1 - green;
    case 'yellow':
      return 1 - blue;
    case 'dimmer':
      return Math.max(red, green, blue);
    default:
      return undefined;
  }
}
