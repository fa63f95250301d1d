import { action } from './action';
import { isPresent, needs } from './checks';

/** The show as a whole, and what the screen shows of it. */
export const showActions = {
  'workspace.open': action<'workspace'>({
    title: 'Open workspace',
    description: 'Open a Kestrane workspace drawer.',
    scope: 'state:read',
    recordable: true,
    example: { workspace: 'programmer' },
    checks: [needs(['workspace'], 'requires workspace.')],
  }),
  'show.name.set': action<'name'>({
    title: 'Rename show',
    description: 'Set the current show name.',
    scope: 'show:write',
    recordable: true,
    example: { name: 'My Show' },
    checks: [needs(['name'], 'requires name.')],
  }),
  'show.property.set': action<'path' | 'value'>({
    title: 'Set show property',
    description:
      'Set an existing show property by dotted path. The resulting show is normalized and validated before it is applied.',
    scope: 'show:write',
    recordable: true,
    example: { path: 'fixtures.0.address', value: { mode: 'absolute', value: 101 } },
    checks: [({ path, value }) => (isPresent(path) && isPresent(value) ? undefined : 'requires path and value.')],
  }),
};
