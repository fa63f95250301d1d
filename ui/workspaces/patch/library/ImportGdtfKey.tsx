import { FileUp } from 'lucide-react';
import { useRef } from 'react';
import { useApp } from '../../../app/context';
import { loadGdtfFromDisk } from '../../../commands/fixture-types/import-gdtf';
import { Key } from '../../../shared';

interface ImportGdtfKeyProps {
  label?: string;
  /** A file was chosen. */
  onChoose?(): void;
}

/** Asks for a fixture file. What it holds is then shown by `GdtfImport`. */
export function ImportGdtfKey({ label = 'Import GDTF Disk', onChoose }: ImportGdtfKeyProps) {
  const app = useApp();
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <Key icon={FileUp} onClick={() => chooser.current?.click()}>
        {label}
      </Key>
      <input
        ref={chooser}
        type="file"
        hidden
        accept=".gdtf"
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          // So that the same file can be chosen again.
          currentTarget.value = '';
          if (!file) return;
          loadGdtfFromDisk(app, file);
          onChoose?.();
        }}
      />
    </>
  );
}
