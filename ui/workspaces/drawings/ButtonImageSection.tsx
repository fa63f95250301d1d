/*
 * Lets the picture of a button be picked from the existing drawings, imported, generated from a
 * prompt or drawn in an editor. The results go to the owner through onChange as partial fields.
 * New artwork travels in newDrawings beside the chosen id, while an edit of the chosen drawing
 * goes to saveButtonDrawing at once. Import and generation share one path that raises the busy
 * flag, catches failures and lowers the flag again.
 */
import { Check, ChevronDown, ChevronRight, Pencil, Sparkles, Trash2 } from 'lucide-react';
import { lazy, Suspense, useEffect, useMemo, useRef, useState } from 'react';
import { createButtonDrawing } from '../../../domain/button-drawings/drawings';
import { sanitiseButtonSvg } from '../../../domain/button-drawings/parse';
import type { ButtonDrawing, ButtonImage } from '../../../domain/records/button-drawings';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { saveButtonDrawing } from '../../commands/button-drawings/edit-drawing';
import { readMacroAiSettings } from '../../commands/macros/ai-settings';
import { ButtonDrawingArtwork, classes, Field, Icon, IconKey, Key, Popover } from '../../shared';
import { ImportFileKey } from '../patch/library/ImportFileKey';
import './button-image.css';

/**
 * The editor's code is loaded when it is first rendered, not with this section.
 */
const LazyButtonDrawingEditor = lazy(() => import('./editor/ButtonDrawingEditor'));

/**
 * Bytes: 128 × 1024. It is compared with the file's size before the text is read.
 */
const LARGEST_FILE = 131_072;

/**
 * The image belongs to the owner, and onChange names only the fields that change. A
 * buttonDrawingId given as undefined takes the picture away, which is not the same as leaving the
 * field out.
 */
interface ButtonImageSectionProps {
  image: ButtonImage;
  onChange(fields: Partial<ButtonImage>): void;
  /** Artwork that a palette of an older show holds itself. */
  legacySvg?: string;
}

/** The picture of an item's key: one that is there already, a file, or drawn on the spot. */
export function ButtonImageSection({ image, onChange, legacySvg }: ButtonImageSectionProps) {
  const { buttonDrawingId, newDrawings = [], isImageBusy = false } = image;
  const app = useApp();
  const [isOpen, setOpen] = useState(false);
  const [isDrawing, setDrawing] = useState(false);
  const [problem, setProblem] = useState<string>();
  const stored = useSlice(app.show, ({ show }) => show.buttonDrawings);
  // New drawings stand behind the stored ones, so that one can be chosen and previewed before it
  // is in the show.
  const drawings = useMemo(() => [...stored, ...newDrawings], [stored, newDrawings]);
  // Undefined without a choice, and also when the chosen id is not among the drawings.
  const chosen = drawings.find(({ id }) => id === buttonDrawingId);
  const choose = (id: string | undefined) => onChange({ buttonDrawingId: id });

  /** A drawing that is there already is taken, and no second one made. */
  const adopt = (text: string, name: string): Partial<ButtonImage> => {
    // Sanitised before the comparison, because drawings made here hold the sanitised text; the raw
    // text of the same file might not match. If this throws, the callers catch it: take shows the
    // message and save hands it to the editor.
    const svg = sanitiseButtonSvg(text);
    // The stored drawings are read afresh, as an import or a generation may end long after the
    // render in which it began.
    const twin = [...app.show.getState().show.buttonDrawings, ...newDrawings].find((drawing) => drawing.svg === svg);
    if (twin) return { buttonDrawingId: twin.id };
    const drawing = createButtonDrawing(name, svg);
    return { buttonDrawingId: drawing.id, newDrawings: [...newDrawings, drawing] };
  };
  // The busy flag is a field of the image, so the owner sees it too. When load fails, adopted
  // stays empty and the last onChange only lowers the flag, so the picture from before remains.
  const take = async (load: () => Promise<Partial<ButtonImage>>, failure: string) => {
    setProblem(undefined);
    onChange({ isImageBusy: true });
    let adopted: Partial<ButtonImage> = {};
    try {
      adopted = await load();
    } catch (error) {
      // An error without a message falls back to the general text, as when generate throws with no
      // reason from the bridge.
      setProblem((error as Error).message || failure);
    }
    onChange({ ...adopted, isImageBusy: false });
  };
  const importFile = (file: File) =>
    take(async () => {
      if (file.size > LARGEST_FILE) throw new Error('SVG must be smaller than 128 KB.');
      // "Star.SVG" becomes "Star". A file called just ".svg" would leave no name and takes the
      // fallback.
      return adopt(await file.text(), file.name.replace(/\.svg$/i, '') || 'Imported drawing');
    }, 'Unable to import SVG.');
  const generate = (prompt: string) =>
    take(async () => {
      const answer = await app.bridge?.generatePaletteSvgWithAi({ prompt });
      // Covers three cases: no bridge, so no answer at all; a refusal; and an answer that is ok
      // but holds no artwork.
      if (!answer?.ok || !answer.svg) throw new Error(answer?.error);
      // The first 60 characters of the prompt become the drawing's name.
      return adopt(answer.svg, prompt.slice(0, 60));
    }, 'Unable to generate SVG.');
  // Answers with the text of a failure, and the editor then stays open with the work in it.
  // Undefined means that it was saved, and the editor is closed.
  const save = ({ name, svg }: Pick<ButtonDrawing, 'name' | 'svg'>) => {
    try {
      if (chosen) {
        // The id stays the same, so whatever refers to this drawing gets the new artwork. Without
        // a chosen drawing, the work is adopted as a new one instead.
        const drawing = { ...chosen, name, svg: sanitiseButtonSvg(svg), updatedAt: app.clock.date() };
        saveButtonDrawing(app, drawing);
        // The drawing may have been a new one until now. Left in newDrawings, it would be in the
        // joined list twice once it is stored.
        onChange({ newDrawings: newDrawings.filter(({ id }) => id !== drawing.id) });
      } else onChange(adopt(svg, name));
    } catch (error) {
      return (error as Error).message;
    }
    // Reached only after a success; it also removes the message of an earlier import or
    // generation.
    setProblem(undefined);
    setDrawing(false);
    return undefined;
  };

  return (
    <section className="button-image">
      <button type="button" className="button-image-fold" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <Icon of={isOpen ? ChevronDown : ChevronRight} small />
        Button Image
        {isImageBusy && <span className="caption">Working…</span>}
      </button>
      {isOpen && (
        <>
          <fieldset className="button-image-choice" disabled={isImageBusy}>
            <div className="button-image-preview">
              <Picture drawing={chosen} svg={legacySvg} />
            </div>
            <ReuseDrawing drawings={drawings} chosen={chosen} onChoose={choose} />
            <Key icon={Pencil} onClick={() => setDrawing(true)}>
              Draw
            </Key>
            <ImportFileKey label="Import SVG" accept=".svg,image/svg+xml" load={(_, file) => importFile(file)} />
            <IconKey icon={Trash2} label="Remove image" disabled={!chosen} onClick={() => choose(undefined)} />
          </fieldset>
          <GenerateDrawing isBusy={isImageBusy} onGenerate={generate} />
          {problem && (
            <p className="button-image-problem" role="alert">
              {problem}
            </p>
          )}
          <p className="caption">
            Drawings are stored once in the show and can be reused by palettes, groups, playbacks, executors and views.
            Editing a reused drawing updates every button that uses it.
          </p>
        </>
      )}
      {isDrawing && (
        <Suspense fallback={<p className="caption">Loading drawing editor…</p>}>
          <LazyButtonDrawingEditor
            drawing={chosen}
            initialSvg={chosen?.svg ?? legacySvg}
            onSave={save}
            onClose={() => setDrawing(false)}
          />
        </Suspense>
      )}
    </section>
  );
}

interface GenerateDrawingProps {
  isBusy: boolean;
  onGenerate(prompt: string): void;
}

/** Only for those who have a service that draws. */
function GenerateDrawing({ isBusy, onGenerate }: GenerateDrawingProps) {
  const app = useApp();
  // Until a configuration is there the comparison is false, so the prompt stays hidden.
  const isAvailable = useSlice(app.services, ({ aiConfig }) => aiConfig?.hasApiKey === true);
  const [prompt, setPrompt] = useState('');
  // Stands before the early return, so the settings are read while the prompt is still hidden. The
  // void keeps React from taking the result for a cleanup.
  useEffect(() => void readMacroAiSettings(app), [app]);
  if (!isAvailable) return null;
  return (
    <div className="generate-drawing">
      <Field label="AI prompt">
        <input
          className="input"
          maxLength={2000}
          placeholder="Arrows fanning from the centre"
          disabled={isBusy}
          value={prompt}
          onChange={({ currentTarget }) => setPrompt(currentTarget.value)}
        />
      </Field>
      <Key icon={Sparkles} disabled={isBusy || prompt.trim() === ''} onClick={() => onGenerate(prompt.trim())}>
        {isBusy ? 'Generating…' : 'Generate SVG'}
      </Key>
      <p className="caption">Uses your configured AI provider and saved API key. Usage charges may apply.</p>
    </div>
  );
}

/**
 * The chosen drawing is handed over as a list of one, together with the older artwork if there is
 * some. The caption appears only when there is neither.
 */
function Picture({ drawing, svg }: { drawing: ButtonDrawing | undefined; svg?: string }) {
  if (!drawing && !svg) return <span className="caption">No image</span>;
  return (
    <ButtonDrawingArtwork
      drawings={drawing ? [drawing] : []}
      drawingId={drawing?.id}
      ownSvg={svg}
      label="Button image preview"
    />
  );
}

interface ReuseDrawingProps {
  drawings: readonly ButtonDrawing[];
  chosen: ButtonDrawing | undefined;
  onChoose(id: string | undefined): void;
}

/**
 * A button with a list box. The list closes after a choice, when the popover asks for it, and when
 * the focus goes to an element outside.
 */
function ReuseDrawing({ drawings, chosen, onChoose }: ReuseDrawingProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  // Also makes the entry for no image, from undefined. With nothing chosen both ids are undefined,
  // so that entry is the one marked as selected.
  const option = (drawing: ButtonDrawing | undefined) => (
    <button
      key={drawing?.id ?? ''}
      type="button"
      role="option"
      aria-selected={drawing?.id === chosen?.id}
      className={classes(drawing?.id === chosen?.id && 'selected')}
      onClick={() => {
        onChoose(drawing?.id);
        setOpen(false);
        // The pressed option vanishes with the list, so the focus is given back to the button that
        // opened it.
        trigger.current?.focus();
      }}
    >
      <Thumbnail drawing={drawing} />
      <span>{drawing?.name ?? 'No image'}</span>
      {drawing?.id === chosen?.id && <Icon of={Check} small />}
    </button>
  );
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className="reuse-drawing"
        aria-label="Reuse drawing"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Thumbnail drawing={chosen} />
        <span>{chosen?.name ?? 'No image'}</span>
        <Icon of={ChevronDown} small />
      </button>
      {isOpen && (
        <Popover
          trigger={trigger}
          minWidth={240}
          role="listbox"
          aria-label="Reusable button drawings"
          className="menu reusable-drawings"
          onClose={() => setOpen(false)}
          onBlur={({ currentTarget, relatedTarget }) => {
            // Going from one option to another stays inside and keeps the list open. Without a
            // relatedTarget the focus went to no element of the page, as when the window is left,
            // and that doesn't close the list here.
            if (relatedTarget && !currentTarget.contains(relatedTarget)) setOpen(false);
          }}
        >
          {option(undefined)}
          {drawings.map(option)}
        </Popover>
      )}
    </>
  );
}

/**
 * Passes no label to the artwork, since the drawing's name stands beside it in both places where
 * it is used.
 */
const Thumbnail = ({ drawing }: { drawing: ButtonDrawing | undefined }) => (
  <i className="drawing-thumbnail">
    {drawing ? <ButtonDrawingArtwork drawings={[drawing]} drawingId={drawing.id} /> : 'None'}
  </i>
);
