import { type BufferGeometry, CylinderGeometry, PlaneGeometry } from 'three/webgpu';
import { finiteOr } from '../../../../domain/core/read';
import type { SceneObject } from '../../../../domain/records/scene';
import { sceneObjectDimensions } from '../../../../domain/stage/bounds';
import { box, merged, trussShape } from './shapes';

// What stands on the stage without a model of its own: shapes that read as what they are, on the object's origin.

export function createSetPiece(object: SceneObject): BufferGeometry {
  const { kind, properties } = object;
  const { width, height, depth } = sceneObjectDimensions(object);
  switch (kind) {
    case 'truss':
      return trussShape(width, height, depth).translate(0, height / 2, 0);
    case 'ground-support':
      return groundSupport(width, height, depth, properties?.structureType);
    case 'pipe':
      return new CylinderGeometry(height / 2, height / 2, width, 10).rotateZ(Math.PI / 2).translate(0, height / 2, 0);
    case 'drape':
    case 'leg':
    case 'border':
    case 'tab':
    case 'cyc':
      return cloth(width, height, properties);
    case 'stairs':
      return stairs(width, height, depth);
    default:
      return box(width, height, depth, 0, height / 2);
  }
}

function groundSupport(width: number, height: number, depth: number, structure: unknown): BufferGeometry {
  const thick = Math.min(0.4, width, height);
  const leg = (x: number) =>
    trussShape(height, thick, Math.min(thick, depth))
      .rotateZ(Math.PI / 2)
      .translate(x, height / 2, 0);
  if (structure !== 'goalpost') return leg(0);
  const beam = trussShape(width, thick, Math.min(thick, depth)).translate(0, height - thick / 2, 0);
  return merged([leg((thick - width) / 2), leg((width - thick) / 2), beam]);
}

/** Hangs in pleats, as deep as the fabric has more width than it covers. */
function cloth(width: number, height: number, properties: SceneObject['properties'] = {}): BufferGeometry {
  const bottom = finiteOr(properties.bottomHeight, 0);
  const pleats = Math.min(200, Math.max(0, finiteOr(properties.pleatingPercentage, 50))) / 100;
  const columns = pleats > 0 ? Math.min(1200, Math.ceil(width * 20)) : 1;
  const plane = new PlaneGeometry(width, height, columns, 1).translate(0, bottom + height / 2, 0);
  const places = plane.getAttribute('position');
  for (let corner = 0; corner < places.count; corner++) {
    const x = places.getX(corner);
    places.setZ(corner, pleats * (0.14 * Math.sin(x * 14) + 0.06 * Math.sin(x * 31 + 1)));
  }
  plane.computeVertexNormals();
  return plane;
}

function stairs(width: number, height: number, depth: number): BufferGeometry {
  const steps = Math.min(60, Math.max(1, Math.round(height / 0.2)));
  return merged(
    Array.from({ length: steps }, (_, step) => {
      const top = ((step + 1) / steps) * height;
      return box(width, top, depth / steps, 0, top / 2, depth / 2 - ((step + 0.5) / steps) * depth);
    }),
  );
}
