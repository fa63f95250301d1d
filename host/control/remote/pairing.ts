import { randomInt } from 'node:crypto';
import { toText } from '../../../domain/core/text';
import { isSameSecret, randomToken } from './devices';

const VALID_FOR = 5 * 60 * 1000;

/** What lets one new phone in: the token of a link, or six digits. */
export class Pairing {
  token = '';
  code = '';
  expiresAt = 0;

  constructor() {
    this.renew();
  }

  renew(): void {
    this.token = randomToken(12);
    this.code = String(randomInt(100_000, 1_000_000));
    this.expiresAt = Date.now() + VALID_FOR;
  }

  renewWhenExpired(): void {
    if (this.isExpired()) this.renew();
  }

  allows(token: unknown, code: unknown): boolean {
    if (this.isExpired()) return false;
    return isSameSecret(toText(token), this.token) || isSameSecret(toText(code), this.code);
  }

  private isExpired(): boolean {
    return Date.now() > this.expiresAt;
  }
}
