/*
 * Holds the help texts for the physical side of a fixture: its parts, models, wiring, supports and
 * accessories. The table is keyed first by the GDTF element and then by its attribute, and each
 * entry gives the value type, the text and, for an Enum, the values to choose from. Small helpers
 * build the entries for name, model and place, which many elements share, so a change to one of
 * their sentences shows up in all of those elements. Elements with more attributes spread the
 * shared entries first and add their own after them. Some texts speak of the sizes or values
 * above, so the order within an element has to fit its wording.
 */
import type { FieldTable } from './table';

/**
 * One entry of the table, taken from the table's own type so that the two can't drift apart. The
 * helpers need it as their return type: without it TypeScript would infer a plain array of
 * strings, and the fixed places of value type and text would be lost.
 */
type Help = FieldTable[string][string];

// All parts of a body have a name, a model and a place.

const name = (about: string): Help => [
  'Name',
  `${about} Channels and other parts find it by this name, so use each one once in the whole fixture.`,
];
/**
 * Expects a bare singular noun, as the sentence puts "this" before it: 'joint' gives "drawn for
 * this joint". The value is the name of a Model, so it has to match a Name given there.
 * GeometryReference doesn't use this helper, because a copy without a model of its own looks like
 * the part that it repeats, and the sentence about drawing nothing would be untrue for it.
 */
const model = (part: string): Help => [
  'Name',
  `The 3D body that is drawn for this ${part}, one of those under Models. Left out, nothing is drawn.`,
];
/**
 * Takes a bare noun too, but only for the part being placed; "the part above it" and "that part"
 * mean its parent and stay the same for every caller. Leaving the matrix out amounts to the
 * identity matrix: no shift and no turn against the parent. Besides the shared set below, the copy
 * of a GeometryReference and the WiringObject call it directly, since they differ in their other
 * entries.
 */
const position = (part: string): Help => [
  'Matrix',
  `Where this ${part} sits on the part above it, and which way it faces: a 4 × 4 matrix with distances in metres. Left out, it sits in the middle of that part and faces the same way.`,
];
/**
 * Builds the three shared entries at once. The noun comes first and goes into the texts for model
 * and place; the second argument describes the element and opens the text for its name. It must be
 * a whole sentence with its full stop, because another sentence follows it directly. For Axis,
 * 'joint' gives "Where this joint sits on the part above it", while its name text starts with "A
 * joint that turns with everything below it". Both arguments are strings, so the compiler doesn't
 * notice when they are swapped. Where the result is spread, an entry of the same key written after
 * it would replace the shared one.
 */
const placed = (part: string, about: string) => ({ Name: name(about), Model: model(part), Position: position(part) });

/** The body of the lamp: what it weighs, how it looks and what it is made of. */
export const bodyFields: FieldTable = {
  Connector: {
    Name: ['Name', 'The name of the socket as it is printed on the lamp. Use each name once.'],
    Type: ['Name', 'The type of the connector, such as XLR5 or PowerconTRUE1.'],
    DMXBreak: ['Uint', 'The DMX start address that this socket feeds, if the lamp has several. Most leave it out.'],
    Gender: ['Int', 'Which sockets fit: two whose numbers add up to 0 can be joined. Left out, it is 0.'],
    Length: ['Float', 'The length of the cable that hangs from the lamp, in metres; 0 when the socket is built in.'],
  },
  OperatingTemperature: {
    Low: ['Float', 'The coldest air in which the lamp may run, in °C. Left out, it is 0.'],
    High: ['Float', 'The warmest air in which the lamp may run, in °C. Left out, it is 40.'],
  },
  Weight: {
    Value: ['Float', 'What the lamp weighs with everything that hangs with it, in kilograms. Left out, it is 0.'],
  },
  LegHeight: {
    Value: [
      'Float',
      'The distance from the floor to the bottom of the base when the lamp stands, in metres. Left out, it is 0.',
    ],
  },
  Model: {
    Name: ['Name', 'What this 3D body is called. Parts of the geometry choose it by this name, so use each one once.'],
    Length: ['Float', 'How long the body is, in metres. Left out, it is 0.'],
    Width: ['Float', 'How wide the body is, in metres. Left out, it is 0.'],
    Height: ['Float', 'How high the body is, in metres. Left out, it is 0.'],
    PrimitiveType: [
      'Enum',
      'A ready-made shape, scaled to the sizes above, for a body without a file of its own. Left out, it is Undefined.',
      [
        'Undefined',
        'Cube',
        'Cylinder',
        'Sphere',
        'Base',
        'Yoke',
        'Head',
        'Scanner',
        'Conventional',
        'Pigtail',
        'Base1_1',
        'Scanner1_1',
        'Conventional1_1',
      ],
    ],
    File: ['Resource', 'The 3D file in the archive, written without its folder and its ending.'],
    SVGOffsetX: ['Float', 'How far to the right the plan view seen from above is put on the body. Left out, it is 0.'],
    SVGOffsetY: ['Float', 'How far up the plan view seen from above is put on the body. Left out, it is 0.'],
    SVGSideOffsetX: ['Float', 'How far to the right the drawing seen from the side is put. Left out, it is 0.'],
    SVGSideOffsetY: ['Float', 'How far up the drawing seen from the side is put. Left out, it is 0.'],
    SVGFrontOffsetX: ['Float', 'How far to the right the drawing seen from the front is put. Left out, it is 0.'],
    SVGFrontOffsetY: ['Float', 'How far up the drawing seen from the front is put. Left out, it is 0.'],
  },
  Geometry: placed('part', 'A part of the body that neither moves nor shines, such as the base.'),
  Axis: placed('joint', 'A joint that turns with everything below it, such as the yoke for pan or the head for tilt.'),
  FilterBeam: placed('part', 'A part that changes the beam, such as an iris, a zoom lens or a frost.'),
  FilterColor: placed('filter', 'A part that colours the beam, such as a colour wheel.'),
  FilterGobo: placed('wheel', 'A part that puts a picture into the beam, such as a gobo wheel.'),
  FilterShaper: placed('blade', 'A part that cuts the beam, such as a framing shutter.'),
  Beam: {
    ...placed('opening', 'The opening where the light comes out.'),
    LampType: [
      'Enum',
      'What makes the light. Left out, it is a discharge lamp.',
      ['Discharge', 'Tungsten', 'Halogen', 'LED'],
    ],
    PowerConsumption: ['Float', 'What this light source takes at full, in watts. Left out, it is 1000.'],
    LuminousFlux: [
      'Float',
      'All the light that comes out here at full, in lumens; data sheets call it output. Left out, it is 10000.',
    ],
    ColorTemperature: ['Float', 'How warm or cold its white is, in kelvin. Left out, it is 6000.'],
    BeamAngle: [
      'Float',
      'The angle at whose edge half of the brightness is left, in degrees. For a zoom take the middle. Left out, it is 25.',
    ],
    FieldAngle: ['Float', 'The angle at whose edge a tenth of the brightness is left, in degrees. Left out, it is 25.'],
    ThrowRatio: [
      'Float',
      'For a projector: the distance to the screen, divided by the width of the picture. Left out, it is 1.',
    ],
    RectangleRatio: ['Float', 'For a rectangular beam: its width, divided by its height. Left out, it is 1.7777.'],
    BeamRadius: ['Float', 'Half the width of the beam where it leaves the lens, in metres. Left out, it is 0.05.'],
    BeamType: [
      'Enum',
      'How the edge of the beam looks: hard for Spot and Rectangle, soft for Wash, PC and Fresnel. Glow only lights up itself, None draws no beam. Left out, it is Wash.',
      ['Wash', 'Spot', 'None', 'Rectangle', 'PC', 'Fresnel', 'Glow'],
    ],
    ColorRenderingIndex: ['Uint', 'How true colours look in this light, from 0 to 100. Left out, it is 100.'],
    EmitterSpectrum: ['Node', 'The measured light source that shines here. Left out, only the values above count.'],
  },
  MediaServerLayer: placed('layer', 'A layer of a media server.'),
  MediaServerCamera: placed('camera', 'A camera of a media server.'),
  MediaServerMaster: placed('master', 'The master of a media server, which controls all its layers.'),
  Display: {
    ...placed('screen', 'A screen that shows a picture on the lamp itself.'),
    Texture: ['Resource', 'The picture that is shown on the screen, a file in the archive without its ending.'],
  },
  Laser: {
    ...placed('laser', 'The opening where a laser comes out.'),
    ColorType: [
      'Enum',
      'Whether the laser mixes its colour or has only one. Left out, it mixes.',
      ['RGB', 'SingleWaveLength'],
    ],
    Color: ['Float', 'The wavelength of a laser with only one colour, in nanometres.'],
    OutputStrength: ['Float', 'The power of its light, in watts.'],
    Emitter: ['Node', 'The measured light source that shines here, if there is one.'],
    BeamDiameter: ['Float', 'How thick the beam is where it leaves the lamp, in millimetres.'],
    BeamDivergenceMin: ['Float', 'How much the beam widens at least, in milliradians.'],
    BeamDivergenceMax: ['Float', 'How much the beam widens at most, in milliradians.'],
    ScanAnglePan: ['Float', 'The whole angle that the beam can sweep from side to side, in degrees.'],
    ScanAngleTilt: ['Float', 'The whole angle that the beam can sweep up and down, in degrees.'],
    ScanSpeed: ['Float', 'How fast the beam draws, in thousands of points a second.'],
  },
  Protocol: {
    Name: ['String', 'A way in which this laser can be told what to draw, as the manual names it.'],
  },
  GeometryReference: {
    Name: name('A copy of a part that the lamp has several times, such as one pixel of a bar.'),
    Position: position('copy'),
    Geometry: [
      'Name',
      'The part that is repeated here, with its channels. It stands at the top of the geometry, beside the body.',
    ],
    Model: ['Name', 'Another 3D body for this copy. Left out, it looks like the part that it repeats.'],
  },
  Break: {
    DMXOffset: [
      'DMXAddress',
      'The first DMX channel of this copy, counted from the start address of the lamp. Left out, it is 1.',
    ],
    DMXBreak: ['Uint', 'The start address from which is counted, if the lamp has several. Left out, it is 1.'],
  },
  WiringObject: {
    Name: name('A socket, a fuse or anything else that current or signal runs through.'),
    Model: model('part'),
    ConnectorType: ['Name', 'The type of the socket, such as XLR5 or PowerconTRUE1.'],
    Position: position('part'),
    ComponentType: [
      'Enum',
      'What it does: take power or signal in, pass it on, use it up, or protect it.',
      [
        'Input',
        'Output',
        'PowerSource',
        'Consumer',
        'Fuse',
        'NetworkProvider',
        'NetworkInput',
        'NetworkOutput',
        'NetworkInOut',
      ],
    ],
    SignalType: ['String', 'What runs through it, such as Power, DMX512 or AES.'],
    PinCount: ['Int', 'How many pins of the socket are wired inside the lamp.'],
    ElectricalPayLoad: ['Float', 'For a consumer: what it takes at full, in watts. The type plate says it.'],
    VoltageRangeMax: ['Float', 'For a consumer: the highest voltage that it stands, in volts.'],
    VoltageRangeMin: ['Float', 'For a consumer: the lowest voltage on which it works, in volts.'],
    FrequencyRangeMax: ['Float', 'For a consumer: the highest mains frequency on which it works, in hertz.'],
    FrequencyRangeMin: ['Float', 'For a consumer: the lowest mains frequency on which it works, in hertz.'],
    MaxPayLoad: ['Float', 'For a power source: the most that it can feed, in volt-amperes.'],
    Voltage: ['Float', 'For a power source: the voltage that it gives, in volts.'],
    SignalLayer: [
      'Integer',
      'Parts with the same number are joined inside the lamp; 0 is joined with all. Left out, it is 0.',
    ],
    CosPhi: ['Float', 'For a consumer: its power factor, up to 1.'],
    FuseCurrent: ['Float', 'For a fuse: the current at which it trips, in amperes.'],
    FuseRating: [
      'Enum',
      'For a fuse: how quickly it trips, as the letter before its current says.',
      ['B', 'C', 'D', 'K', 'Z'],
    ],
    Orientation: ['Enum', 'The side of the part on which its pins are drawn.', ['Left', 'Right', 'Top', 'Bottom']],
    WireGroup: ['String', 'A name for parts that belong to the same run of wires.'],
  },
  PinPatch: {
    ToWiringObject: ['Node', 'The electrical part to which this wire leads inside the lamp.'],
    FromPin: ['Int', 'The pin of this part where the wire begins.'],
    ToPin: ['Int', 'The pin of the other part where the wire ends.'],
  },
  Inventory: {
    ...placed('accessory', 'Something that comes with the lamp and can be taken off, such as a clamp or a barn door.'),
    Count: ['Int', 'How many of them come with each lamp. Left out, it is 1.'],
  },
  Structure: {
    ...placed('structure', 'A part that bears others, such as a truss.'),
    LinkedGeometry: ['Name', 'The part of the geometry to which this one is bolted.'],
    StructureType: [
      'Enum',
      'Whether forces are calculated along a single line, or in every tube. Left out, it is the line.',
      ['CenterLineBased', 'Detail'],
    ],
    CrossSectionType: [
      'Enum',
      'Whether it is a truss or a single tube. Left out, it is a truss.',
      ['TrussFramework', 'Tube'],
    ],
    CrossSectionHeight: ['Float', 'For a tube: how thick it is, in metres.'],
    CrossSectionWallThickness: ['Float', 'For a tube: how thick its wall is, in metres.'],
    TrussCrossSection: ['String', "For a truss: the name of its cross-section in the maker's tables."],
  },
  Support: {
    ...placed('support', 'The point at which everything is held, by a rope or from below.'),
    SupportType: ['Enum', 'Whether it hangs from a rope or stands on the ground.', ['Rope', 'GroundSupport']],
    RopeCrossSection: ['String', "For a rope: the name of its cross-section in the maker's tables."],
    RopeOffset: ['Vector3', 'For a rope: how far its upper end is from its lower one in x, y and z, in metres.'],
    CapacityX: ['Float', 'The force that it bears along x, in newtons.'],
    CapacityY: ['Float', 'The force that it bears along y, in newtons.'],
    CapacityZ: ['Float', 'The force that it bears along z, in newtons. This is the load that hangs on it.'],
    CapacityXX: ['Float', 'The twist that it bears around x, in newton metres.'],
    CapacityYY: ['Float', 'The twist that it bears around y, in newton metres.'],
    CapacityZZ: ['Float', 'The twist that it bears around z, in newton metres.'],
    ResistanceX: ['Float', 'How hard it is to push it along x, in newtons for each metre.'],
    ResistanceY: ['Float', 'How hard it is to push it along y, in newtons for each metre.'],
    ResistanceZ: ['Float', 'How hard it is to push it along z, in newtons for each metre.'],
    ResistanceXX: ['Float', 'How hard it is to turn it around x, in newtons for each metre.'],
    ResistanceYY: ['Float', 'How hard it is to turn it around y, in newtons for each metre.'],
    ResistanceZZ: ['Float', 'How hard it is to turn it around z, in newtons for each metre.'],
  },
  Magnet: placed('point', 'A point at which other things snap on when they are moved near it.'),
};
