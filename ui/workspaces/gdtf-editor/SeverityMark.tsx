import { OctagonX, TriangleAlert } from 'lucide-react';
import type { GdtfFinding } from '../../../domain/gdtf-document/records';

/** An octagon for errors, a triangle for notices. */
export function SeverityMark({ severity }: Pick<GdtfFinding, 'severity'>) {
  const Mark = severity === 'error' ? OctagonX : TriangleAlert;
  return <Mark className={`mark ${severity}`} aria-hidden />;
}
