import { Activity } from 'lucide-react';
import { expect, it } from 'vitest';
import { forgetFailure, loadWorkspace, partsOf } from './loading';
import type { Workspace } from './workspace';

it('loads a folder once, keeps why it failed, and tries again only when asked to', async () => {
  const parts = { component: () => null };
  const answers = [Promise.reject(new Error('The disk is away')), Promise.resolve({ workspace: parts })];
  let asked = 0;
  const row: Workspace = { icon: Activity, load: () => answers[asked++] ?? Promise.reject() };

  await Promise.all([loadWorkspace(row), loadWorkspace(row)]);
  await loadWorkspace(row);
  expect([asked, partsOf(row)]).toEqual([1, new Error('The disk is away')]);

  forgetFailure(row);
  expect(partsOf(row)).toBeUndefined();
  await loadWorkspace(row);
  forgetFailure(row);
  expect([asked, partsOf(row)]).toEqual([2, parts]);
});
