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
    cell *= 1.7;
  }
  if (result !== shape) shape.dispose();
  return result;
}

function joinCorners(shape: BufferGeometry, cell: number): BufferGeometry {
  const places = shape.getAttribute('position');
  // One number for each cell of a cube that is large enough for any lamp.
  const cellOf = (corner: number) =>
    [0, 1, 2].reduce((all, axis) => all * 1024 + 512 + Math.round(places.getComponent(corner, axis) / cell), 0);
  const kept: number[] = [];
  const seen = new Set<number>();
  for (let first = 0; first + 2 < places.count; first += 3) {
    const [a, b, c] = [cellOf(first), cellOf(first + 1), cellOf(first + 2)];
    if (a === b || b === c || c === a) continue;
    // The same for both sides of a sheet that has become thinner than a cell.
    const least = Math.min(a, b, c);
    const most = Math.max(a, b, c);
    const triangle = least * 4194301 + most * 2039 + (a + b + c - least - most);
    if (seen.has(triangle)) continue;
    seen.add(triangle);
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
