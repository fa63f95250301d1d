/** What the text of the output says in one word. Whatever is neither sent nor switched off is a fault. */
export function outputStateOf(sendStatus: string): 'live' | 'error' | 'off' {
  if (sendStatus === 'Loopback ready' || sendStatus === 'DMX output disabled') return 'off';
  return /^Output sent (?!.* error\(s\))/.test(sendStatus) ? 'live' : 'error';
}
