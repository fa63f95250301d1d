import { ArrowLeft, ArrowRight, ChevronsLeftRight, ChevronsRightLeft, type LucideIcon, Shuffle } from 'lucide-react';
import type { OverlapDirection } from '../../domain/records/palettes';
import { Icon } from './Icon';

const icons: Record<OverlapDirection, LucideIcon> = {
  normal: ArrowRight,
  reverse: ArrowLeft,
  inward: ChevronsRightLeft,
  outward: ChevronsLeftRight,
  random: Shuffle,
};

/** How a spread runs across the fixtures. */
export function EffectDirectionIcon({ direction }: { direction: string }) {
  return Object.hasOwn(icons, direction) ? <Icon of={icons[direction as OverlapDirection]} small /> : null;
}
