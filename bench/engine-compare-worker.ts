/*
 * Compares one batch of consecutive show numbers per message and answers once with the batch's
 * size and the differences found.
 */
import { parentPort } from 'node:worker_threads';
import { compareEngines } from '../domain/testing/compare-engines';

parentPort?.on('message', ({ first, count, frames }: { first: number; count: number; frames: number }) => {
  const shows = Array.from({ length: count }, (_, place) => first + place);
  const found = shows.flatMap((show) => compareEngines(show, frames) ?? []);
  parentPort?.postMessage({ count, found });
});
