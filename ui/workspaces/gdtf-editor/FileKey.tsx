import { useRef } from 'react';
import { Key } from '../../shared';
import type { KeyProps } from '../../shared/Key';

interface FileKeyProps extends Omit<KeyProps, 'onClick'> {
  accept?: string;
  /** Of the chooser itself, for whoever can't see the key. */
  chooserLabel?: string;
  onFile(file: File): void;
}

/** Asks for a file. The same one can be chosen again. */
export function FileKey({ accept, chooserLabel, onFile, ...key }: FileKeyProps) {
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <Key {...key} onClick={() => chooser.current?.click()} />
      <input
        ref={chooser}
        type="file"
        hidden
        aria-label={chooserLabel}
        accept={accept}
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          currentTarget.value = '';
          if (file) onFile(file);
        }}
      />
    </>
  );
}
