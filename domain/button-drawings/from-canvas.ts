import { descendantElements, parseXml, writeXml } from '../core/xml';

/** The canvas writes these as styles. A drawing keeps them as attributes alone. */
const asAttributes = ['stroke-dasharray', 'stroke-dashoffset', 'stroke-miterlimit'];

/**
 * What a canvas has written, as a drawing keeps it: dashed lines stay dashed, and every line gets thinner with its key
 * instead of keeping its width on the screen.
 */
export function svgFromCanvas(text: string): string {
  const svg = parseXml(text);
  for (const element of descendantElements(svg)) {
    element.removeAttribute('vector-effect');
    for (const declaration of (element.getAttribute('style') ?? '').split(';')) {
      const [property = '', value = ''] = declaration.split(':').map((part) => part.trim());
      if (asAttributes.includes(property) && value !== 'none') element.setAttribute(property, value);
    }
  }
  return writeXml(svg);
}
