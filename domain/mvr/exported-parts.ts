import { dataUrlToBytesInSteps } from '../core/bytes';
import { writeSharingTexts } from '../core/shared-texts';
import type { Steps } from '../core/steps';
import type { ExportedShow } from './export-files';

// How a rig gets to the thread that writes it. Its files are most of it, and go there as bytes: those change hands without
// being copied.

export type ExportedPart =
  /** The show without its long texts, in pieces. */
  | Uint8Array<ArrayBuffer>
  | { place: number; text: string }
  | { place: number; type: string; file: Uint8Array<ArrayBuffer> };

/** What is handed over is gone here. */
type PostPart = (part: ExportedPart, handedOver: ArrayBuffer[]) => void;

export function* sendExportedShow(show: ExportedShow, post: PostPart): Steps<void> {
  const sendText = function* (place: number, text: string): Steps<void> {
    const file = yield* dataUrlToBytesInSteps(text);
    const type = text.slice('data:'.length, text.indexOf(';base64,'));
    if (file) post({ place, type, file }, [file.buffer]);
    else post({ place, text }, []);
  };
  yield* writeSharingTexts(show, (piece) => post(piece, [piece.buffer]), undefined, sendText);
}
