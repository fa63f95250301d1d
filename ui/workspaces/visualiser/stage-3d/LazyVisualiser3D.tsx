import { lazy, type Ref, Suspense } from 'react';
import type { Visualiser3DHandle, Visualiser3DProps } from './state';

const Visualiser3D = lazy(() => import('./Visualiser3D'));

/** Brings all that draws in space along only when somebody looks. */
export function LazyVisualiser3D(props: Visualiser3DProps & { ref?: Ref<Visualiser3DHandle> }) {
  return (
    <Suspense fallback={<p className="stage-3d-loading">{props.loadingText ?? 'Loading 3D view…'}</p>}>
      <Visualiser3D {...props} />
    </Suspense>
  );
}
