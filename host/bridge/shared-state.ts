import { isRecord } from '../../domain/core/maps';
import type { Documents } from '../documents/document-thread';
import { JsonBytes } from '../shell/json-bytes';
import type { ShellWindow } from '../shell/types';
import { events, type SharedStateOnTheWire } from './channels';
import { asJson, type RequestHandlers } from './requests';

type Fields = Record<string, JsonBytes>;

/** Updates weigh little beside a show, but they come all night. */
const MERGE_FROM_BYTES = 4 * 1024 * 1024;

/**
 * What all windows share: the host keeps the latest of it for windows that open later, and forwards every change to the
 * others as it came. It never reads a show: what came after the last whole one lies beside it, until there is so much
 * that the document thread makes one of both.
 */
export class SharedState {
  private revision = 0;
  private fields: Fields | null = null;
  private later: Fields[] = [];
  private showId: string | undefined;
  private laterBytes = 0;
  private merging = false;
  /** The name of the show, as far as the host was told. */
  showName = '';

  constructor(
    private readonly windows: () => Iterable<ShellWindow>,
    private readonly documents: Pick<Documents, 'mergeSharedShow'>,
  ) {}

  get() {
    return { revision: this.revision, state: this.fields && { fields: this.fields, later: this.later } };
  }

  publish(sender: ShellWindow, patch: unknown) {
    if (!isRecord(patch) || !isRecord(patch.fields)) return { ok: false as const, revision: this.revision };
    const { showId, showName } = patch as unknown as SharedStateOnTheWire;
    const fields: Fields = Object.fromEntries(
      Object.entries(patch.fields).map(([field, value]) => [field, asJson(value)]),
    );
    this.store(fields, showId, showName);
    this.revision += 1;
    const update = { revision: this.revision, state: fields };
    for (const window of this.windows()) {
      if (window !== sender && !window.closed) window.send(events.onSharedAppState.channel, update);
    }
    return { ok: true as const, revision: this.revision };
  }

  private store({ ...fields }: Fields, showId?: string, showName?: string): void {
    const { showPatch, showChange } = fields;
    const stored: Fields = { ...this.fields };
    if (stored.show && this.showId === showId) {
      if (showPatch) {
        // Each patch holds the same fields whole, so it replaces the one before.
        if (this.later.at(-1)?.showPatch) this.laterBytes -= weigh(this.later.pop());
        this.add({ showPatch });
        delete stored.showPatch;
        delete fields.showPatch;
      }
      if (showChange) {
        if (stored.rigDrawings) this.add({ rigDrawings: stored.rigDrawings });
        delete stored.rigDrawings;
        this.add({ showChange });
      }
    }
    // It says nothing without the show that it belongs to, and neither does the path that comes with it.
    if (showChange && this.showId !== showId && !fields.show) delete fields.currentShowPath;
    delete fields.showChange;

    if (fields.show) {
      this.showId = showId;
      this.showName = showName ?? '';
      this.later = [];
      this.laterBytes = 0;
      delete stored.rigDrawings;
    }
    this.fields = { ...stored, ...fields };
    this.mergeWhenHeavy();
  }

  private add(update: Fields): void {
    this.later.push(update);
    this.laterBytes += weigh(update);
  }

  private async mergeWhenHeavy(): Promise<void> {
    const show = this.fields?.show;
    if (!show || this.merging || this.laterBytes < Math.max(MERGE_FROM_BYTES, show.bytes.length / 8)) return;
    this.merging = true;
    const later = [...this.later];
    try {
      // Copies, because windows may still be receiving the originals.
      const updates = await Promise.all(later.map(copyFields));
      const answer = await this.documents.mergeSharedShow(await copy(show.bytes), updates);
      if (this.fields?.show !== show) return;
      this.fields = { ...this.fields, show: new JsonBytes(answer.show) };
      const merged = new Set(later);
      this.later = this.later.filter((update) => !merged.has(update));
      this.laterBytes = this.later.reduce((sum, update) => sum + weigh(update), 0);
    } catch (error) {
      console.warn('Could not merge the shared show:', error);
      // Tried again when as much has come once more.
      this.laterBytes = 0;
    } finally {
      this.merging = false;
    }
  }
}

export function sharedStateRequests(state: SharedState) {
  return {
    // Both sides of these two carry the fields unread, so the page's own types say nothing here.
    getSharedAppState: () => state.get() as never,
    publishSharedAppState: {
      refused: () => ({ revision: state.get().revision }),
      serve: (sender, patch) => state.publish(sender, patch),
    },
  } satisfies Partial<RequestHandlers>;
}

function weigh(update: Fields = {}): number {
  return Object.values(update).reduce((sum, { bytes }) => sum + bytes.length, 0);
}

async function copyFields(fields: Fields): Promise<Record<string, Uint8Array>> {
  const copies = Object.entries(fields).map(async ([field, { bytes }]) => [field, await copy(bytes)] as const);
  return Object.fromEntries(await Promise.all(copies));
}

/** In pieces, so that the output is never late. */
async function copy(bytes: Uint8Array): Promise<Uint8Array> {
  const piece = 1024 * 1024;
  const result = new Uint8Array(bytes.length);
  for (let start = 0; start < bytes.length; start += piece) {
    result.set(bytes.subarray(start, start + piece), start);
    await new Promise((resolve) => setImmediate(resolve));
  }
  return result;
}
