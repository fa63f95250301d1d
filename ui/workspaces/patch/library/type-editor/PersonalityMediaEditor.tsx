/*
 * Lets a photo and a drawing symbol be chosen, opened and cleared. Both go through the same image
 * control, which differs only in its texts, accepted files and reader. A chosen file is read first
 * and reported upwards only if that gives an image; the caller owns the images and gets just the
 * two fields that changed. Problems of either image share one message below them.
 */
import { X } from 'lucide-react';
import { useRef, useState } from 'react';
import { messageOf } from '../../../../../domain/core/text';
import type { FixtureTypeImages } from '../../../../../domain/fixtures/media';
import { useApp } from '../../../../app/context';
import {
  type FixtureImage,
  openFixtureImage,
  readFixturePhoto,
  readFixtureSymbol,
} from '../../../../commands/fixture-types/fixture-images';
import { classes, IconKey, Key } from '../../../../shared';
import './type-media.css';

interface PersonalityMediaEditorProps {
  images: FixtureTypeImages;
  /**
   * Gets the URL and file name of one image together, so that they can't drift apart; both are
   * empty strings after a clear.
   */
  onChange(images: Partial<FixtureTypeImages>): void;
}

/** The photo of a fixture, and the symbol that stands for it in drawings. */
export function PersonalityMediaEditor({ images, onChange }: PersonalityMediaEditorProps) {
  // Shared by both images, so an action on one also removes the message of the other.
  const [problem, setProblem] = useState('');
  const { photoUrl, photoFileName, symbolUrl, symbolFileName } = images;
  return (
    <div className="type-media">
      <ImageChoice
        label="Fixture photo"
        clearLabel="Clear photo"
        alt="Fixture photo preview"
        accept=".png,.jpg,.jpeg,.webp,image/png,image/jpeg,image/webp"
        url={photoUrl}
        caption={photoFileName || 'Fixture photo'}
        fileName={photoFileName || 'fixture-photo.png'}
        read={readFixturePhoto}
        onChange={(photo) => onChange({ photoUrl: photo?.url ?? '', photoFileName: photo?.fileName ?? '' })}
        onProblem={setProblem}
      />
      <ImageChoice
        label="SVG drawing symbol"
        clearLabel="Clear symbol"
        alt="Fixture drawing symbol preview"
        accept=".svg,image/svg+xml"
        url={symbolUrl}
        caption={symbolFileName || 'Drawing symbol'}
        fileName={symbolFileName || 'fixture-symbol.svg'}
        isPrinted
        read={readFixtureSymbol}
        onChange={(symbol) => onChange({ symbolUrl: symbol?.url ?? '', symbolFileName: symbol?.fileName ?? '' })}
        onProblem={setProblem}
      />
      {problem && (
        <p className="type-media-problem" role="alert">
          {problem}
        </p>
      )}
    </div>
  );
}

/**
 * An empty `url` means that there is no image: the preview gives way to a plain None, and the keys
 * to clear and open are left out.
 */
interface ImageChoiceProps {
  label: string;
  clearLabel: string;
  alt: string;
  accept: string;
  url: string;
  caption: string;
  /** Under which the picture is opened. */
  fileName: string;
  /** Its lines are made for paper. */
  isPrinted?: boolean;
  /** Gives nothing for a file of another kind; one that can't be used is refused with the reason. */
  read(file: File): Promise<FixtureImage | undefined>;
  /** Without a picture when it was cleared. */
  onChange(image?: FixtureImage): void;
  /**
   * An empty string takes the message away.
   */
  onProblem(problem: string): void;
}

function ImageChoice(props: ImageChoiceProps) {
  const { label, clearLabel, alt, accept, url, caption, fileName, isPrinted, read, onChange, onProblem } = props;
  const app = useApp();
  // The file input is hidden, so the Choose key clicks it through this ref.
  const chooser = useRef<HTMLInputElement>(null);
  // Catches what the reader throws, as the caller doesn't wait for the promise and a failure would
  // otherwise go unhandled.
  const choose = async (file: File) => {
    try {
      const image = await read(file);
      // When the reader gives nothing, the present image stays. Calling `onChange` without an
      // image would clear it.
      if (image) onChange(image);
    } catch (error) {
      onProblem(messageOf(error));
    }
  };
  const open = async () => {
    // Removes the old message first, since opening may take a while. The answer then replaces it,
    // and an empty one shows nothing.
    onProblem('');
    onProblem(await openFixtureImage(app, { url, fileName }));
  };
  return (
    <fieldset className="image-choice">
      <legend>{label}</legend>
      {url ? (
        <figure>
          <img className={classes(isPrinted && 'paper')} src={url} alt={alt} />
          <figcaption title={caption}>{caption}</figcaption>
        </figure>
      ) : (
        <figure className="caption">None</figure>
      )}
      {url && <IconKey icon={X} look="quiet" label={clearLabel} onClick={() => onChange()} />}
      <div className="image-keys">
        {url && (
          <Key aria-label={`Open ${label}`} onClick={open}>
            Open
          </Key>
        )}
        <Key aria-label={`Choose ${label}`} onClick={() => chooser.current?.click()}>
          Choose
        </Key>
      </div>
      <input
        ref={chooser}
        type="file"
        hidden
        accept={accept}
        aria-label={label}
        onChange={({ currentTarget }) => {
          // The file has to be taken out before the value is reset, because the reset empties the
          // list. After a cancelled choice there may be no file, and nothing is read.
          const [file] = currentTarget.files ?? [];
          // So that the same file can be chosen again.
          currentTarget.value = '';
          // A new attempt starts without the message of the last one.
          onProblem('');
          if (file) choose(file);
        }}
      />
    </fieldset>
  );
}
