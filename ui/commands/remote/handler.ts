import { clampPercent, isFiniteNumber } from '../../../domain/core/numbers';
import type { Fields } from '../../../domain/core/read';
import type { MavrinCommandType } from '../../../domain/remote/commands';
import type { App } from '../../app/app';

/** Does what a phone asks for. The fields are as the phone has sent them: what makes no sense is ignored. */
export type CommandHandler = (app: App, fields: Fields, phone: string) => void;

export type CommandHandlers<Type extends MavrinCommandType> = Record<Type, CommandHandler>;

/** The phone's fractions as the desk's percentages. */
export const levelOf = (fraction: unknown): number =>
  clampPercent(isFiniteNumber(fraction) ? fraction * 100 : fraction);

/** Only for a command that names one. */
export const withText =
  (field: string, run: (app: App, text: string, fields: Fields, phone: string) => void): CommandHandler =>
  (app, fields, phone) => {
    const text = fields[field];
    if (typeof text === 'string') run(app, text, fields, phone);
  };
