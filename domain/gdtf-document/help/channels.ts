import type { FieldTable } from './table';

/** What each DMX value does. */
export const channelFields: FieldTable = {
  DMXMode: {
    Name: ['Name', "The name of the mode as the lamp's own menu shows it. Use each name once."],
    Description: ['String', 'What this mode is good for, if its name does not say it.'],
    Geometry: ['Name', 'The body that this mode controls: a part at the top of the geometry, with all that is in it.'],
  },
  DMXChannel: {
    DMXBreak: [
      'Int',
      'The start address from which the channel is counted, if the lamp has several; Overwrite when the copies of a part say it. Left out, it is 1.',
    ],
    Offset: [
      'Array of Int',
      "The channel's number in the manual's table. A 16-bit channel has two, coarse first: 3,4. None stands for a channel without DMX.",
    ],
    InitialFunction: [
      'Node',
      'The function that is active when the lamp is patched; its default is the value to begin with. Left out, it is the first one.',
    ],
    Highlight: [
      'DMXValue',
      'The value that helps to find the lamp on stage: open, white and full. None leaves the channel alone.',
    ],
    Geometry: ['Name', 'The part of the body that this channel moves or lights.'],
  },
  LogicalChannel: {
    Attribute: ['Node', 'What the channel controls: Dimmer, Pan, Gobo1 and so on.'],
    Snap: [
      'Enum',
      'Whether the channel jumps to its next value instead of fading. Wheels usually jump. Left out, it fades.',
      ['Yes', 'No', 'On', 'Off'],
    ],
    Master: [
      'Enum',
      "Which of the desk's masters pull this channel down: the grand master, or group masters. Left out, it is none of them.",
      ['None', 'Grand', 'Group'],
    ],
    MibFade: [
      'Float',
      'How long the channel takes to move unseen while the lamp is dark, in seconds. Left out, it is 0.',
    ],
    DMXChangeTimeLimit: [
      'Float',
      'How slowly the value may change at the quickest, in seconds, for what breaks or stalls otherwise. Left out, it is 0.',
    ],
  },
  ChannelFunction: {
    Name: ['Name', "What this range does, in the manual's words. Left out, it is the attribute and a number."],
    Attribute: ['Node', "What the lamp does within this range, when it isn't the same over the whole channel."],
    OriginalAttribute: ['String', 'The name that the manual has for it, where the standard one says less.'],
    DMXFrom: [
      'DMXValue',
      "The first DMX value of this range, from the manual's table. It ends where the next one begins. Left out, it is 0.",
    ],
    DMXTo: [
      'DMXValue',
      'The last DMX value of this range. It usually follows from the start of the next one and is left out.',
    ],
    Default: ['DMXValue', 'The value that the channel gets when nobody has set it. Left out, it is 0.'],
    PhysicalFrom: [
      'Float',
      'What the lamp really does at the first value: degrees of pan, hertz of strobe. Left out, it is 0.',
    ],
    PhysicalTo: ['Float', 'What the lamp really does at the last value, in the same unit. Left out, it is 1.'],
    RealFade: [
      'Float',
      'How long the lamp needs from one end of the range to the other, in seconds. Left out, it is 0.',
    ],
    RealAcceleration: ['Float', 'How long it takes to get to its full speed, in seconds. Left out, it is 0.'],
    Wheel: ['Node', 'The wheel that this range turns. Its ranges then say which slot is in the beam.'],
    Emitter: ['Node', 'The light source that this range dims, such as the red diodes.'],
    Filter: ['Node', 'The filter that this range moves into the beam.'],
    ColorSpace: ['Node', 'The colour space in which this range mixes. Left out, it is that of the lamp.'],
    Gamut: ['Node', 'The range of colours that can be reached here.'],
    ModeMaster: [
      'Node',
      'Another channel or function that decides whether this one works at all, such as a control channel. Most have none.',
    ],
    ModeFrom: ['DMXValue', 'The lowest value of that other channel at which this function works. Left out, it is 0.'],
    ModeTo: ['DMXValue', 'The highest value of that other channel at which this function works. Left out, it is 0.'],
    DMXProfile: ['Node', 'The curve by which the lamp follows DMX here. Left out, it follows evenly.'],
    Min: ['Float', 'The lowest physical value of the whole attribute, where this range has only a part of it.'],
    Max: ['Float', 'The highest physical value of the whole attribute, where this range has only a part of it.'],
    CustomName: ['String', 'The name that desks show instead of the standard one.'],
  },
  ChannelSet: {
    Name: [
      'Name',
      "What is to be had from this value on: Open, Gobo 3, Slow to fast. Without a name it isn't offered for choosing.",
    ],
    DMXFrom: [
      'DMXValue',
      "The first DMX value, from the manual's table. It holds until the next one begins. Left out, it is 0.",
    ],
    PhysicalFrom: ['Float', 'What the lamp really does at its first value. Left out, it follows from the function.'],
    PhysicalTo: ['Float', 'What the lamp really does at its last value. Left out, it follows from the function.'],
    WheelSlotIndex: ['Int', "The slot that is in the beam, counted from 1 in the wheel's order; 0 is none."],
  },
  SubChannelSet: {
    Name: ['Name', 'What this further value of the range is called.'],
    PhysicalFrom: ['Float', 'What it is at the first DMX value, in its own unit.'],
    PhysicalTo: ['Float', 'What it is at the last DMX value, in its own unit.'],
    SubPhysicalUnit: ['Node', 'Which of the further units of the attribute it is counted in.'],
    DMXProfile: ['Node', 'The curve by which it follows DMX. Left out, it follows evenly.'],
  },
  Relation: {
    Name: ['Name', 'A name for this dependence. Use each one once in the mode.'],
    Master: ['Node', 'The channel that decides.'],
    Follower: ['Node', 'The function that follows it.'],
    Type: [
      'Enum',
      'Multiply when the master dims the follower, Override when it takes its place.',
      ['Multiply', 'Override'],
    ],
  },
  FTMacro: {
    Name: ['Name', 'What this sequence does, such as Lamp on or Reset. Use each name once in the mode.'],
    ChannelFunction: ['Node', 'The function that starts the same from the desk, if there is one.'],
  },
  MacroDMXStep: {
    Duration: ['Float', 'How long these values are held, in seconds. Left out, it is 1.'],
  },
  MacroDMXValue: {
    Value: ['DMXValue', 'The value that is sent.'],
    DMXChannel: ['Node', 'The channel that gets it.'],
  },
};
