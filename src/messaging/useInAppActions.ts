import { useEffect, useRef, useState } from 'react';
import { openExternal } from '@/core/openExternal';
import { canOpenExternalInAppLink } from '@/core/paymentPolicy';
import { storage } from '@/core/storage';
import { i18n } from '@/i18n/i18n';
import { handlePushDeepLink } from '@/navigation/deepLinks';
import { showAlert } from '@/platform/alerts';
import { useInSight } from '@/ui/useInSight';
import { requestEngagement } from './engagementRequests';
import { resolveInAppLink } from './inAppLinks';
import { reportInAppEvent, type InAppAction, type InAppMessage } from './inAppMessages';
import { handlePushNavigationPayload } from './pushNavigation';

/**
 * What the buttons of a message do, however it is drawn. `onFinished` takes it off the screen. That it was
 * shown is reported by itself, as soon as somebody can see it: the service may offer it only once.
 */
export function useInAppActions(message: InAppMessage, onFinished: () => void) {
  const { key } = message;
  const isLeaving = useRef(false);
  const [hasTried, setTried] = useState(false);
  const isInSight = useInSight();
  const shownKey = useRef<string>(undefined);
  useEffect(() => {
    if (!isInSight || shownKey.current === key) return;
    shownKey.current = key;
    void reportInAppEvent(key, 'shown');
  }, [isInSight, key]);

  const finish = (event: 'dismissed' | 'clicked') => {
    void reportInAppEvent(key, event);
    onFinished();
  };

  const leaveFor = async (url: string) => {
    // A second tap during the check below would close the next message too.
    if (isLeaving.current) return;
    isLeaving.current = true;
    setTried(true);
    const isSameSession = storage.sameSession();
    try {
      const isAllowed = await canOpenExternalInAppLink(url);
      if (!isSameSession()) return;
      if (!isAllowed) return showAlert(i18n.t('storekit.checkoutUnavailable'));
      finish('clicked');
      await openExternal(url);
    } catch {
      showAlert(i18n.t('common.error'));
    } finally {
      isLeaving.current = false;
    }
  };

  const { dismissible, primary, secondary } = message.content;
  return {
    /** What covers the application needs a way out, also when a press on its button has led nowhere. */
    mayBeClosed: dismissible || hasTried || !(primary || secondary),
    dismiss: () => finish('dismissed'),
    /** Null is a tap on the message itself. */
    activate(action: InAppAction | null): void {
      const kind = action?.action?.toLowerCase();
      const link = action?.deep_link ?? action?.target;
      const target = link ? resolveInAppLink(link, kind === 'telegram') : null;
      if (target?.kind === 'external') return void leaveFor(target.url);
      if (target) {
        finish('clicked');
        handlePushDeepLink(target.url);
      } else if (action && isScreenName(action, kind)) {
        finish('clicked');
        handlePushNavigationPayload({ screen: action.target });
      } else if (action && !link && action === message.content.secondary) {
        finish('dismissed');
      } else {
        finish('clicked');
        if (!link && message.surveyId) requestEngagement({ kind: 'survey', key: message.surveyId });
      }
    },
  };
}

function isScreenName({ target, deep_link }: InAppAction, kind: string | undefined): boolean {
  return !deep_link && (!kind || kind === 'screen') && /^[A-Za-z]+$/.test(target ?? '');
}
