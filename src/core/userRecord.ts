import { asRecord, stringFrom, withoutAbsent } from '@/tools/jsonRecord';
import type { User } from './records';

/** Null when the input isn't a user. Takes the backend's records and stored copies alike. */
export function normalizeUser(input: unknown): User | null {
  const record = asRecord(input);
  if (!record) return null;
  const { id, name, email, telegramId, role } = record;
  return withoutAbsent<User>({
    ...record,
    id: typeof id === 'number' ? id : (stringFrom(id) ?? ''),
    name: stringFrom(name),
    email: email === null ? null : stringFrom(email),
    telegramId: telegramId === null ? null : stringFrom(telegramId),
    role: stringFrom(role),
  });
}
