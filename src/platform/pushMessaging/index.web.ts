/*
 * Serves the simulated push service to browsers and keeps its token and permission in
 * `localStorage`, so they outlast a reload.
 */
import { simulatedPush } from '../simulated/push';
import { clientName } from '../web/client';
import type { PushMessaging } from './types';

export type { PushData } from './types';

const KEPT = `corvath-${clientName()}:push`;

simulatedPush.keepIn({
  load: () => localStorage.getItem(KEPT),
  save: (text) => localStorage.setItem(KEPT, text),
});

export const pushMessaging: PushMessaging = simulatedPush.messaging;
