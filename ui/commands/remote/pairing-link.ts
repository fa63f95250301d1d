import { messageOf } from '../../../domain/core/text';
import { copyTextToClipboard } from '../../../domain/engine/export';
import type { App } from '../../app/app';

/** The link as a picture that phones can scan, in the size in which it is shown. */
export async function drawPairingImage(url: string): Promise<string> {
  const { toDataURL } = await import('qrcode');
  return toDataURL(url, { margin: 1, width: 220, color: { dark: '#101417', light: '#f6fbff' } });
}

export async function copyPairingLink(app: App, url: string): Promise<void> {
  try {
    const { clipboard } = navigator;
    await copyTextToClipboard(url, app.bridge?.writeClipboardText, clipboard && ((copy) => clipboard.writeText(copy)));
    app.status.say('Mavrin URL copied');
  } catch (error) {
    app.status.say(`Could not copy the Mavrin URL: ${messageOf(error)}`);
  }
}
