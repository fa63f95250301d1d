// Takes the picture of the console at work that the README shows: a theatre's evening runs, and a hand has just given six
// spots another colour.

import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { end, evaluate, folder, openShow, send, start, type, until } from './application';
import { createEveningShow } from './evening-show';

const [place = 'docs/console.webp'] = process.argv.slice(2);

await start();
// Sharp on a screen with fine pixels, too.
await send('Emulation.setDeviceMetricsOverride', { width: 1600, height: 900, deviceScaleFactor: 2, mobile: false });
const file = join(folder, 'evening.kestrane.json');
writeFileSync(file, JSON.stringify(createEveningShow(Date.now() - 60_000)));
await openShow(file);

const click = (selector: string) => evaluate(`document.querySelector('${selector}').click()`);
for (const number of [9, 10, 11, 12, 13, 14]) await click(`[data-midi-control="fixture:${number}:select"]`);
await evaluate(
  `[...document.querySelectorAll('.tile.palette')].find(({ innerText }) => innerText.includes('Lavender')).click()`,
);
await click('[data-midi-control="attribute-bank:position"]');
for (const [name, percent] of Object.entries({ Pan: '58.4', Tilt: '31' })) {
  await until(`document.querySelector('[aria-label="${name} exact value"]')`);
  await evaluate(
    `(() => { const field = document.querySelector('[aria-label="${name} exact value"]'); field.focus(); field.select(); })()`,
  );
  await send('Input.insertText', { text: percent });
  await type('Enter');
}
await evaluate('document.activeElement.blur()');
// The fades have ended, and the panels have come to rest.
await pause(3000);

const { data } = await send<{ data: string }>('Page.captureScreenshot', { format: 'webp', quality: 85 });
writeFileSync(place, Buffer.from(data, 'base64'));
console.log(place);
await end();
