import type { TunnelReading } from './types';

/** A single reading without a tunnel may fall into a move to another server. */
const LOST_AFTER_READINGS = 2;
const LOST_AFTER_SILENT_READINGS = 5;

/** Tells from what the native side says of a tunnel that was up whether it is gone without a word. */
export class LossDetector {
  private readingsWithoutTunnel = 0;
  /** Null as long as the native side has never answered. */
  private silentReadings: number | null = null;

  /** For a tunnel that has just come up. */
  beginAnew(): void {
    this.readingsWithoutTunnel = 0;
    this.silentReadings &&= 0;
  }

  /** A module that never tells its state may run a good tunnel. One that falls silent has died, tunnel and all. */
  isLostBy(read: Pick<TunnelReading, 'isConnected'> | null): boolean {
    if (read) {
      this.silentReadings = 0;
      this.readingsWithoutTunnel = read.isConnected ? 0 : this.readingsWithoutTunnel + 1;
      return this.readingsWithoutTunnel >= LOST_AFTER_READINGS;
    }
    if (this.silentReadings === null) return false;
    this.silentReadings += 1;
    if (this.silentReadings < LOST_AFTER_SILENT_READINGS) return false;
    this.silentReadings = null;
    return true;
  }
}
