/*
 * Checks values of unknown shape, such as server answers, a wanted unlink and the stored journal
 * text, and builds new objects that hold just the known fields. A broken rule ends in a failure,
 * not in a partial result. An answer passes successData first, then the reader of its content.
 * Stored text ends in readIntent, which holds payload and receipt to the same rules as live ones.
 */
import { asRecord } from '@/tools/jsonRecord';
import { fail, isJournalOf, isOperationKey, isRevision, isUuid } from '@/core/operationRules';
import type { OperationScope } from '@/core/records';

export interface IdentityUnlinkPayload {
  identity_id: string;
  /** The revision of the list that the owner saw. */
  expected_revision: string;
}

export interface IdentityUnlinkReceipt {
  operation_id: string;
  status: 'succeeded';
  unlinked_identity_id: string;
  revision: string;
}

/**
 * A submit leads from prepared or rejected to sending, then to succeeded, rejected or unknown. The
 * journal can put sending or unknown back to prepared, to repeat the request under the same key.
 */
const STATES = ['prepared', 'sending', 'unknown', 'rejected', 'succeeded'] as const;

export interface IdentityIntent {
  key: string;
  payload: IdentityUnlinkPayload;
  state: (typeof STATES)[number];
  /**
   * Saved as true before the request goes out and kept for the life of the key, so a prepared
   * intent can carry true once a retry was allowed.
   */
  hasBeenSent: boolean;
  receipt?: IdentityUnlinkReceipt;
}

const PROVIDERS = ['email', 'telegram', 'apple'] as const;

export interface Identity {
  identity_id: string;
  provider: (typeof PROVIDERS)[number];
  label: string;
  can_unlink: boolean;
}

export interface IdentityInventory {
  identities: Identity[];
  revision: string;
}

const INVALID = 'invalid_identity_response';
const UNREADABLE = 'operation_journal_unreadable';
const MOST_IDENTITIES = 20;

export function identityPayload(value: unknown): IdentityUnlinkPayload {
  const payload = asRecord(value) ?? fail(INVALID);
  const { identity_id, expected_revision } = payload;
  const isExact = Object.keys(payload).sort().join('|') === 'expected_revision|identity_id';
  if (!isExact || !isIdentityId(identity_id) || !isRevision(expected_revision)) fail(INVALID);
  // The fixed field order matters: prepare compares the stored and the wanted payload by their
  // JSON text, and both come through here.
  return { identity_id, expected_revision };
}

/** The proof that exactly this unlink happened. */
export function identityReceipt(value: unknown, payload: IdentityUnlinkPayload): IdentityUnlinkReceipt {
  const { operation_id, status, unlinked_identity_id, revision } = asRecord(value) ?? fail(INVALID);
  // An unchanged revision proves nothing: a receipt counts if the list has moved on from the one
  // the owner saw.
  const isProof =
    status === 'succeeded' &&
    unlinked_identity_id === payload.identity_id &&
    revision !== payload.expected_revision;
  if (!isProof || !isUuid(operation_id) || !isRevision(revision)) fail(INVALID);
  return {
    operation_id: operation_id.toLowerCase(),
    status,
    unlinked_identity_id: payload.identity_id,
    revision,
  };
}

/** Takes the whole answer. One wrong entry rejects the list: an unlink would be decided by what is left. */
export function identityInventory(answer: unknown): IdentityInventory {
  const data = successData(answer);
  const { identities: list, revision } = data;
  if (!Array.isArray(list) || list.length > MOST_IDENTITIES || !isRevision(revision)) fail(INVALID);
  const identities = list.map(readIdentity);
  if (new Set(identities.map(({ identity_id }) => identity_id)).size < identities.length) fail(INVALID);
  return { identities, revision };
}

export function successData(answer: unknown) {
  const envelope = asRecord(answer);
  return (envelope?.success === true && asRecord(envelope.data)) || fail(INVALID);
}

/** One broken rule makes the record unreadable: a repaired one could repeat or forget an unlink. */
export function readIdentityIntent(text: string, scope: OperationScope): IdentityIntent | null {
  try {
    const record = asRecord(JSON.parse(text));
    if (!isJournalOf(record, scope)) fail(UNREADABLE);
    return record.intent === null ? null : readIntent(record.intent);
  } catch {
    // Failures of the payload and receipt checks arrive here as INVALID and leave as UNREADABLE,
    // so a bad record isn't taken for a bad answer.
    fail(UNREADABLE);
  }
}

function readIntent(value: unknown): IdentityIntent {
  const intent = asRecord(value) ?? fail(UNREADABLE);
  const { key, hasBeenSent } = intent;
  const state = STATES.find((one) => one === intent.state) ?? fail(UNREADABLE);
  const payload = identityPayload(intent.payload);
  const receipt = intent.receipt ? identityReceipt(intent.receipt, payload) : undefined;
  // State unknown with hasBeenSent false fails, while prepared with true passes. A receipt must be
  // present exactly when the state is succeeded.
  const isValid =
    isOperationKey(key) &&
    typeof hasBeenSent === 'boolean' &&
    (hasBeenSent || state === 'prepared') &&
    (receipt !== undefined) === (state === 'succeeded');
  if (!isValid) fail(UNREADABLE);
  return { key, payload, state, hasBeenSent, ...(receipt && { receipt }) };
}

function readIdentity(value: unknown): Identity {
  const { identity_id, provider: name, label, can_unlink } = asRecord(value) ?? fail(INVALID);
  const provider = PROVIDERS.find((one) => one === name) ?? fail(INVALID);
  // The id has to agree with the provider: 'apple:12' passes for apple and fails for email.
  const isValid =
    isIdentityId(identity_id) &&
    identity_id.split(':')[0] === provider &&
    isLabel(label) &&
    typeof can_unlink === 'boolean';
  if (!isValid) fail(INVALID);
  return { identity_id, provider, label, can_unlink };
}

function isIdentityId(value: unknown): value is string {
  return typeof value === 'string' && /^(?:email|telegram|apple:[1-9][0-9]{0,18})$/.test(value);
}

/**
 * The limit counts UTF-16 units, so an emoji often takes two of the 320. Empty text, tabs and line
 * breaks fail.
 */
function isLabel(value: unknown): value is string {
  return typeof value === 'string' && /^[^\u0000-\u001f]{1,320}$/.test(value);
}
