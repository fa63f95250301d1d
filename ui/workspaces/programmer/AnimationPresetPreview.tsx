import { useId } from 'react';
import type { AnimationSystem } from '../../../domain/records/gdtf';
import { animationSystemViewBox } from '../../../domain/visualiser/animation-path';

/** By the pictures of animation wheels. */
export type AnimationSystems = ReadonlyMap<string, AnimationSystem>;

/** The picture of a wheel's slot; of an animation wheel the round piece that lies in the light. */
export function AnimationPresetPreview({ imageUrl, system }: { imageUrl: string; system?: AnimationSystem }) {
  const clip = useId();
  const viewBox = animationSystemViewBox(system);
  if (!system || !viewBox) return <img src={imageUrl} alt="" draggable={false} />;
  const [x, y] = system.p1;
  return (
    <svg viewBox={viewBox} aria-hidden="true" data-start={`${x},${y}`}>
      <clipPath id={clip}>
        <circle cx={0.5 + x / 2} cy={0.5 - y / 2} r={system.radius / 2} />
      </clipPath>
      <image href={imageUrl} width="1" height="1" preserveAspectRatio="none" clipPath={`url(#${clip})`} />
    </svg>
  );
}
