import { focusManager } from '@tanstack/react-query';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { appState } from '@/platform/appState';
import { vpnMachine } from '@/vpn/vpnMachine';

/** Joins the long-lived objects that need each other, before anything uses them. */

subscriptionCache.vpnMachine = vpnMachine;

// Server data is read again on a schedule only while somebody can see it.
focusManager.setEventListener((setFocused) => appState.subscribe((state) => setFocused(state === 'active')));
