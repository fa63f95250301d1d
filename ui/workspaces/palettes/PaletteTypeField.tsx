import type { PaletteType } from '../../../domain/records/palettes';
import { paletteTypes } from '../../../domain/show/items';
import { Field, Select } from '../../shared';

const options = paletteTypes.map((type) => ({ value: type, label: type }));

interface PaletteTypeFieldProps {
  value: PaletteType;
  onChange(type: PaletteType): void;
}

/** Which palettes a panel shows. */
export function PaletteTypeField(props: PaletteTypeFieldProps) {
  return (
    <Field label="Palette type">
      <Select<PaletteType> {...props} options={options} />
    </Field>
  );
}
