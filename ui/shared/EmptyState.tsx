import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { Icon } from './Icon';

interface EmptyStateProps {
  /** What is missing. */
  title: string;
  /** The next step, in one sentence. */
  body: ReactNode;
  icon?: LucideIcon;
  /** The key of that step. */
  children?: ReactNode;
}

export function EmptyState({ title, body, icon, children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      {icon && <Icon of={icon} />}
      <p>{title}</p>
      <span>{body}</span>
      {children}
    </div>
  );
}
