/** The fixture types arrive in pieces, as `writeSharingTexts` makes them, and are written when all are there. */
export type GdtfWriterRequest = Uint8Array<ArrayBuffer> | 'write';

export type GdtfWriterReply = { archive: Uint8Array<ArrayBuffer>; error?: undefined } | { error: string };
