import latinExtended from '@fontsource-variable/encode-sans/files/encode-sans-latin-ext-wdth-normal.woff2?inline';
import latin from '@fontsource-variable/encode-sans/files/encode-sans-latin-wdth-normal.woff2?inline';
import { logoPlace } from '../../../domain/rig-drawings/sheet-frame';
import { titleBlockLogoImage } from '../../shared/images';

const fontFace = (url: string, range: string) =>
  `@font-face{font-family:Sheet;src:url(${url});font-weight:100 900;font-stretch:75% 125%;unicode-range:${range}}`;

/**
 * The sheet with the desk's own letters and logo in it: a picture has nothing but itself to draw with. In the show sheets
 * are kept without them, so that they stay small on their way to other windows.
 */
export function sheetPicture(svg: string): string {
  const fonts = [fontFace(latin, 'U+0-FF,U+131,U+152-153,U+2BB-2BC,U+2C6,U+2DA,U+2DC,U+2000-206F,U+20AC,U+2122')];
  if (/[\u0100-\u02FF\u1E00-\u1EFF]/.test(svg)) fonts.push(fontFace(latinExtended, 'U+100-2BA,U+1E00-1EFF'));
  return svg
    .replace('<style>', () => `<style>${fonts.join('')}`)
    .replace(logoPlace, () => `href="${titleBlockLogoImage}"`);
}

/** For an image of the page. What stands in it can run nothing. Whoever takes it releases it. */
export const sheetImageUrl = (svg: string): string =>
  URL.createObjectURL(new Blob([sheetPicture(svg)], { type: 'image/svg+xml' }));
