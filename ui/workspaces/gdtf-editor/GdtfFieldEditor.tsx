/*
 * Draws the editor of a single attribute: label, reset key, control, help, findings and whatever
 * content stands below. The control is picked by attribute name, field type and enum flag, with a
 * text field as the last resort. The value comes in as a prop and leaves through onCommit, where
 * undefined takes the attribute away. The controls themselves keep only passing state, such as
 * focus, the chosen resolution or whether a custom text is being entered.
 */
import { Minus, Plus, RotateCcw } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useCallback, useEffect, useId, useRef, useState } from 'react';
import { gdtfColourFromCie } from '../../../domain/gdtf/colour';
import { readDmxText } from '../../../domain/gdtf-document/dmx-value';
import { gdtfKindLabel } from '../../../domain/gdtf-document/labels';
import type { GdtfFieldType, GdtfFinding } from '../../../domain/gdtf-document/records';
import { CommitTextArea, TextField } from '../../fields';
import { classes, cssVariables, Icon, Select } from '../../shared';
import { gdtfConnectorTypes, gdtfSignalTypes } from './connector-names';
import { displayValue, scaledDmxValue, steppedValue, typedDmxValue } from './field-values';
import { AboutKey } from './Help';
import { SeverityMark } from './SeverityMark';

interface GdtfFieldEditorProps {
  /** The attribute. */
  name: string;
  /** As stored; absent when the format's default applies. */
  value: string | undefined;
  /** What applies while nothing is stored. */
  impliedValue?: string;
  /** Nothing removes the attribute. */
  onCommit(value: string | undefined): void;
  options?: readonly string[];
  /** More of them, which take a moment and are listed once somebody turns to the field. */
  listOptions?(): readonly string[];
  hint?: string;
  /** Only the options can be chosen. */
  enumField?: boolean;
  fieldType?: GdtfFieldType;
  /** Stands below the control. */
  assetContent?: ReactNode;
  /**
   * Falls back to the attribute name, not to displayName, so a caller that wants the visible label
   * read out has to pass it here too.
   */
  ariaName?: string;
  displayName?: string;
  /**
   * Stands behind the input and is drawn by the plain text control alone; labelUnit goes into the
   * label in parentheses instead.
   */
  unitSuffix?: string;
  /**
   * False hides the reset key only. The choices still offer the default and can hand over
   * undefined.
   */
  allowReset?: boolean;
  /** Offers to add and take away so much. */
  numericStep?: number;
  labelUnit?: string;
  findings?: readonly GdtfFinding[];
}

/**
 * One wording for the reset key, the placeholders and the empty option of the choices.
 */
const useDefault = 'Use default';

/** Edits one attribute. What looks unchanged isn't stored again. */
export function GdtfFieldEditor(props: GdtfFieldEditorProps) {
  const { name, value, hint, fieldType = 'String', assetContent, labelUnit, findings = [], onCommit } = props;
  const { displayName = gdtfKindLabel(name), allowReset = true } = props;
  const label = labelUnit ? `${displayName} (${labelUnit})` : displayName;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of its controls
    <div
      className={classes(
        'gdtf-field',
        `gdtf-field-${fieldType.toLowerCase().replaceAll(' ', '-')}`,
        name === 'Description' && 'gdtf-field-wide',
        isLong(props) && 'double',
        value === undefined && 'unset',
        findings.some(({ severity }) => severity === 'error') && 'invalid',
      )}
      onKeyDown={leaveField}
    >
      <div className="field-label">
        <span>{label}</span>
        {allowReset && value !== undefined && (
          <button
            type="button"
            className="reset"
            aria-label={`${useDefault} for ${label}`}
            title={useDefault}
            onClick={() => onCommit(undefined)}
          >
            <RotateCcw aria-hidden />
          </button>
        )}
      </div>
      <Control {...props} />
      {hint && <AboutKey label={label} text={hint} />}
      {findings.map(({ message, severity }) => (
        <p key={message} className={classes('field-finding', severity === 'warning' && 'soft')}>
          <SeverityMark severity={severity} />
          {message}
        </p>
      ))}
      {assetContent}
    </div>
  );
}

/** The first Escape belongs to what was typed, not to the dialog. */
function leaveField(event: KeyboardEvent): void {
  // The dialog listens for Escape on the document and would close the editor, so the event is
  // stopped here. After the blur the target is no longer an input, and the next Escape gets
  // through. Selects don't match and keep their own handling.
  if (event.key === 'Escape' && event.target instanceof Element && event.target.matches('input, textarea')) {
    event.stopPropagation();
    (event.target as HTMLElement).blur();
  }
}

/** Such texts are no use when half of them is out of sight. */
const isLong = ({ name, value = '' }: GdtfFieldEditorProps) =>
  name === 'FixtureTypeID' || (name !== 'Description' && value.length > 28);

/**
 * The order of the tests counts: signal and connector types get their own controls even when
 * enumField is set, and a DMX value is never shown as a plain choice.
 */
function Control(props: GdtfFieldEditorProps) {
  const { name, value, onCommit, enumField, fieldType, options = [], ariaName = name } = props;
  if (name === 'SignalType') return <SignalControl {...props} />;
  if (name === 'ConnectorType') return <ConnectorControl {...props} />;
  if (fieldType === 'DMXValue') return <DmxControl {...props} />;
  // The empty text stands for the default, so empty options are left out of the rest. A stored
  // value that isn't among the options is appended, or the select could not show it: options A and
  // B with a stored C give the default, A, B and "C (current value)".
  if (enumField) {
    return (
      <div className="field-tools">
        <Select
          aria-label={ariaName}
          data-field={name}
          value={value ?? ''}
          options={[
            { value: '', label: useDefault },
            ...options.filter(Boolean).map((text) => ({ value: text, label: text })),
            ...(value && !options.includes(value) ? [{ value, label: `${value} (current value)` }] : []),
          ]}
          onChange={(text) => onCommit(text || undefined)}
        />
      </div>
    );
  }
  if (name === 'Description') {
    return (
      <CommitTextArea
        aria-label={ariaName}
        data-field={name}
        rows={4}
        placeholder={useDefault}
        value={value ?? ''}
        onCommit={onCommit}
      />
    );
  }
  return <TextControl {...props} />;
}

function TextControl(props: GdtfFieldEditorProps) {
  const { name, value, impliedValue, onCommit, fieldType, listOptions, ariaName = name } = props;
  const { unitSuffix, numericStep } = props;
  const list = useId();
  // Lets the step keys read what stands in the input, which may not be committed yet.
  const input = useRef<HTMLInputElement>(null);
  const takeInput = useCallback((element: HTMLInputElement | null) => {
    input.current = element;
  }, []);
  const [hasFocus, setFocus] = useState(false);
  // An implied value is shown like a stored one; only the "unset" class of the surrounding field,
  // which goes by value alone, tells them apart.
  const display = displayValue(value ?? impliedValue, fieldType);
  // Stays undefined for other field types and for a text that yields no colour, and the swatch is
  // then left out.
  const colour = fieldType === 'ColorCIE' ? gdtfColourFromCie(display)?.hex : undefined;
  // Counts from the text in the input, not from the stored value. Where that gives no next value,
  // nothing is committed.
  const step = (by: number) => {
    const next = steppedValue(input.current?.value ?? '', by);
    if (next !== undefined) onCommit(next);
  };
  // listOptions is called on each render while the field has the focus, and not at all before.
  const options = hasFocus ? [...(props.options ?? []), ...(listOptions?.() ?? [])] : [];
  // The stored value joins the suggestions only when there are others, so a field without options
  // gets no list. The Set removes duplicates, since the texts also serve as React keys: A, B, A
  // with a stored B gives A, B.
  const suggested = [...new Set(value && options.length > 0 ? [...options, value] : options)];
  return (
    <div className="field-tools">
      {colour && (
        <i className="swatch" title={`Approximate display colour ${colour}`} style={cssVariables({ colour })} />
      )}
      <TextField
        aria-label={ariaName}
        data-field={name}
        placeholder={useDefault}
        list={list}
        value={display}
        onInputRef={takeInput}
        onFocus={() => setFocus(true)}
        onBlur={() => setFocus(false)}
        onCommit={onCommit}
      />
      {suggested.length > 0 && (
        <datalist id={list}>
          {suggested.map((text) => (
            <option key={text} value={text} />
          ))}
        </datalist>
      )}
      {unitSuffix && <span className="unit">{unitSuffix}</span>}
      {numericStep !== undefined &&
        (
          [
            ['Decrease', Minus, -numericStep],
            ['Increase', Plus, numericStep],
          ] as const
        ).map(([word, icon, by]) => (
          <button
            key={word}
            type="button"
            aria-label={`${word} ${ariaName} by ${numericStep}`}
            // The field keeps the focus, and what was typed into it.
            onPointerDown={(event) => event.preventDefault()}
            onClick={() => step(by)}
          >
            <Icon of={icon} small />
          </button>
        ))}
    </div>
  );
}

/**
 * One to four bytes, labelled 8, 16, 24 and 32 bit. The values are texts because the select works
 * with texts.
 */
const resolutions = [1, 2, 3, 4].map((bytes) => ({ value: String(bytes), label: `${8 * bytes} bit` }));

function DmxControl({ name, value, impliedValue, onCommit, ariaName = name }: GdtfFieldEditorProps) {
  const shown = value ?? impliedValue;
  // The resolution is read from the shown text, implied values included, and is undefined when
  // that text is empty or can't be read.
  const stored = readDmxText(shown ?? '')?.bytes;
  // Kept as state because a resolution can be chosen before there is a value to carry it; it
  // starts at one byte.
  const [bytes, setBytes] = useState(stored ?? 1);
  useEffect(() => {
    // Follows the document when the stored resolution changes, for instance through undo. Without
    // a readable one, the user's choice stays.
    if (stored !== undefined) setBytes(stored);
  }, [stored]);
  const display = displayValue(shown, 'DMXValue');
  return (
    <div className="field-tools">
      <TextField
        aria-label={ariaName}
        data-field={name}
        inputMode="numeric"
        placeholder={useDefault}
        value={display}
        onCommit={(typed) => onCommit(typedDmxValue(typed, bytes, value))}
      />
      <Select
        aria-label={`${ariaName} resolution`}
        value={String(bytes)}
        options={resolutions}
        onChange={(chosen) => {
          const next = Number(chosen);
          // Here bytes is still the old resolution, from which the value is converted to the next.
          // If there is nothing to convert, only the choice changes, and it applies to the next
          // value typed.
          const scaled = scaledDmxValue(display, bytes, next, value);
          setBytes(next);
          if (scaled !== undefined) onCommit(scaled);
        }}
      />
    </div>
  );
}

function SignalControl({ name, value, onCommit, ariaName = name }: GdtfFieldEditorProps) {
  // A type outside the known list, which needs the text field to be seen and edited.
  const isOwn = value !== undefined && value !== '' && !gdtfSignalTypes.includes(value);
  const [isCustom, setCustom] = useState(isOwn);
  // Runs only when isOwn flips. Choosing "Custom" over a listed type therefore keeps the text
  // field open, while an undo back to a listed type closes it.
  useEffect(() => setCustom(isOwn), [isOwn]);
  return (
    <div className="field-tools">
      <Select
        aria-label={ariaName}
        data-field={name}
        value={isCustom ? 'Custom' : (value ?? '')}
        options={['', ...gdtfSignalTypes, 'Custom'].map((text) => ({ value: text, label: text || useDefault }))}
        onChange={(text) => {
          // "Custom" is no value in itself: it opens the text field, and the stored type stays
          // until a text is entered there. An empty text is ignored.
          setCustom(text === 'Custom');
          if (text !== 'Custom') onCommit(text || undefined);
        }}
      />
      {isCustom && (
        <TextField
          aria-label={`Custom ${ariaName}`}
          data-field="SignalTypeCustom"
          placeholder="Enter custom signal type"
          value={isOwn ? value : ''}
          onCommit={(text) => text && onCommit(text)}
        />
      )}
    </div>
  );
}

/**
 * Both value and label of the last option; choosing it opens the text field and commits nothing.
 */
const customConnector = 'Custom connector…';

function ConnectorControl({ name, value, onCommit, ariaName = name }: GdtfFieldEditorProps) {
  // True only while a name is being entered. Unlike a signal type, a stored name of one's own
  // doesn't hold the text field open, because it is listed as an option itself.
  const [isCustom, setCustom] = useState(false);
  const isOwn = value !== undefined && value !== '' && !gdtfConnectorTypes.includes(value);
  const names = [...gdtfConnectorTypes, ...(isOwn ? [value] : []), customConnector];
  return (
    <div className="field-tools">
      <Select
        aria-label={ariaName}
        data-field={name}
        isOneOfMany
        value={isCustom ? customConnector : (value ?? '')}
        options={['', ...names].map((text) => ({ value: text, label: text || useDefault }))}
        onChange={(text) => {
          setCustom(text === customConnector);
          if (text !== customConnector) onCommit(text || undefined);
        }}
      />
      {isCustom && (
        <TextField
          aria-label={`Custom ${ariaName}`}
          placeholder="Enter connector type"
          value={value ?? ''}
          onCommit={(text) => {
            // Any commit returns to the list, where the new name then appears. An empty text goes
            // back to the default.
            setCustom(false);
            onCommit(text || undefined);
          }}
        />
      )}
    </div>
  );
}
