/*
 * Exports the simulated monitor; merely importing it also hangs its controls on `world`.
 */
import { simulatedTelemetry } from '../simulated/telemetry';
import { world } from '../simulated/world';
import type { ErrorMonitor } from './types';

world.controls.errorMonitor = simulatedTelemetry.monitor;

export const errorMonitor: ErrorMonitor = simulatedTelemetry.errorMonitor;
