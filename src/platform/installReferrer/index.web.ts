/*
 * Exports the simulated referrer and, on import, puts its controls within reach through `world`.
 */
import { simulatedTelemetry } from '../simulated/telemetry';
import { world } from '../simulated/world';
import type { InstallReferrer } from './types';

world.controls.installReferrer = simulatedTelemetry.referrer;

export const installReferrer: InstallReferrer = simulatedTelemetry.installReferrer;
