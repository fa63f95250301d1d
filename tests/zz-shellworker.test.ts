import { test } from 'vitest';
import { startApplication, temporaryFolder } from './application';
test.concurrent.each([1,2,3,4,5,6])('x %d', async (n) => {
    const application = await startApplication({ userData: '/tmp/shellworker/stress'+n });
    const first = await application.window();
    await first.until(`document.querySelector('.views-panel')`);
    await application.send('Emulation.addScreen', { left: 1920, top: 0, width: 1280, height: 720 });
    for (let w = 2; w < 8; w++) {
    const t = Date.now(); const id = `window-${w}`;
    await first.evaluate('kestrane.openWindow()'); const o = Date.now() - t;
    let ok = false; for (let k = 0; k < 60 && !ok; k++) { await new Promise((r) => setTimeout(r, 200)); ok = (await application.windows()).includes(id); }
    console.log(n, w, 'opened', o, 'ready', Date.now() - t, ok);
    if (!ok) {
      const race = (p: Promise<any>) => Promise.race([p.then((v: any) => JSON.stringify(v), String), new Promise((r) => setTimeout(r, 3000, 'NO ANSWER'))]);
      console.log('STUCK', await race(application.send('Runtime.evaluate', { expression: '[location.href, document.readyState, innerWidth, document.visibilityState].join()' }, id)), await race(application.send('Browser.getVersion')), JSON.stringify((await application.send<any>('Target.getTargets')).targetInfos.map((t: any) => [t.type, t.url, t.attached])), application.log);
      break;
    }
    const page = await application.window(id); await page.send('Page.close'); 
    }
}, 200000);
