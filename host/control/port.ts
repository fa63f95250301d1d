import { clampNumber } from '../../domain/core/numbers';
import { roundOr } from '../../domain/core/read';
import { messageOf } from '../../domain/core/text';
import { errorCode } from '../files';

/** A port that needs no rights of the system. The operator names it; only a settings file can leave it open. */
export function portOr(value: unknown, fallback: number): number {
  return clampNumber(roundOr(value, fallback), 1024, 65535);
}

/** Why nothing can be received there. Two programs on one port is the one failure that an operator can mend. */
export function explainPort(error: unknown): string {
  if (errorCode(error) !== 'EADDRINUSE') return messageOf(error);
  return `Port ${(error as { port?: number }).port} is used by another program or service. Choose another port.`;
}
