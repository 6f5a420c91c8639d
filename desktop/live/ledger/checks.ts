import { isLedgerId } from '../checks.ts';

export type LedgerErrorCode = 'GIFT_LEDGER_INPUT' | 'GIFT_LEDGER_STATE' | 'GIFT_LEDGER_SCHEMA' | 'GIFT_LEDGER_DAMAGED';

/** A refusal of the gift ledger; the message is the sentence that the user reads. */
export class LedgerError extends Error {
  readonly code: LedgerErrorCode;

  constructor(code: LedgerErrorCode, message: string, options?: ErrorOptions) {
    super(message, options);
    this.name = 'LedgerError';
    this.code = code;
  }
}

/** Refuses an argument that fails its check. */
export function refuseInput(message: string): never {
  throw new LedgerError('GIFT_LEDGER_INPUT', message);
}

/** Refuses an operation that doesn't fit what the ledger holds now. */
export function refuseState(message: string): never {
  throw new LedgerError('GIFT_LEDGER_STATE', message);
}

/** A whole number from 0 that JavaScript holds exactly. */
export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}

export function checkActor(actor: unknown): string {
  return isLedgerId(actor) ? actor : refuseInput('Thiếu người thao tác.');
}

/** The reason without white space at its ends. The limit of 500 characters counts the text as it was given. */
export function checkReason(reason: unknown): string {
  if (typeof reason !== 'string' || reason.length > 500 || !reason.trim()) refuseInput('Cần ghi lý do chỉnh sửa.');
  return reason.trim();
}
