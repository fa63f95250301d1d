import type { SenderCheck } from '../bridge/channels';
import type { ShellWindow } from '../shell/types';
import type { Windows } from './windows';

const PAGE_ADDRESSES = ['file://', 'http://127.0.0.1:', 'http://localhost:'];

/**
 * True for the application's own pages. The first letters alone would also let through
 * "http://localhost:x@other.example/", so the address is taken apart as well.
 */
export function isApplicationAddress(address: string): boolean {
  if (!PAGE_ADDRESSES.some((start) => address.startsWith(start))) return false;
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  if (url.protocol === 'file:') return true;
  return ['127.0.0.1', 'localhost'].includes(url.hostname) && url.username === '' && url.password === '';
}

function isKestraneContent(window: ShellWindow): boolean {
  return !window.closed && window.isPageOurs() && isApplicationAddress(window.url());
}

export function passesCheck(windows: Windows, sender: ShellWindow, check: SenderCheck): boolean {
  const isContent = () => windows.has(sender) && isKestraneContent(sender);
  switch (check) {
    case 'any':
      return true;
    case 'content':
      return isContent();
    case 'primary':
      return windows.isPrimary(sender);
    case 'primary-content':
      return windows.isPrimary(sender) && isContent();
  }
}
