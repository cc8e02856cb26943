import { shouldShowGuestTrialUi } from '@/core/subscription';
import { isPlaceholderSubscription, isPlaceholderUser } from '@/session/placeholders';
import { useAuth } from '@/session/useAuth';

/** The account as its tab shows it, without the values that only stand in until the account is known. */
export function useShownAccount() {
  const { userRole, subscriptionOwner, isGuestMode, ...auth } = useAuth();
  const user = auth.user && !isPlaceholderUser(auth.user) ? auth.user : null;
  const subscription =
    auth.subscription && !isPlaceholderSubscription(auth.subscription) ? auth.subscription : null;
  return {
    id: user?.id ?? user?.telegramId,
    user,
    subscription,
    userRole,
    subscriptionOwner,
    isOwner: userRole === 'owner',
    isMember: userRole === 'child',
    isGuestView: isGuestMode || shouldShowGuestTrialUi(user, subscription),
    isFreeTier: subscription?.status === 'free',
  };
}

export type ShownAccount = ReturnType<typeof useShownAccount>;
