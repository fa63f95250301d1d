/*
 * Carries out the workspace and show-name actions, and throws on input that cannot be used before
 * anything has changed.
 */
import { asText } from '../../../domain/core/read';
import { trimmedText } from '../../../domain/core/text';
import { drawerIds } from '../../../domain/layout/panel-kinds';
import type { showActions } from '../../../domain/macros/actions/show';
import { renameShow } from '../rename-show';
import type { ActionHandlers } from './handler';
import { setShowProperty } from './show-property';

export const showHandlers: ActionHandlers<keyof typeof showActions> = {
  'workspace.open'(app, { workspace }) {
    const id = asText(workspace);
    // Checked ahead of `setState`, so an unknown id leaves the open drawer as it was.
    if (!drawerIds.includes(id)) throw new Error(`Workspace ${id} was not found`);
    app.layout.setState({ drawer: id });
    return undefined;
  },
  'show.name.set'(app, input) {
    const name = trimmedText(input.name);
    if (!name) throw new Error('Show name cannot be empty');
    renameShow(app, name);
    return undefined;
  },
  'show.property.set': setShowProperty,
};
