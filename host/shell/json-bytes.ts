import { decodeJson } from '../../domain/core/json';
/**
 * A record that the host passes on without reading it: a show on its way between a page, a worker and a file. Parsing
 * one takes longer than the gap between two frames of light.
 */
export class JsonBytes {
  constructor(readonly bytes: Uint8Array) {}

  static of(value: unknown): JsonBytes {
    return new JsonBytes(new TextEncoder().encode(JSON.stringify(value) ?? 'null'));
  }

  /** Only for what is known to be small, or in a worker. */
  parse(): unknown {
    return decodeJson(this.bytes);
  }
}
