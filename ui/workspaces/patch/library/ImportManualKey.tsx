import { loadPdfManual } from '../../../commands/fixture-types/import-manual';
import { ImportFileKey, type ImportKeyProps } from './ImportFileKey';

/** Asks for the manual of a fixture. What was read in it is then shown by `ManualImport`. */
export function ImportManualKey({ label = 'Import PDF Manual', onChoose }: ImportKeyProps) {
  return <ImportFileKey label={label} accept=".pdf" load={loadPdfManual} onChoose={onChoose} />;
}
