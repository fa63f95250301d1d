import { messageOf } from '../../../domain/core/text';
import { make, openDialog } from './surface';

/** The path of the new folder, or null when nobody wants one any more. */
export function askFolderName(create: (name: string) => Promise<string>): Promise<string | null> {
  return new Promise((resolve) => {
    const input = make('input', { value: 'New Folder', spellcheck: false, autocomplete: 'off' });
    const problem = make('p', { className: 'problem', role: 'alert' });
    const finish = (folder: string | null) => {
      close();
      resolve(folder);
    };
    const dialog = make(
      'dialog',
      { ariaLabel: 'New Folder' },
      make('header', {}, make('h2', {}, 'New Folder')),
      make(
        'form',
        {
          className: 'actions',
          onsubmit: (event: SubmitEvent) => {
            event.preventDefault();
            create(input.value.trim()).then(finish, (error) => {
              problem.textContent = messageOf(error);
            });
          },
        },
        make('div', { className: 'fields' }, make('label', {}, 'Name', input)),
        problem,
        make('button', { type: 'button', className: 'key', onclick: () => finish(null) }, 'Cancel'),
        make('button', { className: 'key primary' }, 'Create'),
      ),
    );
    const close = openDialog(dialog, () => finish(null));
    input.select();
  });
}
