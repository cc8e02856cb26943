import { useAuth } from './useAuth';

/** Tells accounts apart: the service writes the same id as a number here and as a text there. */
export function useAccountId(): string | undefined {
  const { user } = useAuth();
  return user ? String(user.id) : undefined;
}
