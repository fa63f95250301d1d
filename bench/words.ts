// What it takes to tell a service about the show of a big tour, before it can draft a macro.

import { performance } from 'node:perf_hooks';
import { macroAiMessages } from '../domain/macros/drafts/messages';
import { buildMacroAiRequest } from '../domain/macros/drafts/request';
import { parseLightingPhrase } from '../domain/words/lighting-phrase';
import { createTouringShow } from './touring-show';

const show = createTouringShow({ mediaBytes: 1000 });

/** The median of 15, each for a show that was just changed. */
function measure(work: (desk: typeof show) => unknown): number {
  const times = Array.from({ length: 15 }, () => {
    const changed = { ...show, fixtures: [...show.fixtures], groups: [...show.groups] };
    const start = performance.now();
    work(changed);
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[7] as number;
}

const requests = {
  request: 'Spots odd to 80 %, spots even to 20 %. Swap them every half second, then go cue list 1.',
  'request.short': 'Select fixtures 1 through 6',
  'request.effect': 'Start a slow rainbow effect on all spots, then fade to blue',
};
for (const [name, prompt] of Object.entries(requests)) {
  const write = (desk: typeof show) =>
    JSON.stringify(buildMacroAiRequest({ show: desk, activePageId: 'page-1', runs: [] }, prompt));
  console.log(`${name} ${measure(write).toFixed(1)} ms`);
  const [system] = macroAiMessages(JSON.parse(write(show)));
  console.log(`${name}.size ${((system?.content.length ?? 0) / 1e6).toFixed(2)} MB`);
}
console.log(`phrase ${measure((desk) => parseLightingPhrase('frnt wsh red', desk)).toFixed(1)} ms`);
