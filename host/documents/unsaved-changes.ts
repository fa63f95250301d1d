/** The host's one flag for changes that are in no file yet, as the windows report them. */
export class UnsavedChanges {
  private changed = false;
  private reports = 0;

  get exist(): boolean {
    return this.changed;
  }

  report(changed: boolean): void {
    this.changed = changed;
    if (changed) this.reports += 1;
  }

  clear(): void {
    this.changed = false;
  }

  /** Answers a function that clears the flag, unless more changes were reported since now. */
  clearLater(): () => void {
    const reports = this.reports;
    return () => {
      if (this.reports === reports) this.changed = false;
    };
  }
}
