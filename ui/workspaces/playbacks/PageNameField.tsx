/*
 * An input that writes a page's name to the show on each change and tidies it up on blur. It keeps
 * no text of its own: page.name is the value, so the field follows renames made elsewhere too.
 */
import { type ComponentProps, useRef } from 'react';
import type { PlaybackPage } from '../../../domain/records/playback';
import { useApp } from '../../app/context';
import { completePageName, renamePlaybackPage } from '../../commands/playback/pages';

interface PageNameFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onBlur'> {
  page: PlaybackPage;
  onEnd?(): void;
}

/** Every letter counts at once; a page that is left without a name gets its number back. */
export function PageNameField({ page, onEnd, onKeyDown, ...input }: PageNameFieldProps) {
  const app = useApp();
  const isTyping = useRef(false);
  return (
    <input
      className="input"
      aria-label={`Page ${page.number} name`}
      {...input}
      value={page.name}
      onChange={(event) => {
        // Only the first change after focus asks for history. Typing "Ab" sends "A" with history
        // true and "Ab" with history false.
        renamePlaybackPage(app, page.id, event.currentTarget.value, { history: !isTyping.current });
        isTyping.current = true;
      }}
      onKeyDown={(event) => {
        // Both keys merely leave the field. Escape does not bring the old name back, because each
        // change has already been written.
        if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur();
        onKeyDown?.(event);
      }}
      onBlur={() => {
        // Reset first, so that the next round of typing asks for history again. onEnd comes last
        // because the caller may take the field away in it.
        isTyping.current = false;
        completePageName(app, page.id);
        onEnd?.();
      }}
    />
  );
}
