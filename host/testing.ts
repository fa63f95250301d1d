import { DocumentStore } from './documents/document-store';
import { type Host, startHost } from './host';
import { TestNetwork } from './output/testing';
import type { FakeDesktop } from './shell/fake-desktop';

/** For tests: the whole host on a desktop and a network in memory. */
export function startTestHost(userData: string, desktop: FakeDesktop): Promise<Host> {
  return startHost({
    userData,
    site: '/nowhere',
    remotePage: '/nowhere',
    headless: true,
    startShell: desktop.startShell,
    documents: new DocumentStore(userData),
    ...new TestNetwork().forHost(),
    exit: () => {},
  });
}
