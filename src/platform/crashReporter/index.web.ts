/*
 * Hands crash reports to the simulated telemetry, and hangs its controls on the simulated world.
 */
import { simulatedTelemetry } from '../simulated/telemetry';
import { world } from '../simulated/world';
import type { CrashReporter } from './types';

world.controls.crashReporter = simulatedTelemetry.crash;

export const crashReporter: CrashReporter = simulatedTelemetry.crashReporter;
