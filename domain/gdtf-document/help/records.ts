import type { FieldTable } from './table';

/** The history of the file, and how the lamp is known on networks. */
export const recordFields: FieldTable = {
  Revision: {
    Text: ['String', 'What was changed, in a sentence for those who have the former file.'],
    Date: ['Date', 'When it was changed, in universal time: 2026-03-21T14:00:00.'],
    UserID: ['Uint', 'The number of whoever changed it in the online library. Left out, it is 0.'],
    ModifiedBy: ['String', 'The name of whoever changed it.'],
  },
  RDM: {
    ManufacturerID: ['Hex', "The maker's number, by which the lamp answers over its DMX cable: 0x and four digits."],
    DeviceModelID: ['Hex', "The model's number, by which the lamp answers over its DMX cable: 0x and four digits."],
  },
  SoftwareVersionID: {
    Value: ['Hex', 'The version of the firmware for which the modes below have these numbers.'],
  },
  DMXPersonality: {
    Value: ['Hex', 'The number by which the lamp knows this mode.'],
    DMXMode: ['Name', 'The mode of this file that it stands for.'],
  },
  Map: {
    Key: ['Uint', 'The number of the universe as it comes over the network.'],
    Value: ['Uint', 'The start address of the lamp, counted from 1, that it feeds.'],
  },
};
