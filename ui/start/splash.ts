const FADE = 260;

/** Fades out the picture that stands in the window until the console does. */
export function dismissStartupSplash(): void {
  const splash = document.getElementById('kestrane-startup-splash');
  if (!splash || splash.dataset.dismissing) return;
  splash.dataset.dismissing = 'true';
  requestAnimationFrame(() => splash.classList.add('is-hidden'));
  splash.addEventListener('transitionend', () => splash.remove(), { once: true });
  setTimeout(() => splash.remove(), FADE);
}
