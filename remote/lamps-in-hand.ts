/** Notices when others take all lamps out of this phone's hand: it has chosen some, or touched the page that shows them. */
export class LampsInHand {
  private areShown = false;
  private areHeld = false;

  touch(): void {
    this.areHeld ||= this.areShown;
  }

  /** What the page shows from now on. True while it shows none because others have emptied the hand. */
  areTaken(areShown: boolean, isOwnChoice: boolean): boolean {
    const areNew = areShown && !this.areShown;
    if (areNew || isOwnChoice) this.areHeld = areShown && isOwnChoice;
    this.areShown = areShown;
    return this.areHeld && !areShown;
  }
}
