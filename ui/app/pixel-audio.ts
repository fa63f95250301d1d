import { perApp } from './per-app';
import { createStore } from './store';

/** How loud the room is for the patterns of the pixel mapper, 0 to 1; 0 while nobody listens. */
export const pixelMapperAudio = perApp(() => createStore(() => ({ level: 0 })));
