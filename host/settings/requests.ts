/*
 * Answers requests to read and change the desktop preferences, and tells the windows about a
 * change once it is stored.
 */
import { isRecord } from '../../domain/core/maps';
import { events } from '../bridge/channels';
import type { RequestHandlers } from '../bridge/requests';
import { explain } from '../files';
import type { Windows } from '../windows/windows';
import type { DesktopPreferencesFile } from './desktop-preferences';

export function preferenceRequests(preferences: DesktopPreferencesFile, windows: Windows) {
  return {
    getDesktopPreferences: () => preferences.get(),
    updateDesktopPreferences: {
      refused: () => ({ preferences: preferences.get() }),
      serve: async (_, patch) => {
        // Every refusal carries the preferences still in force, so the caller can put its display
        // back.
        const refuse = (error: string) => ({ ok: false as const, preferences: preferences.get(), error });
        if (!isRecord(patch)) return refuse('Invalid desktop preferences');
        try {
          const changed = await preferences.update(patch);
          // Comes after the awaited update, so a failed write is never announced.
          windows.sendToAll(events.onDesktopPreferencesChanged.channel, changed);
          return { ok: true, preferences: changed };
        } catch (error) {
          return refuse(explain(error));
        }
      },
    },
  } satisfies Partial<RequestHandlers>;
}
