import { messageOf } from '../core/text';
import type { RigSheet } from '../records/rig-drawings';
import { generateRigSheets, type ProjectionOverrides } from './sheet-set';

// What the page and the worker that draws say to each other.

export interface RigDrawingRequest {
  type: 'generate';
  /** Counts the requests of one client. */
  sequence: number;
  /** The reduced show as JSON. Thousands of records hold the page much longer than one text does. */
  show: string;
  positionIds?: readonly string[];
  projectionOverrides?: ProjectionOverrides;
}

export type RigDrawingReply =
  // Each sheet comes by itself, so that none of them holds the page for long.
  | { type: 'sheet'; sequence: number; sheet: RigSheet }
  | { type: 'result'; sequence: number }
  | { type: 'error'; sequence: number; message: string };

/** A part of a large picture on its way to the worker that writes it. They come from the top. */
export interface PictureStrip<Bitmap> {
  /** Of the whole picture. */
  width: number;
  height: number;
  y: number;
  strip: Bitmap;
  isLast: boolean;
}

export type PictureReply = { png: ArrayBuffer } | { error: string };

/** The whole work of the worker that draws. */
export function answerRigDrawingRequest(request: RigDrawingRequest, reply: (answer: RigDrawingReply) => void): void {
  const { type, sequence, show, positionIds, projectionOverrides } = request;
  if (type !== 'generate') return;
  try {
    const sheets = generateRigSheets(JSON.parse(show), positionIds, projectionOverrides);
    for (const sheet of sheets) reply({ type: 'sheet', sequence, sheet });
    reply({ type: 'result', sequence });
  } catch (error) {
    reply({ type: 'error', sequence, message: messageOf(error) });
  }
}
