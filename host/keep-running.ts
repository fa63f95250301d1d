/** A mistake in one service must not put out the light of a running show, nor may a terminal that was closed. */
export function keepRunning(): void {
  process.on('uncaughtException', (error) => console.error('Unexpected error:', error));
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
}
