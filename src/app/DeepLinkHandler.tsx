/*
 * Draws nothing and sends links from two sources down one path. Once mounted, it takes the launch
 * link after interactions have settled and subscribes to later links. Both end in an effect event,
 * which sees the current session although the effect itself runs once and never subscribes again.
 */
import { useEffect, useEffectEvent } from 'react';
import { afterInteractions } from '@/tools/afterInteractions';
import { deviceInfo } from '@/platform/deviceInfo';
import { links } from '@/platform/links';
import { useAuth } from '@/session/useAuth';
import { handleDeepLink } from '@/navigation/deepLinks';
import { takePairingLink } from '@/screens/tv/requestedPairing';
import { takeLaunchLink } from './launchLink';

/** Follows the link that started the application and those that reach it later. */
export function DeepLinkHandler() {
  const session = useAuth();
  const follow = useEffectEvent((link: string) => {
    if (!deviceInfo.isTV) takePairingLink(link);
    handleDeepLink(link, session);
  });
  useEffect(() => {
    // Cancelling the launch task can't stop a link that is already being read, so this flag drops
    // one that arrives after unmounting.
    let mounted = true;
    const launch = afterInteractions(() => {
      void takeLaunchLink().then((link) => {
        if (link && mounted) follow(link);
      });
    });
    const unsubscribe = links.subscribe((link) => follow(link));
    return () => {
      mounted = false;
      launch.cancel();
      unsubscribe();
    };
  }, []);
  return null;
}
