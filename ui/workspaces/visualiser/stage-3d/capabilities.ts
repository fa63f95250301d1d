type DrawingWay = 'webgpu' | 'webgl2';

/** The best way of drawing that this computer knows; nothing when it knows none. */
export async function findDrawingWay(isCompatible: boolean): Promise<DrawingWay | undefined> {
  const { gpu } = navigator as { gpu?: { requestAdapter(): Promise<object | null> } };
  const adapter = isCompatible ? undefined : await gpu?.requestAdapter().catch(() => null);
  if (adapter) return 'webgpu';
  const context = document.createElement('canvas').getContext('webgl2');
  // Light needs numbers that are far larger than 1.
  const canDraw = context?.getExtension('EXT_color_buffer_float');
  // Browsers keep only a few of these.
  context?.getExtension('WEBGL_lose_context')?.loseContext();
  return canDraw ? 'webgl2' : undefined;
}
