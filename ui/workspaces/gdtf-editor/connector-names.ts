// What the format offers for wiring.

export const gdtfSignalTypes: readonly string[] = ['Power', 'DMX512', 'Protocol', 'AES', 'AnalogVideo', 'AnalogAudio'];

export const gdtfConnectorTypes: readonly string[] = [
  ...['BNC', 'TBLK', 'TAG', 'KRN', 'STJ', 'MSTJ', 'RCA', 'SCART', 'SVIDEO', 'MDIN4', 'MDIN5', 'MDIN6'],
  ...['XLR3', 'XLR4', 'XLR5', 'RJ45', 'RJ11', 'DB9', 'DB15', 'DB25', 'DB37', 'DB50', 'HD15', 'HD25', 'DIN3', 'DIN5'],
  ...['EDAC20', 'EDAC38', 'EDAC56', 'EDAC90', 'EDAC120', 'DL96', 'SCSI68', 'IEE488', 'CENT50', 'CENT36', 'CENT24'],
  ...['DisplayPort', 'DVI', 'HDMI', 'PS2', 'TL-ST', 'LCDUP', 'SCDUP', 'SC', 'ST', 'NL4', 'CACOM', 'USB'],
  ...['N_CON', 'F_CON', 'IEC 60320-C7/C8', 'CEE 7/7', 'IEC 60320-C13/14', 'Edison', 'Wieland'],
  ...['16A-CEE-2P', '16A-CEE-2P-110', '16A-CEE', '32A-CEE', '32A-CEE-2P', '32A-CEE-2P-110', '63A-CEE', '125A-CEE'],
  ...['Powerlock', 'Powerlock 120A', 'Powerlock 400A', 'Powerlock 660A', 'Powerlock 800A', 'Camlock'],
  ...['NAC3FCA', 'NAC3FCB', 'PowerconTRUE1', 'powerCONTRUE1TOP', 'Socapex-16', 'Socapex-7', 'Socapex-9'],
  ...['HAN-16', 'HAN-4', 'L6-20', 'L15-30', 'Stagepin', 'HUBBELL-6-4', 'DIN 56905'],
];
