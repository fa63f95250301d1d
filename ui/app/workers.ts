import type { SongAnswer, SongOrder } from '../../domain/audio/song-messages';
import type { TempoAnswer, TempoOrder } from '../../domain/audio/tempo';
import type { Thread } from '../../domain/core/thread';
import type { OutputWorker } from '../../domain/engine-worker/client';
import type { EncodedFile } from '../../domain/gdtf/archive';
import type { GdtfReaderReply } from '../../domain/gdtf/reader-messages';
import type { GdtfWriterReply, GdtfWriterRequest } from '../../domain/gdtf/writer-messages';
import type { ScriptOrder } from '../../domain/macros/script-messages';
import type { MvrReaderReply, MvrWriterReply, MvrWriterRequest } from '../../domain/mvr/messages';
import type { SenderMessage, SenderReport } from '../../domain/output/sender-messages';
import type { RemoteStateOrder } from '../../domain/remote/state/orders';
import type {
  PictureReply,
  PictureStrip,
  RigDrawingReply,
  RigDrawingRequest,
} from '../../domain/rig-drawings/messages';
import type { ShowWriterReply, ShowWriterRequest } from '../../domain/show-file/written-show';
import type { ModelReaderReply } from '../../domain/stage/model-asset';
import type { StageTable, StageTableOrder } from '../../domain/visualiser/stage-tables';

/** The background threads of a window, each by the name of its file in `workers/`: what it is told, and what it says. */
export interface Workers {
  /** Makes shows into bytes. Without it the page does that. */
  'show-writer': Thread<ShowWriterRequest | { type: 'connect' }, ShowWriterReply>;
  /** Calculates the light. Without it the page does that. */
  'output-engine': OutputWorker;
  /** Sends the light. */
  'dmx-sender': Thread<SenderMessage, SenderReport>;
  /** Reads fixture files. Without it the page does that. */
  'gdtf-reader': Thread<File | EncodedFile, GdtfReaderReply>;
  /** Writes them. Without it the page does that. */
  'gdtf-writer': Thread<GdtfWriterRequest, GdtfWriterReply>;
  /** Runs the script of one macro, shut off from everything. What it says may be anything. */
  'macro-script': Thread<ScriptOrder, unknown>;
  /** Reads 3D models, and converts them. Without it the page reads those that need no converting. */
  'model-reader': Thread<File, ModelReaderReply>;
  /** Reads and writes scene files. Without them the page does that. */
  'mvr-reader': Thread<File, MvrReaderReply>;
  'mvr-writer': Thread<MvrWriterRequest, MvrWriterReply>;
  /** Takes one PDF document apart. */
  'pdf-reader': Worker;
  /** Finds the beats of music. */
  'tempo-detector': Thread<TempoOrder, TempoAnswer>;
  /** Draws the wave of one song and finds its beats. */
  'song-reader': Thread<SongOrder, SongAnswer>;
  /** Draws the sheets that the crew builds from. Without it the page does that. */
  'rig-drawings': Thread<RigDrawingRequest, RigDrawingReply>;
  /** Writes one large picture. */
  'picture-writer': Thread<PictureStrip<ImageBitmap>, PictureReply>;
  /** Gobos and shadows for one 3D view. Without it the page does that. */
  'stage-tables': Thread<StageTableOrder, StageTable>;
  /**
   * Writes what phones see of the show. Without it the page does that. One answer for each order, once the host has what
   * was written.
   */
  'remote-state': Thread<RemoteStateOrder | { type: 'connect'; channel: string }, { error?: string }>;
}

/** Answers with nothing where the platform has no such thread. */
export type StartWorker = <Name extends keyof Workers>(name: Name) => Workers[Name] | undefined;

/** Whoever needs a worker knows what to do without; why it failed is said here. */
export function warnOfFailures(start: StartWorker): StartWorker {
  return (name) => {
    const worker = start(name);
    const thread: Thread<never, unknown> | undefined = worker;
    thread?.addEventListener('error', ({ message }) => console.warn(`The worker "${name}" has failed:`, message));
    return worker;
  };
}

/** Asks a worker that does one thing and then ends. `take` gets everything that it says. */
export async function answerOf<Answer, Result>(
  worker: Thread<never, Answer>,
  failure: string,
  take: (answer: Answer, resolve: (result: Result) => void, reject: (error: Error) => void) => void,
  ask: () => unknown,
): Promise<Result> {
  try {
    const result = new Promise<Result>((resolve, reject) => {
      worker.addEventListener('message', ({ data }) => take(data, resolve, reject));
      worker.addEventListener('error', () => reject(new Error(failure)));
    });
    return (await Promise.all([result, ask()]))[0];
  } finally {
    // It holds the whole file, unpacked.
    worker.terminate();
  }
}
