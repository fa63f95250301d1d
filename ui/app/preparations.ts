import type { Steps } from '../../domain/core/steps';
import type { Show } from '../../domain/records/show';
import { perApp } from './per-app';

/** What gets ready for a large edit of the show before it is there, so that it doesn't hold up the page then. */
export const preparations = perApp(() => new Set<(show: Show) => Steps<void>>());
