import { focusManager } from '@tanstack/react-query';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { setAnalytics } from '@/core/analyticsPort';
import { unregisterPushOnLogout } from '@/messaging/pushToken';
import { appState } from '@/platform/appState';
import { setUnregisterPushOnLogout } from '@/session/services';
import { analyticsService } from '@/telemetry/analyticsService';
import { vpnMachine } from '@/vpn/vpnMachine';

/**
 * Gives the lower floors what they need of the upper ones, before anything uses it. What they need of the session
 * is set in `session/lifecycle.ts`, when the session starts.
 */

setAnalytics(analyticsService);
subscriptionCache.setVpnMachine(vpnMachine);
setUnregisterPushOnLogout(unregisterPushOnLogout);

// Server data is read again on a schedule only while somebody can see it.
focusManager.setEventListener((setFocused) => appState.subscribe((state) => setFocused(state === 'active')));
