import { LossDetector } from './lossDetector';
import { ignoreFailure } from './steps';
import type { TunnelReading } from './types';

const PERIOD_MS = 1000;

interface Machine {
  getStats(): Promise<TunnelReading | null>;
  isConnected(): boolean;
  /** Null when the native side gave no answer. */
  takeReading(reading: TunnelReading | null): void;
  tunnelIsLost(): void;
}

/** Reads the tunnel's counters every second while it is up, and finds out when it is gone without a word. */
export class TunnelWatch {
  private timer: ReturnType<typeof setInterval> | null = null;
  private isReading = false;
  private readonly lossDetector = new LossDetector();

  constructor(private readonly machine: Machine) {}

  start(): void {
    this.lossDetector.beginAnew();
    this.timer = setInterval(() => ignoreFailure(this.look()), PERIOD_MS);
  }

  stop(): void {
    if (this.timer) clearInterval(this.timer);
    this.timer = null;
  }

  /** The native side has said between two readings that there is no tunnel. */
  noteAbsence(): void {
    this.lossDetector.isLostBy({ isConnected: false });
  }

  private async look(): Promise<void> {
    if (this.isReading) return;
    this.isReading = true;
    const reading = await this.machine.getStats().catch(() => null);
    this.isReading = false;
    if (!this.machine.isConnected()) return;
    if (this.lossDetector.isLostBy(reading)) this.machine.tunnelIsLost();
    else if (reading?.isConnected !== false) this.machine.takeReading(reading);
  }
}
