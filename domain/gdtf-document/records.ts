/** One node of a fixture's description. It is never changed: an edit makes new ones on the way to it. */
export interface GdtfNode {
  /** Only within the editor; the file doesn't have it. */
  readonly id: string;
  /** The element's name as written, or "#text", "#comment", "#cdata" or "#instruction". */
  readonly tag: string;
  /** In the order of the file, as text. */
  readonly attrs: Readonly<Record<string, string>>;
  readonly children: readonly GdtfNode[];
  /** Of nodes that are no elements. */
  readonly text?: string;
}

/** A fixture file in the editor. Two documents have in common whatever is alike in both. */
export interface GdtfDocument {
  readonly version: 1;
  readonly root: GdtfNode;
  /** All other files of the archive by their paths, as base64. */
  readonly assets: Readonly<Record<string, string>>;
  readonly fileName: string;
}

/** A document after an edit, and the node to select. */
export interface GdtfEdit {
  document: GdtfDocument;
  id: string;
}

/** What a copied node needs to be pasted elsewhere. */
export interface GdtfClipboard {
  document: GdtfDocument;
  selectedId: string;
}

/** Something that an attribute can name. */
export interface LinkTarget {
  /** What the attribute then holds. */
  value: string;
  id: string;
}

export interface GdtfFinding {
  nodeId: string;
  /** The attribute; empty when the node as a whole is meant. */
  field?: string;
  message: string;
  severity: 'error' | 'warning';
}

export type GdtfFieldType =
  | 'Name'
  | 'String'
  | 'Float'
  | 'Int'
  | 'Integer'
  | 'Uint'
  | 'UInt'
  | 'UInt.UInt'
  | 'GUID'
  | 'Resource'
  | 'Enum'
  | 'Node'
  | 'ColorCIE'
  | 'Array of ColorCIE'
  | 'Array of Float'
  | 'Array of Int'
  | 'Rotation'
  | 'Matrix'
  | 'DMXValue'
  | 'DMXAddress'
  | 'Date'
  | 'Hex'
  | 'Vector3';

export interface GdtfField {
  name: string;
  type: GdtfFieldType;
  /** The help. */
  description: string;
  /** The values to choose from. */
  options?: readonly string[];
}
