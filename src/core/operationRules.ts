import type { JsonRecord } from '@/tools/jsonRecord';
import type { OperationScope } from './records';

/** The failure of every protected account operation; the message is the code. */
export class AccessOperationError extends Error {
  constructor(readonly code: string) {
    super(code);
    this.name = 'AccessOperationError';
  }
}

export function fail(code: string): never {
  throw new AccessOperationError(code);
}

/** Whether the same owner is still signed in and may manage the account. */
export function isSameScope(scope: OperationScope | null, now: OperationScope | null): boolean {
  return (
    scope !== null &&
    now?.canManage === true &&
    now.ownerId === scope.ownerId &&
    now.installationId === scope.installationId &&
    now.epoch === scope.epoch
  );
}

/** Whether a stored journal is of this version, and of this owner on this installation. */
export function isJournalOf(record: JsonRecord | null, scope: OperationScope): record is JsonRecord {
  return (
    record?.version === 1 &&
    record.ownerId === scope.ownerId &&
    record.installationId === scope.installationId
  );
}

/** What a journal hands out can be changed without changing the journal. */
export function copyOf<T>(value: T): T {
  return value === undefined ? value : JSON.parse(JSON.stringify(value));
}

const matches =
  (pattern: RegExp) =>
  (value: unknown): value is string =>
    typeof value === 'string' && pattern.test(value);

export const isUuid = matches(/^[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}$/i);
/** Ids of owners and accesses. */
export const isNumericId = matches(/^[1-9][0-9]{0,18}$/);
export const isOperationKey = matches(/^[!-~]{16,255}$/);
export const isRevision = matches(/^[0-9a-f]{64}$/);
export const isActionProof = matches(/^[A-Za-z0-9_-]{32,128}$/);
