import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';
import type { Visualiser3DHandle } from './stage-3d/state';

/** The 3D views that are on the screen, by panel: the keys of its header turn the camera. The drawer's has no panel. */
export const stageHandles = perApp(() => new Map<string | undefined, Visualiser3DHandle>());

/** Why this computer can't draw the stage in 3D. The plan stands there until somebody asks for 3D again. */
export const stageTrouble = perApp(() => createStore(() => ({ sentence: '' })));
