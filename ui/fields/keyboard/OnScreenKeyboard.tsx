import { X } from 'lucide-react';
import { type CSSProperties, type PointerEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { classes } from '../../shared/classes';
import { belowMenu } from '../../shared/css-variables';
import { IconKey, Key, type KeyProps } from '../../shared/Key';
import { setPointerCaptureSafely } from '../../shared/page/pointer-capture';
import { clampPopupPosition } from './editing';
import { createKeyboard, isNumberField, type Keyboard, type KeyboardSession } from './keyboard';

type OnScreenKeyboardProps = Parameters<Keyboard['start']>[0] & { enabled: boolean };

/** Fills any text or number field by touch. Only one is shown in all windows of the console. */
export function OnScreenKeyboard({ enabled, selectAllOnFocus, bridge }: OnScreenKeyboardProps) {
  const [keyboard] = useState(createKeyboard);
  useEffect(
    () => (enabled ? keyboard.start({ selectAllOnFocus, bridge }) : undefined),
    [keyboard, enabled, selectAllOnFocus, bridge],
  );
  const open = useStore(keyboard.session, (session) => session.open);
  return open && createPortal(<OpenKeyboard key={open.id} keyboard={keyboard} session={open} />, document.body);
}

function OpenKeyboard({ keyboard, session }: { keyboard: Keyboard; session: KeyboardSession }) {
  const { context, draft, label, placement, error, target } = session;
  const { position, dragging, panel, header } = useDragging();
  const kind = context.mode === 'numeric' ? 'Numeric' : 'Text';
  const Keys = context.mode === 'numeric' ? NumericKeys : TextKeys;
  return (
    <section
      ref={panel}
      role="dialog"
      aria-label={`${kind} on-screen keyboard`}
      className={classes('onscreen-keyboard', context.mode, !position && placement, dragging && 'dragging')}
      style={position ? { left: position.left, top: belowMenu(position.top) } : undefined}
      // A press on a key never takes the focus out of the field.
      onMouseDown={(event) => event.preventDefault()}
    >
      <header title="Drag to move keyboard" {...header}>
        <b>{label}</b>
        <span className="caption">{kind} keyboard</span>
        <IconKey icon={X} look="quiet" label="Dismiss keyboard" tabIndex={-1} onClick={keyboard.dismiss} />
      </header>
      <Preview draft={draft} masked={target.type === 'password'} invalid={error !== undefined} />
      {error && (
        <p role="alert" className="field-error">
          {error}
        </p>
      )}
      <Keys keyboard={keyboard} session={session} />
    </section>
  );
}

function Preview({
  draft: { text, cursor, selectionEnd },
  masked,
  invalid,
}: {
  draft: KeyboardSession['draft'];
  masked: boolean;
  invalid: boolean;
}) {
  const shown = masked ? '•'.repeat(text.length) : text;
  return (
    <div className={classes('keyboard-preview', invalid && 'invalid')}>
      {shown.slice(0, cursor)}
      {cursor === selectionEnd ? <i /> : <mark>{shown.slice(cursor, selectionEnd)}</mark>}
      {shown.slice(selectionEnd)}
      {text === '' && <span className="caption">Empty</span>}
    </div>
  );
}

interface KeysProps {
  keyboard: Keyboard;
  session: KeyboardSession;
}

function NumericKeys({ keyboard, session: { context, target } }: KeysProps) {
  const steps = isNumberField(target);
  const last = ['0', context.allowDecimal && '.', context.allowColon && ':'].filter((key) => key !== false);
  const sign = steps && context.allowNegative;
  return (
    <div className="keyboard-keys">
      <Characters of={['7', '8', '9']} keyboard={keyboard} />
      {steps ? (
        <>
          <DrawnKey label="Decrease by field step" onClick={() => keyboard.step(-1)}>
            −
          </DrawnKey>
          <DrawnKey label="Increase by field step" onClick={() => keyboard.step(1)}>
            +
          </DrawnKey>
        </>
      ) : (
        <CursorKeys keyboard={keyboard} />
      )}
      <Characters of={['4', '5', '6']} keyboard={keyboard} />
      {steps ? <CursorKeys keyboard={keyboard} /> : <ErasingKeys keyboard={keyboard} />}
      <Characters of={['1', '2', '3']} keyboard={keyboard} />
      {steps && <ErasingKeys keyboard={keyboard} />}
      {!steps && <EnterKey keyboard={keyboard} style={{ gridColumn: 'span 2', gridRow: 'span 2' }} />}
      <Characters of={last} keyboard={keyboard} />
      {sign && (
        <DrawnKey label="Change sign" onClick={keyboard.changeSign}>
          ±
        </DrawnKey>
      )}
      {steps && <EnterKey keyboard={keyboard} style={{ gridColumn: `span ${5 - last.length - (sign ? 1 : 0)}` }} />}
    </div>
  );
}

const textRows = ['1234567890', 'qwertyuiop', 'asdfghjkl', 'zxcvbnm', '-_.@/'].map((row) => [...row]);

function TextKeys({ keyboard }: KeysProps) {
  const [shift, setShift] = useState(true);
  const [digits = [], upper = [], middle = [], lower = [], signs = []] = textRows.map((row) =>
    shift ? row.map((key) => key.toUpperCase()) : row,
  );
  return (
    <div className="keyboard-keys">
      <Characters of={digits} keyboard={keyboard} />
      <BackspaceKey keyboard={keyboard} />
      <Characters of={upper} keyboard={keyboard} />
      <ClearKey keyboard={keyboard} />
      <Characters of={middle} keyboard={keyboard} indented />
      <EnterKey keyboard={keyboard} />
      <DrawnKey className="word" latched={shift} onClick={() => setShift(!shift)}>
        ⇧ Shift
      </DrawnKey>
      <Characters of={lower} keyboard={keyboard} />
      <CursorKeys keyboard={keyboard} />
      <Characters of={signs} keyboard={keyboard} />
      <DrawnKey className="word space" onClick={() => keyboard.type(' ')}>
        Space
      </DrawnKey>
    </div>
  );
}

function Characters({ of: keys, keyboard, indented }: { of: string[]; keyboard: Keyboard; indented?: boolean }) {
  return keys.map((key, place) => (
    <DrawnKey key={key} className={indented && place === 0 ? 'indented' : undefined} onClick={() => keyboard.type(key)}>
      {key}
    </DrawnKey>
  ));
}

const CursorKeys = ({ keyboard }: { keyboard: Keyboard }) => (
  <>
    <DrawnKey label="Move cursor left" className="cursor" onClick={() => keyboard.type('left')}>
      ←
    </DrawnKey>
    <DrawnKey label="Move cursor right" className="cursor" onClick={() => keyboard.type('right')}>
      →
    </DrawnKey>
  </>
);

const ErasingKeys = ({ keyboard }: { keyboard: Keyboard }) => (
  <>
    <BackspaceKey keyboard={keyboard} />
    <ClearKey keyboard={keyboard} />
  </>
);

const BackspaceKey = ({ keyboard }: { keyboard: Keyboard }) => (
  <DrawnKey label="Backspace" className="wide" onClick={() => keyboard.type('backspace')}>
    ⌫
  </DrawnKey>
);

const ClearKey = ({ keyboard }: { keyboard: Keyboard }) => (
  <DrawnKey className="word wide" onClick={() => keyboard.type('clear')}>
    Clear
  </DrawnKey>
);

const EnterKey = ({ keyboard, style }: { keyboard: Keyboard; style?: CSSProperties }) => (
  <DrawnKey look="primary" className="word enter" style={style} onClick={keyboard.commit}>
    Enter
  </DrawnKey>
);

/** Out of the order of Tab, which belongs to the fields. */
const DrawnKey = ({ label, children, ...key }: KeyProps & { label?: string; children: ReactNode }) => (
  <Key {...key} tabIndex={-1} aria-label={label} title={label}>
    {children}
  </Key>
);

type Place = { left: number; top: number };

/** Drags the keyboard by its header and keeps it inside the window. */
function useDragging() {
  const panel = useRef<HTMLElement>(null);
  const [position, setPosition] = useState<Place | null>(null);
  const [drag, setDrag] = useState<{ pointerId: number; grab: Place } | null>(null);

  const moveTo = (place: Place) => {
    const box = panel.current;
    if (box) {
      setPosition(
        clampPopupPosition(place.left, place.top, box.offsetWidth, box.offsetHeight, innerWidth, innerHeight),
      );
    }
  };
  useEffect(() => {
    if (!position) return;
    const stay = () => moveTo(position);
    addEventListener('resize', stay);
    return () => removeEventListener('resize', stay);
  });

  const end = (event: PointerEvent) => event.pointerId === drag?.pointerId && setDrag(null);
  const header = {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const box = panel.current?.getBoundingClientRect();
      if (event.button !== 0 || !box || (event.target as Element).closest('button')) return;
      setPointerCaptureSafely(event.currentTarget, event.pointerId);
      setDrag({ pointerId: event.pointerId, grab: { left: event.clientX - box.left, top: event.clientY - box.top } });
    },
    onPointerMove(event: PointerEvent) {
      if (event.pointerId !== drag?.pointerId) return;
      moveTo({ left: event.clientX - drag.grab.left, top: event.clientY - drag.grab.top });
    },
    onPointerUp: end,
    onPointerCancel: end,
  };
  return { panel, position, dragging: drag !== null, header };
}
