import type { LucideIcon } from 'lucide-react';
import { useRef } from 'react';
import { useApp } from '../../app/context';
import { importControllerMappings } from '../../commands/control/mappings';
import { Key } from '../../shared';

/** The host asks for the file; without one the page does. */
export function ImportMappingsKey({ icon }: { icon: LucideIcon }) {
  const app = useApp();
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <>
      <Key
        look="quiet"
        icon={icon}
        title="Import"
        onClick={() => (app.bridge ? importControllerMappings(app) : chooser.current?.click())}
      >
        Import
      </Key>
      <input
        ref={chooser}
        type="file"
        accept=".json,.kestrane-midi.json"
        hidden
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? [];
          if (file) void importControllerMappings(app, file);
          currentTarget.value = '';
        }}
      />
    </>
  );
}
