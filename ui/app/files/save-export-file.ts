import type { BridgeResult } from '../../../host/bridge/channels';
import type { App } from '../app';

/** Asks where a file is to go, or offers it as a download where nobody can be asked. */
export async function saveExportFile(
  app: App,
  data: string | Uint8Array<ArrayBuffer>,
  defaultName: string,
  mimeType: string,
  extensions: string[],
): Promise<BridgeResult> {
  if (app.bridge) {
    const filters = [{ name: extensions[0]?.toUpperCase() ?? '', extensions }];
    return app.showWriter.exportFile({ defaultName, filters, data, encoding: 'utf8' });
  }
  app.page.download(defaultName, data, mimeType);
  return { ok: true };
}

/** The name of a show or sheet as part of a file's name. */
export const safeFileNamePart = (name: string): string =>
  name
    .replace(/[^A-Za-z0-9._-]+/g, '-')
    .replace(/^-/, '')
    .replace(/-$/, '') || 'Kestrane';
