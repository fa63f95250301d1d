/*
 * Builds the menu items for adding a song, which differ only in their label and in the storage
 * mode they hand to importSong.
 */
import type { AudioStorageMode } from '../../../../host/bridge/channels';
import type { App } from '../../../app/app';
import { importSong } from '../../../commands/audio/timeline';
import type { MenuItem } from '../../../shared';

/** Where the file of a new song stays. */
export function songPlaces(app: App, cueListId: string): MenuItem[] {
  const place = (id: AudioStorageMode, label: string): MenuItem => ({
    id,
    label,
    // The result is dropped, so the menu doesn't wait for the import.
    onSelect: () => void importSong(app, cueListId, id),
  });
  return [
    place('referenced', 'Leave the file where it is'),
    place('managed', 'Copy it to this computer’s songs'),
    place('embedded', 'Store it in the show file'),
  ];
}
