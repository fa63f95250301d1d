/*
 * Runs the drafting of macros against a fake host that hands out prepared answers, and looks at
 * the show, the status text and what the host was asked. Each test queues as many answers as it
 * expects calls, so the queue also fixes how often the service may be asked. The cases cover a new
 * macro, one repair, a refusal, a replacement and a show that changes during the wait.
 */
import { describe, expect, it, vi } from 'vitest';
import { normaliseMacro } from '../../../domain/macros/normalise';
import { fakeBridge } from '../../app/testing';
import { createDesk, saidBy, showOf } from '../programmer/test-desk';
import { generateMacroDraft } from './draft';
import { runMacroById } from './run';

const select = (...fixtureNumbers: number[]) => ({ action: 'fixture.select', fixtureNumbers });

/** A desk whose service gives these answers one after the other. */
function deskWith(...answers: object[]) {
  const app = createDesk((show) => {
    show.macros = [normaliseMacro({ id: 'old', number: 4, name: 'Old' }, 0)];
    // The slice gives at most the first handle, which shows later whether a label follows its
    // macro.
    for (const handle of show.playbacks.slice(0, 1)) {
      Object.assign(handle, { assignedType: 'macro', assignedId: 'old', label: 'Old' });
    }
  });
  // Once the answers are used up this gives undefined, and the draft fails on reading it.
  const ask = vi.fn(async (_request: Record<string, unknown>) => answers.shift() as never);
  app.bridge = fakeBridge({ generateMacroWithAi: ask });
  return { app, ask };
}
/**
 * Number 4 is already taken by Old, so a new macro has to move to 5.
 */
const drafted = (name: string, ...steps: object[]) => ({ ok: true, macro: { name, number: 4, steps } });

describe('a macro from a description', () => {
  it('is stored under a free number, to be read and run', async () => {
    // The reply brings a script hash and a prompt of its own. The hash must be dropped, and the
    // prompt replaced by the trimmed description.
    const { app, ask } = deskWith({
      ok: true,
      macro: { ...drafted('Spots', select(1, 2)).macro, trustedScriptHash: 'x', aiPrompt: 'y' },
    });
    const macro = await generateMacroDraft(app, ' Choose the first two spots ');
    expect(showOf(app).macros[1]).toEqual(macro);
    expect(macro).toMatchObject({ number: 5, name: 'Spots', aiPrompt: 'Choose the first two spots' });
    expect(macro).not.toHaveProperty('trustedScriptHash');
    expect(saidBy(app)).toBe('AI created draft macro 5 Spots; review it before running');
    expect(ask.mock.calls[0]?.[0]).toMatchObject({ prompt: 'Choose the first two spots' });
    expect(app.services.getState().aiBusy).toBe(false);
    await runMacroById(app, 5);
    expect(showOf(app).fixtures.filter(({ selected }) => selected)).toHaveLength(2);
  });

  it('with an unknown fixture is repaired once', async () => {
    // The show has no fixture 99, so the first draft fails and the second, with fixture 2, passes.
    const { app, ask } = deskWith(drafted('A', select(99)), drafted('B', select(2)));
    expect(await generateMacroDraft(app, 'Choose a spot')).toMatchObject({ name: 'B' });
    expect(ask.mock.calls[1]?.[0]).toMatchObject({
      previousDraft: { name: 'A' },
      validationErrors: ['The show has no fixture 99.'],
    });
  });

  it('that is still wrong is refused, and changes nothing', async () => {
    // The first draft has no steps. The second has two faults, which arrive joined in one
    // sentence, the unknown action first.
    const { app, ask } = deskWith(drafted('A'), drafted('B', select(99), { action: 'host.delete' }));
    const before = showOf(app);
    await expect(generateMacroDraft(app, 'Choose a spot')).rejects.toThrow(
      'AI draft was rejected: Macro step 2 references unknown action host.delete. The show has no fixture 99.',
    );
    expect(ask.mock.calls[1]?.[0].validationErrors).toEqual(['The generated step-based macro contains no steps.']);
    // The same show object, not just an equal one, proves that no change was made.
    expect([ask.mock.calls.length, showOf(app) === before, app.services.getState().aiBusy]).toEqual([2, true, false]);
  });

  it('takes the place of another one, also on its handle', async () => {
    const { app } = deskWith(drafted('New', select(1)));
    // The old id and number stay, although the name is new, so the handle still finds its macro.
    await generateMacroDraft(app, 'x', 'old');
    expect(showOf(app).macros).toMatchObject([{ id: 'old', number: 4, name: 'New' }]);
    expect(showOf(app).playbacks[0]?.label).toBe('New');
    // An unknown id is refused before the service is asked; no answer is left in the queue for it.
    await expect(generateMacroDraft(app, 'x', 'gone')).rejects.toThrow('no longer exists');
  });

  it('never reaches another show', async () => {
    const { app, ask } = deskWith();
    // The show gets another id while the request is on its way, which a check made beforehand
    // could not notice.
    ask.mockImplementation(async () => {
      app.show.setState(({ show }) => ({ show: { ...show, id: 'another' } }));
      return drafted('A', select(1)) as never;
    });
    await expect(generateMacroDraft(app, 'x')).rejects.toThrow('Another show was opened meanwhile');
    expect(showOf(app).macros).toHaveLength(1);
  });

  it('says why there is none', async () => {
    const { app } = deskWith({ ok: false, error: 'Wrong key' });
    // A blank description fails before the call, so the prepared answer is still there for the
    // next line.
    await expect(generateMacroDraft(app, ' ')).rejects.toThrow('Describe the macro you want to create');
    await expect(generateMacroDraft(app, 'x')).rejects.toThrow('Wrong key');
    app.bridge = undefined;
    await expect(generateMacroDraft(app, 'x')).rejects.toThrow('only available in the desktop application');
  });
});
