import { normalizeRole } from '@/api/accountRecords';
import type { SessionRole } from '@/core/records';
import type { SessionPermissions } from './types';

const OWNER: SessionPermissions = { canInvite: true, canRenameAnyDevice: true, canDeleteAnyDevice: true };
const OTHERS: SessionPermissions = { canInvite: false, canRenameAnyDevice: false, canDeleteAnyDevice: false };

export function permissionsOf(role: SessionRole): SessionPermissions {
  return role === 'owner' ? OWNER : OTHERS;
}

/** The role under which a session is entered. */
export function entryRole(role: string | null | undefined, guestMode: boolean): SessionRole {
  return guestMode ? 'guest' : normalizeRole(role);
}

/** Whether the session is shown as an anonymous guest. */
export function resolveGuestUi(role: SessionRole, guestMode = false): boolean {
  return role === 'guest' || (role === 'unknown' && guestMode);
}
