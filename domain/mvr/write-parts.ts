import { bytesToDataUrl, dataUrlToBytes, joinBytes } from '../core/bytes';
import { fillTexts } from '../core/shared-texts';
import type { ExportedShow } from './export-files';
import type { ExportedPart } from './exported-parts';
import { exportMvrFile } from './write';

/** Puts a rig together again that came in parts, and writes it. */
export class ExportedParts {
  private readonly pieces: Uint8Array[] = [];
  private readonly texts: string[] = [];
  /** In the show a short address with the key stands for each. */
  private readonly files = new Map<string, Uint8Array<ArrayBuffer>>();

  add(part: ExportedPart): void {
    if (part instanceof Uint8Array) this.pieces.push(part);
    else this.texts[part.place] = 'file' in part ? `data:${part.type},${this.keep(part.file)}` : part.text;
  }

  /** The same bytes have the same key, whatever type they came with. */
  private keep(file: Uint8Array<ArrayBuffer>): string {
    for (const [key, known] of this.files) {
      if (known.length === file.length && known.every((byte, index) => byte === file[index])) return key;
    }
    const key = `#${this.files.size}`;
    this.files.set(key, file);
    return key;
  }

  private fileOf(address: string) {
    return address.startsWith('data:') ? this.files.get(address.slice(address.indexOf(',') + 1)) : undefined;
  }

  write(): Uint8Array<ArrayBuffer> {
    const show: ExportedShow = fillTexts(JSON.parse(new TextDecoder().decode(joinBytes(this.pieces))), this.texts);
    // A logo and the like are written as they were.
    const { rigDrawings, sceneObjects } = show;
    const whole: ExportedShow = {
      ...{ ...show, rigDrawings: this.withFiles(rigDrawings) },
      sceneObjects: sceneObjects.map((object) =>
        object.properties ? { ...object, properties: this.withFiles(object.properties) } : object,
      ),
    };
    return exportMvrFile(whole, (address) => this.fileOf(address) ?? dataUrlToBytes(address));
  }

  private withFiles<T>(record: T): T {
    return JSON.parse(JSON.stringify(record), (_, value) => {
      const file = typeof value === 'string' ? this.fileOf(value) : undefined;
      return file ? bytesToDataUrl(file, value.slice('data:'.length, value.indexOf(','))) : value;
    });
  }
}
