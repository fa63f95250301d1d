/** The mark of the console: a bar, and the two lights that leave it. */
export function Logo() {
  return (
    <svg className="logo" viewBox="0 0 32 32" aria-hidden="true">
      <rect x="4" y="4" width="6" height="24" rx="1.5" fill="var(--text)" />
      <path d="M12.5 15.2 25 4h4v7.2z" fill="var(--programmed)" />
      <path d="M12.5 16.8 29 20.8V28h-4z" fill="var(--live)" />
    </svg>
  );
}
