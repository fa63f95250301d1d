import { sheetStyle } from './sheet-style';

/** A page takes in so many pieces of text within some milliseconds, or five times as many marks. */
const textsAtOnce = 100;

/**
 * A sheet as drawings that lie on each other and show the same together. A browser takes in each picture at one go, and one
 * with the labels and the schedule of many lamps would hold the page. What was drawn by others stays whole.
 */
export function sheetLayers(svg: string): string[] {
  const style = `<style>${sheetStyle}</style>`;
  const styleAt = svg.indexOf(style);
  if (styleAt < 0) return [svg];
  const head = svg.slice(0, styleAt + style.length);
  const body = svg.slice(head.length);
  const layers: string[] = [];
  /** The tags around the place. */
  const open: string[] = [];
  let start = head;
  let from = 0;
  let texts = 0;
  for (const { 0: tag, 1: name, index } of body.matchAll(/<\/?(\w+)[^>]*>/g)) {
    if (tag.startsWith('</')) {
      open.pop();
      continue;
    }
    if (texts >= textsAtOnce && open.every((around) => around.startsWith('<g'))) {
      layers.push(`${start}${body.slice(from, index)}${'</g>'.repeat(open.length)}</svg>`);
      const defined = body.slice(0, index).match(/<(defs|marker)\b.*?<\/\1>/gs) ?? [];
      start = [head, ...defined, ...open].join('');
      from = index;
      texts = 0;
    }
    if (name === 'text' || name === 'tspan') texts += 1;
    else if (tag.includes('marker:')) texts += tag.split('L').length / 5;
    if (!tag.endsWith('/>')) open.push(tag);
  }
  return [...layers, start + body.slice(from)];
}
