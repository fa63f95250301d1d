/*
 * Shows a modal dialog for drawing the picture of a key and hands the finished SVG to its caller.
 * The objects live in one DrawingCanvas, made after the first render and reached through a ref,
 * while React holds the name, the last problem and a copy of the canvas state. Buttons, fields and
 * shortcuts call the canvas, which changes itself and tells its new state through setState, and
 * the render follows from that. Saving goes the other way: it asks the canvas for its SVG and
 * passes it to onSave.
 */
import {
  BringToFront,
  Check,
  Circle,
  type LucideIcon,
  MousePointer2,
  MoveUpRight,
  Pencil,
  Redo2,
  SendToBack,
  Spline,
  Square,
  Trash2,
  Undo2,
  X,
} from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { ButtonDrawing } from '../../../../domain/records/button-drawings';
import { Choice, DialogBackdrop, IconKey, Key } from '../../../shared';
import { isTextEntryTarget } from '../../../shared/page/text-entry';
import { DrawingCanvas, type DrawingTool, firstState } from './drawing-canvas';
import './drawing-editor.css';
import { StyleFields } from './StyleFields';

interface ButtonDrawingEditorProps {
  /**
   * Only its name is used here; the picture itself comes from initialSvg.
   */
  drawing: ButtonDrawing | undefined;
  /** What to begin with. */
  initialSvg: string | undefined;
  /** Says what is wrong when it can't be saved; then the editor stays. */
  onSave(drawn: { name: string; svg: string }): string | undefined;
  onClose(): void;
}

const tools: { id: DrawingTool; label: string; icon: LucideIcon }[] = [
  { id: 'select', label: 'Select', icon: MousePointer2 },
  { id: 'rectangle', label: 'Rectangle', icon: Square },
  { id: 'ellipse', label: 'Ellipse', icon: Circle },
  { id: 'line', label: 'Line', icon: MoveUpRight },
  { id: 'curve', label: 'Curve', icon: Spline },
  { id: 'freehand', label: 'Freehand', icon: Pencil },
];

/**
 * The canvas is handed over at the click, because it doesn't exist yet when this list is made.
 */
const actions: { label: string; icon: LucideIcon; act(canvas: DrawingCanvas): void }[] = [
  { label: 'Send to back', icon: SendToBack, act: (canvas) => canvas.sendToBack() },
  { label: 'Bring to front', icon: BringToFront, act: (canvas) => canvas.bringToFront() },
  { label: 'Delete selected', icon: Trash2, act: (canvas) => canvas.deleteSelected() },
];

/** The picture of a key, drawn by hand. Nothing is kept before it is saved. */
export default function ButtonDrawingEditor({ drawing, initialSvg, onSave, onClose }: ButtonDrawingEditorProps) {
  const [name, setName] = useState(drawing?.name ?? 'Button Drawing');
  // Until the canvas tells its own state, this one stands in, and its isReady of false keeps the
  // save key disabled.
  const [state, setState] = useState(firstState);
  const [problem, setProblem] = useState<string>();
  const area = useRef<HTMLDivElement>(null);
  const canvas = useRef<DrawingCanvas>(undefined);
  // Keeps the SVG of the first render, so that a later value of the prop neither restarts the
  // canvas nor wipes out what was drawn.
  const first = useRef(initialSvg);
  useEffect(() => {
    if (!area.current) return undefined;
    // React keeps setState the same for the life of the component, so the canvas can hold on to it
    // and the effect need not run again.
    const made = new DrawingCanvas(area.current, first.current, setState);
    canvas.current = made;
    return () => made.dispose();
  }, []);

  // An empty canvas gives no SVG, and then nothing happens. A name of blanks only becomes 'Button
  // Drawing'. When onSave returns undefined, an earlier problem disappears.
  const save = () => {
    const svg = canvas.current?.toSvg();
    if (svg) setProblem(onSave({ name: name.trim() || 'Button Drawing', svg }));
  };
  // Hears the keys of the whole dialog as they bubble up. Escape comes before the check for
  // typing, so it also works in the name field; it goes back to the select tool and drops a
  // half-drawn object, but doesn't close the dialog.
  const press = (event: KeyboardEvent) => {
    // With Shift held the key arrives as 'Z', so without lower case Ctrl+Shift+Z would never reach
    // redo.
    const key = event.key.toLowerCase();
    const isCommand = event.ctrlKey || event.metaKey;
    // A range slider never counts as typing, so undo and delete still work right after a slider
    // was moved.
    const isTyping = isTextEntryTarget(event.target) && !(event.target as Element).matches('[type="range"]');
    if (event.key === 'Escape') canvas.current?.chooseTool('select');
    else if (isTyping) return;
    else if (isCommand && key === 'z') canvas.current?.[event.shiftKey ? 'redo' : 'undo']();
    else if (isCommand && key === 'y') canvas.current?.redo();
    else if (key === 'delete' || key === 'backspace') canvas.current?.deleteSelected();
    else return;
    // Reached only by keys that were handled; the others have returned and keep what the browser
    // does with them.
    event.preventDefault();
  };
  const { tool, selected } = state;
  return (
    <DialogBackdrop>
      <div
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-label="Drawing editor"
        className="dialog-panel drawing-editor"
        data-own-history=""
        onKeyDown={press}
      >
        <header>
          <input
            className="input"
            aria-label="Drawing name"
            value={name}
            onChange={(event) => setName(event.currentTarget.value)}
          />
          <IconKey icon={Undo2} label="Undo" disabled={!state.canUndo} onClick={() => canvas.current?.undo()} />
          <IconKey icon={Redo2} label="Redo" disabled={!state.canRedo} onClick={() => canvas.current?.redo()} />
          {problem && (
            <p className="drawing-problem" role="alert">
              {problem}
            </p>
          )}
          <Key look="primary" icon={Check} disabled={!state.isReady} onClick={save}>
            Save Drawing
          </Key>
          <IconKey icon={X} look="quiet" label="Close drawing editor" onClick={onClose} />
        </header>
        <div className="drawing-sheet">
          <div ref={area} className="drawing-area" data-touch-drag-scroll-ignore="true" />
          <Choice
            label="Tools"
            className="drawing-tools"
            tabs={tools}
            active={tool}
            onSelect={(next) => canvas.current?.chooseTool(next)}
          />
        </div>
        <aside className="drawing-style">
          <StyleFields style={state.style} change={(fields) => canvas.current?.changeStyle(fields)} />
          {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid everywhere */}
          <div className="drawing-actions" role="group" aria-label="Selected object actions">
            {actions.map(({ label, icon, act }) => (
              <Key
                key={label}
                icon={icon}
                title={label}
                disabled={selected === 0}
                onClick={() => canvas.current && act(canvas.current)}
              >
                {label}
              </Key>
            ))}
          </div>
        </aside>
      </div>
    </DialogBackdrop>
  );
}
