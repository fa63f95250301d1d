import { expect, it } from 'vitest';
import { compareEngines } from '../compare-engines';

const shows = 334;
const frames = 60;

/**
 * Five of these files run side by side, and together they compare more than 100,000 frames. They take as long as they take:
 * a busy computer is no fault of an engine.
 */
export function testAgreement(part: number): void {
  it('the fast engine gives what the plain one gives', { timeout: 0 }, () => {
    for (let show = 0; show < shows; show++) expect(compareEngines(part * shows + show, frames)).toBeUndefined();
  });
}
