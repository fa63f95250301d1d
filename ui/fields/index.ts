export { ColourField } from './ColourField';
export { CommitTextArea } from './CommitTextArea';
export { ItemNumberField } from './ItemNumberField';
export { OnScreenKeyboard } from './keyboard/OnScreenKeyboard';
export { NumberDial } from './NumberDial';
export { NumberField, OptionalNumberField } from './NumberField';
export { OverlapDirectionSelect, overlapDirectionLabels } from './OverlapDirectionSelect';
export { ShowCueTimeField } from './ShowCueTimeField';
export { CommitTextField, TextField, TimecodeField } from './TextField';
