import { Discard, Fn, float, If, normalize, normalWorld, outputStruct, positionView, step, vec4 } from 'three/tsl';
import { type Node, NodeMaterial } from 'three/webgpu';
import { type Float, grain, type Vec3 } from './nodes';

/** What each solid thing says in the alpha of its colour. */
export const marks = { none: 0, glossy: 0.1, selected: 0.5 };

export const isGlossy = (mark: Float): Node<'bool'> => mark.greaterThan(0.05).and(mark.lessThan(0.2));
export const isSelected = (mark: Float): Float => step(0.4, mark);

interface SolidOptions {
  mark?: Float;
  /** It shines by itself, this much. */
  light?: Float;
  normal?: Vec3;
  /** Metres in front of the eye. */
  depth?: Float;
  /** Share of its pixels that are left out. */
  transparency?: Float;
}

/** Every solid writes three textures: colour and mark, normal and own light, and how far away it is. */
export function solidMaterial(colour: Vec3, options: SolidOptions = {}): NodeMaterial {
  const { mark, light, normal, depth, transparency } = options;
  const material = new NodeMaterial();
  const written = outputStruct(
    vec4(colour, mark ?? float(marks.none)),
    vec4(normalize(normal ?? normalWorld), light ?? float(0)),
    vec4(depth ?? positionView.z.negate(), 0, 0, 1),
  );
  material.fragmentNode = transparency ? Fn(() => leaveOut(transparency, written))() : written;
  return material;
}

function leaveOut<Written>(share: Float, written: Written): Written {
  If(grain().lessThan(share), () => {
    Discard();
  });
  return written;
}
