import { focusManager } from '@tanstack/react-query';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { unregisterPushOnLogout } from '@/messaging/pushToken';
import { appState } from '@/platform/appState';
import { setUnregisterPushOnLogout } from '@/session/pushRegistration';
import { vpnMachine } from '@/vpn/vpnMachine';

/** Joins the long-lived objects that need each other, before anything uses them. */

subscriptionCache.vpnMachine = vpnMachine;
setUnregisterPushOnLogout(unregisterPushOnLogout);

// Server data is read again on a schedule only while somebody can see it.
focusManager.setEventListener((setFocused) => appState.subscribe((state) => setFocused(state === 'active')));
