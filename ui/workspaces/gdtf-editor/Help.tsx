/*
 * Gives fields a key that opens a help text, with at most one text open per FieldHelp. FieldHelp
 * holds the open entry and shares it through context; each key compares its id with that entry and
 * hands over its text and its button. The popover is drawn into the body, placed by that button,
 * and closes on scrolling, resizing, Escape or a press elsewhere.
 */
import { CircleQuestionMark } from 'lucide-react';
import { createContext, type ReactNode, useContext, useEffect, useId, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { classes, cssVariables } from '../../shared';

interface HelpEntry {
  id: string;
  text: string;
  anchor: HTMLElement;
}

interface Help {
  active: HelpEntry | undefined;
  toggle(entry: HelpEntry): void;
}

/**
 * Outside a FieldHelp the keys are still drawn, but pressing them does nothing.
 */
const GdtfFieldHelpContext = createContext<Help>({ active: undefined, toggle: () => {} });

interface FieldHelpProps {
  /** With another one, what is read belongs to nothing any more. */
  resetKey: string;
  children: ReactNode;
}

/** All fields share one popover, so that only one of them speaks. */
export function FieldHelp({ resetKey, children }: FieldHelpProps) {
  const [active, setActive] = useState<HelpEntry>();
  const help = useMemo(
    () => ({
      active,
      // The same key closes its text again; another key replaces it directly.
      toggle: (entry: HelpEntry) => setActive((last) => (last?.id === entry.id ? undefined : entry)),
    }),
    [active],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: another node has other fields
  useEffect(() => setActive(undefined), [resetKey]);
  return (
    <GdtfFieldHelpContext value={help}>
      {children}
      {active && <HelpPopover entry={active} onClose={() => setActive(undefined)} />}
    </GdtfFieldHelpContext>
  );
}

const MARGIN = 8;

/** Below the key, or above it where there is no room. */
function placeHelp(
  anchor: { left: number; top: number; bottom: number },
  length: number,
  view: { width: number; height: number },
) {
  const width = Math.min(320, view.width - 2 * MARGIN);
  // Estimated from the number of characters, not measured: 200 give 130 px, 100 are raised to 90,
  // and 400 are capped at 220. With the anchor's bottom at 600 in a view 720 high, 600 + 130 + 8
  // is too much, so the text goes above.
  const height = Math.min(220, Math.max(90, 0.65 * length));
  const isBelow = anchor.bottom + height + MARGIN < view.height;
  return {
    isBelow,
    width,
    left: Math.max(MARGIN, Math.min(anchor.left - 6, view.width - width - MARGIN)),
    top: isBelow ? anchor.bottom + 7 : Math.max(MARGIN, anchor.top - height - 7),
  };
}

function HelpPopover({ entry, onClose }: { entry: HelpEntry; onClose(): void }) {
  const popover = useRef<HTMLDivElement>(null);
  // FieldHelp passes a new function on each render; through the ref the listeners call the latest
  // without being attached again.
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const stop = new AbortController();
    // Scroll events of inner elements don't bubble, so they reach the window only in the capture
    // phase. One abort removes all four listeners.
    const options = { capture: true, signal: stop.signal };
    const end = () => close.current();
    addEventListener('scroll', end, options);
    addEventListener('resize', end, options);
    addEventListener(
      'pointerdown',
      ({ target }) => {
        // A press on the key itself must not close the text, or the click that follows would open
        // it again.
        if (!entry.anchor.contains(target as Node) && !popover.current?.contains(target as Node)) end();
      },
      options,
    );
    addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        // Caught at the window before the dialog's own listener on the document, so this Escape
        // closes the help and not the editor.
        event.stopPropagation();
        end();
      },
      options,
    );
    return () => stop.abort();
  }, [entry]);
  const box = entry.anchor.getBoundingClientRect();
  // The pointer is placed relative to the popover: a key from 100 to 120 puts the left edge at 94,
  // which gives 110 - 94 - 5 = 11 px.
  const { isBelow, ...place } = placeHelp(box, entry.text.length, { width: innerWidth, height: innerHeight });
  return createPortal(
    <div
      ref={popover}
      id={entry.id}
      role="tooltip"
      className={classes('gdtf-help-popover', isBelow && 'below')}
      style={{ ...place, ...cssVariables({ pointer: `${(box.left + box.right) / 2 - place.left - 5}px` }) }}
    >
      {entry.text}
    </div>,
    document.body,
  );
}

/** The key that opens the help of one field. */
export function AboutKey({ label, text }: { label: string; text: string }) {
  // Tells the keys apart and is also the popover's element id, which aria-describedby names only
  // while that element exists.
  const id = useId();
  const { active, toggle } = useContext(GdtfFieldHelpContext);
  const isOpen = active?.id === id;
  return (
    <button
      type="button"
      className="about"
      aria-label={`About ${label}`}
      aria-expanded={isOpen}
      aria-describedby={isOpen ? id : undefined}
      onClick={({ currentTarget }) => toggle({ id, text, anchor: currentTarget })}
    >
      <CircleQuestionMark aria-hidden />
    </button>
  );
}
