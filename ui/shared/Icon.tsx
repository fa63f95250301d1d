import type { LucideIcon } from 'lucide-react';
import { memo } from 'react';
import { classes } from './classes';

/** 18 px, or 15 px beside small text. Decorative: the control around it carries the name. */
export const Icon = memo(({ of: Drawing, small = false }: { of: LucideIcon; small?: boolean }) => (
  <Drawing className={classes('icon', small && 'small')} aria-hidden />
));
