/*
 * Routes analytics in the browser to the simulated telemetry, and hangs its controls on the
 * simulated world.
 */
import { simulatedTelemetry } from '../simulated/telemetry';
import { world } from '../simulated/world';
import type { AnalyticsSdk } from './types';

world.controls.analyticsSdk = simulatedTelemetry.analytics;

export const analyticsSdk: AnalyticsSdk = simulatedTelemetry.analyticsSdk;
