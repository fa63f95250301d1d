import { useEffect, useRef, useState } from 'react';
import { messageOf } from '../../../domain/core/text';
import type { GdtfDocument } from '../../../domain/gdtf-document/records';
import { showModel } from './model-view';

interface GdtfModelPreviewProps {
  path: string;
  /** Base64. */
  data: string | undefined;
  /** A model may name other files of the fixture. */
  assets: GdtfDocument['assets'];
}

/** One model file by itself, to be turned and looked at closely. */
export default function GdtfModelPreview({ path, data, assets }: GdtfModelPreviewProps) {
  const frame = useRef<HTMLDivElement>(null);
  const [problem, setProblem] = useState('');
  useEffect(() => {
    if (!frame.current) return;
    setProblem(data === undefined ? 'Asset data is missing.' : '');
    if (data === undefined) return;
    return showModel(frame.current, { path, data, assets }, (error) =>
      setProblem(messageOf(error) || 'This 3D file could not be previewed.'),
    );
  }, [path, data, assets]);
  return (
    <div ref={frame} role="img" aria-label={`3D preview of ${path}`} className="gdtf-asset-3d-preview">
      {problem && <p className="caption">{problem}</p>}
    </div>
  );
}
