/**
 * The host's one flag for changes that are in no file yet, as the windows report them. A save leaves it alone: what was
 * changed while a large show was written is not in the file, and only the window knows. It tells so after every save, and
 * until then a quit compares the show with its file.
 */
export class UnsavedChanges {
  private changed = false;
  /** Goes up with every change that a window reports. */
  count = 0;

  get exist(): boolean {
    return this.changed;
  }

  report(changed: boolean): void {
    this.changed = changed;
    if (changed) this.count += 1;
  }

  clear(): void {
    this.changed = false;
  }
}
