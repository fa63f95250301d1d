import type { OscMessage } from '../../bridge/channels';

/** What nobody has asked for within this time would move faders back. */
const PATIENCE_MS = 100;

/** What the engine hears beside the page. It always has some questions open, so that no answer has to wait for one. */
export class HeardMessages {
  private messages: OscMessage[] = [];
  private lastAt = 0;
  private isDue = false;
  private readonly questions: ((messages: OscMessage[]) => void)[] = [];

  add(message: OscMessage): void {
    this.forgetOld();
    this.messages.push(message);
    this.lastAt = performance.now();
    this.answerSoon();
  }

  next(): Promise<OscMessage[]> {
    this.forgetOld();
    if (this.messages.length > 0) this.answerSoon();
    return new Promise((resolve) => this.questions.push(resolve));
  }

  private forgetOld(): void {
    if (performance.now() - this.lastAt > PATIENCE_MS) this.messages = [];
  }

  private answerSoon(): void {
    if (this.isDue) return;
    this.isDue = true;
    // Together with what has come in the same moment.
    setImmediate(() => {
      this.isDue = false;
      const answer = this.questions.shift();
      if (answer) answer(this.messages.splice(0));
    });
  }
}
