import type { SongAnswer, SongOrder } from '../../domain/audio/song-messages';
import type { TempoAnswer, TempoOrder } from '../../domain/audio/tempo';
import type { OutputWorker } from '../../domain/engine-worker/client';
import type { ScriptOrder } from '../../domain/macros/script-messages';
import type { RemoteStateOrder } from '../../domain/remote/state/orders';
import type {
  PictureReply,
  PictureStrip,
  RigDrawingReply,
  RigDrawingRequest,
} from '../../domain/rig-drawings/messages';
import type { StageTable, StageTableOrder } from '../../domain/visualiser/stage-tables';
import type { FileWorker } from './files/file-worker';
import type { GdtfReaderWorker } from './files/gdtf-reader';
import type { GdtfWriterWorker } from './files/gdtf-writer';
import type { ModelReaderWorker } from './files/model-files';
import type { MvrReaderWorker, MvrWriterWorker } from './files/mvr-files';
import type { WriterWorker } from './files/show-writer';
import type { ControllerListener } from './output/controllers';
import type { FrameSource, SenderWorker } from './output/sending';

/** The background threads of a window, each by the name of its file in `workers/`, and how it is spoken to. */
export interface Workers {
  /** Makes shows into bytes. Without it the page does that. */
  'show-writer': WriterWorker;
  /** Calculates the light. Without it the page does that. */
  'output-engine': OutputWorker & FrameSource & ControllerListener;
  /** Sends the light. */
  'dmx-sender': SenderWorker;
  /** Reads fixture files. Without it the page does that. */
  'gdtf-reader': GdtfReaderWorker;
  /** Writes them. Without it the page does that. */
  'gdtf-writer': GdtfWriterWorker;
  /** Runs the script of one macro, shut off from everything. */
  'macro-script': ScriptWorker;
  /** Reads 3D models, and converts them. Without it the page reads those that need no converting. */
  'model-reader': ModelReaderWorker;
  /** Reads and writes scene files. Without them the page does that. */
  'mvr-reader': MvrReaderWorker;
  'mvr-writer': MvrWriterWorker;
  /** Takes one PDF document apart. */
  'pdf-reader': Worker;
  /** Finds the beats of music. */
  'tempo-detector': TempoDetectorWorker;
  /** Draws the wave of one song and finds its beats. */
  'song-reader': SongReaderWorker;
  /** Draws the sheets that the crew builds from. Without it the page does that. */
  'rig-drawings': FileWorker<RigDrawingRequest, RigDrawingReply>;
  /** Writes one large picture. */
  'picture-writer': FileWorker<PictureStrip<ImageBitmap>, PictureReply>;
  /** Gobos and shadows for one 3D view. Without it the page does that. */
  'stage-tables': StageTablesWorker;
  /** Writes what phones see of the show. Without it the page does that. */
  'remote-state': RemoteStateWorker;
}

export interface RemoteStateWorker {
  postMessage(message: RemoteStateOrder | { type: 'connect'; channel: string }, transfer: Transferable[]): void;
  /** One answer for each order, once the host has what was written. */
  addEventListener(type: 'message', listener: (event: { data: { error?: string } }) => void): void;
  addEventListener(type: 'error', listener: (event: { message?: string }) => void): void;
  terminate(): void;
}

export interface TempoDetectorWorker {
  postMessage(order: TempoOrder, transfer: Transferable[]): void;
  addEventListener(type: 'message', listener: (event: { data: TempoAnswer }) => void): void;
  terminate(): void;
}

export interface SongReaderWorker {
  postMessage(order: SongOrder, transfer: Transferable[]): void;
  addEventListener(type: 'message', listener: (event: { data: SongAnswer }) => void): void;
  addEventListener(type: 'error', listener: () => void): void;
  terminate(): void;
}

export interface StageTablesWorker {
  postMessage(order: StageTableOrder, transfer: Transferable[]): void;
  addEventListener(type: 'message', listener: (event: { data: StageTable }) => void): void;
  terminate(): void;
}

export interface ScriptWorker {
  postMessage(message: ScriptOrder): void;
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void;
  addEventListener(type: 'error', listener: (event: { message?: string }) => void): void;
  terminate(): void;
}

/** Answers with nothing where the platform has no such thread. */
export type StartWorker = <Name extends keyof Workers>(name: Name) => Workers[Name] | undefined;
