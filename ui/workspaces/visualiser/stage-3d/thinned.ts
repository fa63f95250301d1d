import { BufferGeometry, Float32BufferAttribute } from 'three/webgpu';

/**
 * The same shape with fewer triangles: corners that lie close together become one. Files show each screw of a lamp, and
 * there are hundreds of lamps.
 */
export function thinned(shape: BufferGeometry, mostTriangles: number): BufferGeometry {
  let [result, cell] = [shape, 0.004];
  while (result.getAttribute('position').count > mostTriangles * 3 && cell < 0.2) {
    const next = joinCorners(shape, cell);
    if (result !== shape) result.dispose();
    result = next;
    cell *= 1.5;
  }
  if (result !== shape) shape.dispose();
  return result;
}

function joinCorners(shape: BufferGeometry, cell: number): BufferGeometry {
  const places = shape.getAttribute('position');
  const grid = (corner: number, axis: number) => Math.round(places.getComponent(corner, axis) / cell);
  const kept: number[] = [];
  const seen = new Set<string>();
  for (let first = 0; first + 2 < places.count; first += 3) {
    const corners = [first, first + 1, first + 2].map(
      (corner) => `${grid(corner, 0)} ${grid(corner, 1)} ${grid(corner, 2)}`,
    );
    const key = [...corners].sort().join();
    if (new Set(corners).size < 3 || seen.has(key)) continue;
    seen.add(key);
    kept.push(first, first + 1, first + 2);
  }
  const result = new BufferGeometry();
  for (const [name, attribute] of Object.entries(shape.attributes)) {
    const size = attribute.itemSize;
    const numbers = new Float32Array(kept.length * size);
    for (let corner = 0; corner < kept.length; corner++) {
      for (let part = 0; part < size; part++) {
        const value = attribute.getComponent(kept[corner] ?? 0, part);
        numbers[corner * size + part] = name === 'position' ? Math.round(value / cell) * cell : value;
      }
    }
    result.setAttribute(name, new Float32BufferAttribute(numbers, size));
  }
  return result;
}
