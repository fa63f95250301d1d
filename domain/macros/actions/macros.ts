import { action } from './action';
import { needs } from './checks';

/** Macros that run, make and change macros. A macro that is stored has checks of its own. */
export const macroActions = {
  'macro.run': action<'macroId' | 'number' | 'arguments'>({
    title: 'Run macro',
    description: 'Run another macro by ID or number.',
    scope: 'macro:run',
    recordable: true,
    example: { number: 1, arguments: {} },
    checks: [needs(['macroId', 'number'], 'requires macroId or number.')],
  }),
  'macro.create': action<'macro'>({
    title: 'Create macro',
    description: 'Create and validate a macro in the current show.',
    scope: 'macro:write',
    recordable: false,
    example: { macro: { number: 1, name: 'New Macro', mode: 'steps', steps: [] } },
    checks: [],
  }),
  'macro.update': action<'macroId' | 'id' | 'patch' | 'allowInvalidDraft'>({
    title: 'Update macro',
    description: 'Update and validate an existing macro.',
    scope: 'macro:write',
    recordable: false,
    example: { macroId: 'macro-id', patch: { name: 'Updated Macro' } },
    checks: [],
  }),
  'macro.delete': action<'macroId' | 'id'>({
    title: 'Delete macro',
    description: 'Delete a macro from the current show.',
    scope: 'macro:write',
    recordable: false,
    example: { macroId: 'macro-id' },
    checks: [],
  }),
  'macro.cancel': action<'runId' | 'id'>({
    title: 'Cancel macro run',
    description: 'Cancel a running macro.',
    scope: 'macro:run',
    recordable: false,
    example: { runId: 'macro-run-id' },
    checks: [],
  }),
  'macro.runs.list': action({
    title: 'List macro runs',
    description: 'Return recent and active macro runs.',
    scope: 'state:read',
    recordable: false,
    example: {},
    checks: [],
  }),
};
