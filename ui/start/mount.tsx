import { type ReactNode, StrictMode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { RendererErrorBoundary } from './RendererErrorBoundary';
import { dismissStartupSplash } from './splash';
import { installIpadBridge } from './tablet/tablet-bridge';

interface PageRoot extends HTMLElement {
  mountGeneration?: number;
  renderRoot?: Root;
}

/** Draws the interface once the platform is ready. A later call wins over one that is still waiting. */
export async function mountRenderer(drawInterface: () => ReactNode): Promise<void> {
  const root: PageRoot | null = document.getElementById('root');
  if (!root) throw new Error('The page has no place for the interface.');
  const generation = (root.mountGeneration ?? 0) + 1;
  root.mountGeneration = generation;
  await Promise.all([installIpadBridge(), fontLoaded()]);
  if (root.mountGeneration !== generation) return;
  root.renderRoot ??= createRoot(root);
  root.renderRoot.render(
    <StrictMode>
      <RendererErrorBoundary>{drawInterface()}</RendererErrorBoundary>
    </StrictMode>,
  );
}

export function showPlatformFailure(error: unknown): void {
  dismissStartupSplash();
  console.error('Kestrane platform initialization failed:', error);
  document
    .getElementById('root')
    ?.replaceChildren('Kestrane could not connect to the native app. Close and reopen the app.');
}

/** Names are fitted into their tiles by their width, so the first picture waits a moment for the font. */
async function fontLoaded(): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, 400));
  await Promise.race([document.fonts.load('1em "Encode Sans Variable"').catch(() => {}), late]);
}
