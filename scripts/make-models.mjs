// Makes the models of the scenery shelf: `node scripts/make-models.mjs`. Plain shapes, true to size, standing on the
// ground and facing the audience. They are part of the repository, so this runs only when one of them changes.

import { writeFile } from 'node:fs/promises';
import {
  BoxGeometry,
  CylinderGeometry,
  Euler,
  IcosahedronGeometry,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  Quaternion,
  Scene,
  Vector3,
} from 'three';
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';

// The exporter wants one, and Node.js has none.
globalThis.FileReader = class {
  readAsArrayBuffer(blob) {
    blob.arrayBuffer().then((bytes) => {
      this.result = bytes;
      this.onloadend();
    });
  }
};

const colours = {
  cloth: ['#4b545d', 0.9, 0],
  skin: ['#a9a39b', 0.8, 0],
  dark: ['#1d2024', 0.6, 0.1],
  metal: ['#b4bac0', 0.35, 0.8],
  wood: ['#8c4a24', 0.45, 0],
  pale: ['#d9cdb4', 0.55, 0],
  white: ['#ecebe6', 0.5, 0],
};

const at = (geometry, [x, y, z], [rx = 0, ry = 0, rz = 0] = []) => {
  const turn = new Quaternion().setFromEuler(new Euler(...[rx, ry, rz].map((angle) => (angle * Math.PI) / 180)));
  return geometry.applyMatrix4(new Matrix4().compose(new Vector3(x, y, z), turn, new Vector3(1, 1, 1)));
};

const box = (colour, size, place, turn) => [colour, at(new BoxGeometry(...size), place, turn)];
/** Radius at the top, at the bottom, height. */
const tube = (colour, [top, bottom, height, sides = 8], place, turn) => [
  colour,
  at(new CylinderGeometry(top, bottom, height, sides), place, turn),
];
const ball = (colour, size, place) => [
  colour,
  at(new IcosahedronGeometry(0.5, 1).scale(...(Array.isArray(size) ? size : [size, size, size])), place),
];

/** A limb from one joint to the next. */
function limb(colour, thick, thin, from, to) {
  const [start, end] = [new Vector3(...from), new Vector3(...to)];
  const way = end.clone().sub(start);
  const geometry = new CylinderGeometry(thin, thick, way.length(), 7);
  const turn = new Quaternion().setFromUnitVectors(new Vector3(0, 1, 0), way.clone().normalize());
  const middle = start.add(end).multiplyScalar(0.5);
  return [colour, geometry.applyMatrix4(new Matrix4().compose(middle, turn, new Vector3(1, 1, 1)))];
}

const person = (hands) => {
  const sides = [-1, 1].flatMap((side, index) => {
    const [shoulder, hand] = [[side * 0.19, 1.42, 0], hands[index]];
    const elbow = [(shoulder[0] + hand[0]) / 2 + side * 0.075, (shoulder[1] + hand[1]) / 2 - 0.08, hand[2] / 2 - 0.05];
    return [
      limb('dark', 0.065, 0.085, [side * 0.13, 0.06, 0], [side * 0.09, 0.9, 0]),
      box('dark', [0.1, 0.07, 0.27], [side * 0.135, 0.035, 0.05]),
      limb('cloth', 0.058, 0.046, shoulder, elbow),
      limb('skin', 0.042, 0.034, elbow, hand),
      ball('skin', 0.09, hand),
    ];
  });
  const chest = tube('cloth', [0.2, 0.15, 0.56, 8], [0, 0, 0]);
  chest[1].scale(1, 1, 0.62).translate(0, 1.18, 0);
  return [
    ...sides,
    chest,
    ball('cloth', [0.44, 0.16, 0.24], [0, 1.44, 0]),
    tube('skin', [0.05, 0.055, 0.1, 7], [0, 1.51, 0]),
    ball('skin', [0.17, 0.24, 0.2], [0, 1.63, 0.01]),
  ];
};

/** Upright, its back on the ground plane's middle; `reach` is the whole length. */
const guitarParts = (reach, body, heads) => {
  const neck = reach * 0.56;
  return [
    ...[-1, 1].map((side) => ball(body, [0.25, 0.27, 0.08], [side * 0.045, 0.15, 0])),
    ball(body, [0.27, 0.24, 0.08], [0, 0.33, 0]),
    box('white', [0.13, 0.16, 0.03], [0.03, 0.25, 0.028]),
    box('dark', [0.045, neck, 0.03], [0, 0.28 + neck / 2, 0.035]),
    box(body, [0.075, reach - neck - 0.28, 0.025], [0, (reach + neck + 0.28) / 2, 0.03]),
    ...Array.from({ length: heads }, (_, index) =>
      tube('metal', [0.012, 0.012, 0.13, 6], [0, reach - 0.03 - index * 0.035, 0.03], [0, 0, 90]),
    ),
  ];
};

const slung = (parts) =>
  parts.map(([colour, geometry]) => [colour, at(geometry.translate(0, -0.28, 0), [-0.06, 0.98, 0.17], [0, 0, -40])]);

const drum = (radius, height, place, turn) => [
  tube('wood', [radius, radius, height, 16], place, turn),
  tube('white', [radius * 0.97, radius * 0.97, height + 0.01, 16], place, turn),
  tube('metal', [radius + 0.008, radius + 0.008, 0.02, 16], place, turn),
];
const cymbal = (radius, [x, y, z], tilt) => [
  tube('pale', [0.03, radius, 0.025, 16], [x, y, z], [tilt, 0, 0]),
  tube('metal', [0.01, 0.01, y, 5], [x, y / 2, z]),
];

const keys = (count, width, y, z, depth) =>
  Array.from({ length: count }, (_, index) =>
    box('dark', [(width / count) * 0.5, 0.02, depth], [(index + 0.5 - count / 2) * (width / count), y, z]),
  ).filter((_, index) => ![2, 6].includes(index % 7));

const models = {
  performer: person([
    [-0.3, 0.86, 0.17],
    [0.3, 0.86, 0.17],
  ]),
  'guitar-player': [
    ...person([
      [-0.1, 1, 0.25],
      [0.27, 1.34, 0.21],
    ]),
    ...slung(guitarParts(0.88, 'wood', 3)),
  ],
  'bass-player': [
    ...person([
      [-0.1, 1, 0.25],
      [0.29, 1.36, 0.21],
    ]),
    ...slung(guitarParts(0.94, 'white', 2)),
  ],
  microphone: [
    tube('dark', [0.13, 0.14, 0.03, 16], [0, 0.015, 0]),
    tube('metal', [0.011, 0.013, 1.45, 6], [0, 0.75, 0]),
    limb('dark', 0.016, 0.024, [0, 1.46, 0], [0, 1.54, -0.08]),
    ball('metal', 0.06, [0, 1.56, -0.1]),
  ],
  'drum-kit': [
    ...drum(0.28, 0.42, [0, 0.29, 0.2], [90, 0, 0]),
    ...drum(0.15, 0.22, [-0.19, 0.74, 0.16], [-18, 0, 0]),
    ...drum(0.15, 0.22, [0.19, 0.74, 0.16], [-18, 0, 0]),
    ...drum(0.2, 0.36, [-0.47, 0.42, -0.2]),
    ...drum(0.18, 0.14, [0.34, 0.62, -0.22]),
    ...cymbal(0.21, [-0.53, 1.18, 0.2], 12),
    ...cymbal(0.2, [0.52, 1.14, 0.24], 12),
    ...cymbal(0.17, [0.58, 0.86, -0.12], 0),
    tube('dark', [0.16, 0.16, 0.07, 12], [0, 0.5, -0.44]),
    tube('metal', [0.02, 0.02, 0.48, 6], [0, 0.24, -0.44]),
  ],
  'bass-guitar': guitarParts(1.2, 'white', 2),
  guitar: guitarParts(1, 'wood', 3),
  keyboard: [
    box('dark', [1.2, 0.11, 0.32], [0, 0.87, 0]),
    box('white', [1.1, 0.03, 0.15], [0, 0.925, -0.07]),
    ...keys(28, 1.1, 0.945, -0.035, 0.085),
    ...[-1, 1].flatMap((side) => [
      limb('metal', 0.018, 0.018, [side * 0.5, 0.02, -0.22], [side * -0.3, 0.82, 0.05]),
      box('metal', [0.04, 0.03, 0.48], [side * 0.5, 0.015, 0]),
    ]),
  ],
  'midi-controller': [
    box('dark', [1.1, 0.08, 0.5], [0, 0.04, 0]),
    box('white', [1.04, 0.03, 0.2], [0, 0.09, -0.13]),
    ...keys(28, 1.04, 0.11, -0.08, 0.11),
    ...Array.from({ length: 8 }, (_, index) =>
      tube('metal', [0.018, 0.022, 0.05, 8], [-0.42 + index * 0.075, 0.1, 0.12]),
    ),
    ...Array.from({ length: 8 }, (_, index) =>
      box('pale', [0.06, 0.02, 0.06], [0.24 + (index % 4) * 0.075, 0.085, 0.09 + Math.floor(index / 4) * 0.075]),
    ),
  ],
  'guitar-amp': [
    box('dark', [0.65, 0.58, 0.33], [0, 0.3, 0]),
    box('cloth', [0.58, 0.38, 0.02], [0, 0.24, 0.166]),
    box('pale', [0.58, 0.08, 0.02], [0, 0.51, 0.166]),
    ...Array.from({ length: 6 }, (_, index) =>
      tube('dark', [0.014, 0.014, 0.03, 8], [-0.2 + index * 0.08, 0.51, 0.18], [90, 0, 0]),
    ),
    box('metal', [0.2, 0.02, 0.04], [0, 0.6, 0]),
  ],
  barrier: [
    ...[0.06, 1.07].map((y) => box('metal', [2.5, 0.05, 0.05], [0, y, 0])),
    ...[-1.22, 1.22].map((x) => box('metal', [0.05, 1.04, 0.05], [x, 0.55, 0])),
    ...Array.from({ length: 17 }, (_, index) => tube('metal', [0.01, 0.01, 1, 5], [-1.08 + index * 0.135, 0.56, 0])),
    ...[-0.9, 0.9].map((x) => box('metal', [0.06, 0.03, 0.1], [x, 0.015, 0])),
  ],
};

for (const [name, parts] of Object.entries(models)) {
  const scene = new Scene();
  for (const colour of new Set(parts.map(([used]) => used))) {
    const [color, roughness, metalness] = colours[colour];
    const shapes = parts
      .filter(([used]) => used === colour)
      .map(([, shape]) => (shape.index ? shape.toNonIndexed() : shape));
    // Flat faces: their edges are what one sees from afar.
    const geometry = mergeGeometries(shapes.map((shape) => shape.deleteAttribute('uv')));
    geometry.computeVertexNormals();
    const mesh = new Mesh(geometry, new MeshStandardMaterial({ name: colour, color, roughness, metalness }));
    mesh.name = colour;
    scene.add(mesh);
  }
  const bytes = await new GLTFExporter().parseAsync(scene, { binary: true });
  await writeFile(new URL(`../assets/models/${name}.glb`, import.meta.url), new Uint8Array(bytes));
}
