export const protocolOptions = [
  { value: 'artnet', label: 'Art-Net' },
  { value: 'sacn', label: 'sACN' },
  { value: 'usb', label: 'USB' },
] as const;
