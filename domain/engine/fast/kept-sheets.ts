interface KeptSheet {
  dependsOn: readonly unknown[];
  /** A sheet, or its parts. */
  made: unknown;
  isUsed: boolean;
}

/** The sheets of what plays now, each with everything that it was made from. */
export class KeptSheets {
  private readonly sheets = new Map<string, KeptSheet>();

  /** The sheet of that name, made anew when anything that it depends on is another one. */
  keep<Made>(name: string, dependsOn: readonly unknown[], make: () => Made): Made {
    let kept = this.sheets.get(name);
    if (!kept || !isSame(kept.dependsOn, dependsOn)) {
      kept = { dependsOn, made: make(), isUsed: true };
      this.sheets.set(name, kept);
    }
    kept.isUsed = true;
    return kept.made as Made;
  }

  /** A sheet of a large rig takes a megabyte: those that nothing has asked for since the last time go. */
  dropUnused(): void {
    for (const [name, kept] of this.sheets) {
      if (!kept.isUsed) this.sheets.delete(name);
      kept.isUsed = false;
    }
  }

  copy(): KeptSheets {
    const copy = new KeptSheets();
    for (const [name, kept] of this.sheets) copy.sheets.set(name, { ...kept });
    return copy;
  }
}

export function isSame(before: readonly unknown[], after: readonly unknown[]): boolean {
  return before.length === after.length && before.every((value, place) => value === after[place]);
}
