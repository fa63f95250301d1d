/*
 * Loads the mapping screen when it is first rendered.
 */
import { lazy } from 'react';
import type { WorkspaceParts } from '../workspace';

export const workspace: WorkspaceParts = { component: lazy(() => import('./MappingWorkspace')) };
