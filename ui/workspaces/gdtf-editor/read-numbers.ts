/** All numbers of a text, whatever stands between them: files write lists in many ways. */
export const readNumbers = (text: string): number[] => numberTexts(text).map(Number);

/** The same as they are written. */
export const numberTexts = (text: string): string[] => text.match(/[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?/gi) ?? [];
