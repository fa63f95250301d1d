import { expect, test } from 'vitest';
import { builtInPersonalities, findPersonality } from '../domain/fixtures/built-in-types';
import { createNewShow } from '../domain/show-file/new-show';
import { startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';

/** A small band's rig, called what people call things. */
function bandShow() {
  const show = createNewShow();
  const [lamp] = show.fixtures;
  if (!lamp) throw new Error('The new show has changed.');
  let address = 1;
  const lamps = (first: number, names: string, personalityId: string) =>
    names.split(', ').map((name, index) => {
      const { manufacturer, model, mode, footprint } = findPersonality(personalityId);
      const fixtureNumber = first + index;
      address += footprint;
      const place = { fixtureNumber, universe: 1, address: address - footprint };
      return { ...lamp, id: `f${fixtureNumber}`, name, personalityId, manufacturer, model, mode, ...place };
    });
  const fixtures = [
    ...lamps(1, 'Mover 1, Mover 2, Mover 3, Mover 4', 'martin-mac-viper-profile-16ch'),
    ...lamps(11, 'Front Wash 1, Front Wash 2, Front Wash 3', 'generic-rgbw-5ch'),
    ...lamps(21, "Drum Special, Singer's Key", 'generic-dimmer-1ch'),
  ];
  const group = (number: number, name: string, ...numbers: number[]) => ({
    ...{ id: `g${number}`, number, name },
    fixtureIds: numbers.map((fixture) => `f${fixture}`),
  });
  const groups = [group(1, 'Movers', 1, 2, 3, 4), group(2, 'Front Wash', 11, 12, 13), group(3, 'Band', 21, 22)];
  return { ...show, fixtures, groups, personalities: builtInPersonalities };
}

const set = (what: string, count: number, whom: string) => `AI set ${what} on ${count} fixture(s): ${whom}`;

test('what an operator types happens, and what the console does not understand changes nothing', async () => {
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await openShow(page, bandShow());
  await page.click('.words-key');
  await page.until(`document.activeElement.ariaLabel === 'Command'`);
  expect(await inspect(page)).toEqual([]);

  for (const [text, answer] of [
    ['Front wash red at 50 %.', set('red, dimmer 50%', 3, 'Front Wash')],
    ['make the movers blue', set('blue', 4, 'Movers')],
    ['blackout', 'Blackout: "blackout off" ends it'],
    ['blackout off', 'Blackout ended'],
    ['pan left', set('pan left', 4, 'selected fixtures')],
    ['turn on the lights', set('dimmer full', 4, 'selected fixtures')],
    ['mover 3 tilt up', set('tilt up', 1, 'Mover 3')],
    ['dimmer 50 %', set('dimmer 50%', 1, 'selected fixtures')],
    ['fixture 12 green', set('green', 1, 'Front Wash 2')],
    ["Singer's key at full", set('dimmer full', 1, "Singer's Key")],
    ['set the band to dimmer 30 percent', set('dimmer 30%', 2, 'Band')],
    ['turn off the drum special', set('dimmer out', 1, 'Drum Special')],
    ['open the shutter on the movers', set('shutter open', 4, 'Movers')],
    ['movers focus 40% and wide zoom', set('wide zoom, focus 40%', 4, 'Movers')],
    ['drm special at full', set('dimmer full', 1, 'Drum Special')],
    ['all lights off', set('dimmer out', 9, 'all fixtures')],
    ['trumpet red', 'AI understood red, but no fixtures matched'],
    ['1 thru 4 at 50', set('dimmer 50%', 4, 'Mover 1, Mover 2 and Mover 3')],
    ['1 thru 4 - 2', 'Selected 3 fixture(s)'],
    // There is no such handle, and the answer from before is not one to this.
    ['release playback 99', ''],
    ['play something nice', 'Unknown command: play something nice'],
    ['go cuelist 99', 'Cue list 99 not found'],
  ] as const) {
    await page.click('.command-line .input');
    await page.press('Control+a');
    await page.type(text);
    await page.press('Enter');
    const said = `document.querySelector('.command-line [role="status"]').textContent`;
    await expect.poll(() => page.evaluate(said), { message: text }).toBe(answer);
  }
  await page.until(`document.querySelector('.readout.selected b').textContent === '3'`);
  await page.until(`document.querySelector('.readout.programmed b').textContent === '9'`);
  await page.press('Escape');
  await page.until(`!document.querySelector('.command-line')`);
});
