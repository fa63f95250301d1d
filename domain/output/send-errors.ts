// The system's own words, and what they mean at a console.
const reasons: readonly [RegExp, (place: string) => string][] = [
  [/^send (?:ENETUNREACH|ENETDOWN) (.+?)(?::\d+)?$/, (address) => `No network leads to ${address}. Is the cable in?`],
  [/^send (?:EHOSTUNREACH|EHOSTDOWN) (.+?)(?::\d+)?$/, (address) => `${address} can't be reached`],
  [
    /^send EACCES (.+?)(?::\d+)?$/,
    (address) => `${address} is for everybody in its network: switch on Broadcast for this route`,
  ],
  [/^send EPERM (.+?)(?::\d+)?$/, (address) => `A firewall keeps the light from ${address}`],
  [/No such file or directory, cannot open (.+)$/, (port) => `${port} is not plugged in`],
  [/^Opening (.+): File not found$/, (port) => `${port} is not plugged in`],
  [/Permission denied, cannot open (.+)$/, (port) => `This computer doesn't let you use ${port}`],
];

export function explainSendError(message: string): string {
  for (const [pattern, explain] of reasons) {
    const place = pattern.exec(message)?.[1];
    if (place) return explain(place);
  }
  return message.replace(/^Error: /, '');
}
