import { FileUp } from 'lucide-react';
import { useRef } from 'react';
import type { App } from '../../../app/app';
import { useApp } from '../../../app/context';
import { Key } from '../../../shared';
import type { KeyProps } from '../../../shared/Key';

export interface ImportKeyProps {
  label?: string;
  /** A file was chosen. */
  onChoose?(): void;
}

interface ImportFileKeyProps
  extends ImportKeyProps,
    Pick<KeyProps, 'icon' | 'look' | 'disabled' | 'title' | 'className'> {
  /** The ending of the files. */
  accept: string;
  load(app: App, file: File): void;
}

/** Asks for a file of fixture types, or whatever else is accepted. */
export function ImportFileKey({ label, accept, load, onChoose, ...key }: ImportFileKeyProps) {
  const app = useApp();
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <Key icon={FileUp} {...key} onClick={() => chooser.current?.click()}>
        {label}
      </Key>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          // So that the same file can be chosen again.
          currentTarget.value = '';
          if (!file) return;
          load(app, file);
          onChoose?.();
        }}
      />
    </>
  );
}
