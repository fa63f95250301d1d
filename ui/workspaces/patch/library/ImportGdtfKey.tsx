import { loadGdtfFromDisk } from '../../../commands/fixture-types/import-gdtf';
import { ImportFileKey, type ImportKeyProps } from './ImportFileKey';

/** Asks for a fixture file. What it holds is then shown by `GdtfImport`. */
export function ImportGdtfKey({ label = 'Import GDTF Disk', onChoose }: ImportKeyProps) {
  return <ImportFileKey label={label} accept=".gdtf" load={loadGdtfFromDisk} onChoose={onChoose} />;
}
