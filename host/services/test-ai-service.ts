/*
 * Runs a loopback server that reads a request to its end, notes path, authorization and parsed
 * body in `asked`, and then takes the next entry off `answers`. A test queues its answers, with
 * the two builders or by hand, calls `start` and points its client at `address`, which can be read
 * only while the server listens.
 */
import { once } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';

// For tests: an AI service on this computer. It gives the answers that it was told to, in their order.

interface AskedOfAi {
  path: string;
  authorization: string | undefined;
  body: Record<string, unknown>;
}

export interface AiAnswer {
  status?: number;
  /** Sent as it stands when it is a text. */
  body: unknown;
  /** Milliseconds. */
  after?: number;
}

export const chatAnswer = (content: unknown): AiAnswer => ({
  body: { choices: [{ message: { content: typeof content === 'string' ? content : JSON.stringify(content) } }] },
});

export const artworkAnswer = (...texts: string[]): AiAnswer => ({
  body: {
    status: 'completed',
    output: [{ type: 'reasoning' }, { type: 'message', content: texts.map((text) => ({ type: 'output_text', text })) }],
  },
});

export class TestAiService {
  readonly asked: AskedOfAi[] = [];
  answers: AiAnswer[] = [];
  private readonly server: http.Server;

  /** With a certificate it answers over HTTPS. */
  constructor(private readonly certificate?: { key: string; cert: string }) {
    const answer: http.RequestListener = (request, response) => void this.answer(request, response);
    this.server = certificate ? https.createServer(certificate, answer) : http.createServer(answer);
  }

  /**
   * Port 0 lets the system pick a free one, and `address` reads it back.
   */
  async start(port = 0): Promise<this> {
    await once(this.server.listen(port, '127.0.0.1'), 'listening');
    return this;
  }

  get address(): string {
    return `${this.certificate ? 'https' : 'http'}://127.0.0.1:${(this.server.address() as AddressInfo).port}/v1`;
  }

  close(): void {
    // `close` alone lets active connections go on, so they are cut too, even one whose answer is
    // still being held back by `after`.
    this.server.close().closeAllConnections();
  }

  private async answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    let text = '';
    for await (const piece of request) text += piece;
    this.asked.push({
      path: request.url ?? '',
      authorization: request.headers.authorization,
      body: JSON.parse(text || '{}'),
    });
    // Each request uses up one answer. With none left the reply is 500 with `{}`, while a queued
    // answer without a status goes out as 200.
    const { status = 200, body, after = 0 } = this.answers.shift() ?? { status: 500, body: {} };
    await new Promise((resolve) => setTimeout(resolve, after));
    response
      .writeHead(status, { 'Content-Type': 'application/json' })
      .end(typeof body === 'string' ? body : JSON.stringify(body));
  }
}
