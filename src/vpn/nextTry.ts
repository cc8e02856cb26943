import { appLog } from '@/core/appLog';
import type { Location } from '@/core/records';
import { whenOnline } from '@/core/reachability';
import { appState } from '@/platform/appState';
import { inTime } from '@/platform/appState/inTime';
import { HiddenTries } from './hiddenTries';
import { watchServers } from './locations';
import { retryDelayMs } from './rules';
import type { RetryConfig } from './types';

interface Machine {
  /** Connects to the location, or to the best one. */
  connect(location: Location | null): void;
  /** The next try has moved, or there is none any more. */
  tell(): void;
}

interface PlannedTry {
  at: number;
  location: Location | null;
  callOff(): void;
}

const isInFront = () => appState.current() === 'active';

/**
 * When the connection is tried again. In front of the user that is a few times, after growing pauses; out of sight it
 * goes on for as long as it takes. Whether it is tried at all, the machine decides.
 */
export class NextTry {
  private planned: PlannedTry | null = null;
  /** The user has asked for another try, which comes after a pause as well. */
  private asked: { at: number; end(): void } | null = null;
  /** Since the last tunnel, or since the user was last away. */
  private triesInFront = 0;
  private readonly hiddenTries = new HiddenTries();
  /** The catalogue has come to other servers since the last try chose one. */
  private hasOtherServers = () => false;

  constructor(
    private readonly config: RetryConfig,
    private readonly machine: Machine,
  ) {}

  /** The time of the next try; null when there is none. */
  get at(): number | null {
    return this.planned?.at ?? this.asked?.at ?? null;
  }

  get isPlanned(): boolean {
    return this.planned !== null;
  }

  /** The user has seen enough tries fail. */
  get isExhausted(): boolean {
    return isInFront() && this.triesInFront >= this.config.maxAttempts;
  }

  plan(location: Location | null): void {
    this.callOff();
    this.planned = isInFront() ? this.inFront(location) : this.outOfSight(location);
    this.machine.tell();
  }

  private inFront(location: Location | null): PlannedTry {
    this.hiddenTries.forget();
    this.triesInFront += 1;
    const ms = retryDelayMs(this.config, this.triesInFront);
    const count = `${this.triesInFront}/${this.config.maxAttempts}`;
    appLog.info('vpn', `reconnect scheduled attempt=${count} in=${ms}ms target=${location?.id ?? 'auto'}`);
    const planned = { at: Date.now() + ms, location, callOff: () => {} };
    planned.callOff = inTime(ms, () => {
      // Without a network every try would fail, so that the next one waits for it.
      planned.callOff = whenOnline(() => this.machine.connect(location));
    });
    return planned;
  }

  private outOfSight(location: Location | null): PlannedTry {
    appLog.info('vpn', `reconnect out of sight target=${location?.id ?? 'auto'}`);
    // Whoever comes back to the application gets all of the usual tries.
    this.triesInFront = 0;
    const callOff = this.hiddenTries.next(() => this.machine.connect(location));
    return { at: Date.now(), location, callOff };
  }

  callOff(): void {
    if (!this.planned) return;
    this.planned.callOff();
    this.planned = null;
    this.machine.tell();
  }

  /** A server is about to be chosen. */
  noteChoice(): void {
    this.hasOtherServers = watchServers();
  }

  /** Where the service has moved its servers, the next try needs no pause. */
  hurryToOtherServers(): void {
    if (!this.planned || !this.hasOtherServers()) return;
    this.hasOtherServers = () => false;
    this.planned.callOff();
    this.machine.connect(this.planned.location);
  }

  /** Resolves when the try that the user has asked for may begin, or was called off. */
  pauseBeforeAsked(attempts: number): Promise<void> {
    this.callOffAsked();
    const ms = retryDelayMs(this.config, attempts);
    return new Promise((resolve) => {
      const callOff = inTime(ms, resolve);
      const end = () => {
        callOff();
        resolve();
      };
      this.asked = { at: Date.now() + ms, end };
      this.machine.tell();
    });
  }

  callOffAsked(): void {
    const { asked } = this;
    if (!asked) return;
    this.asked = null;
    asked.end();
    this.machine.tell();
  }

  /** The next failure is the first one again. */
  countAnew(): void {
    this.triesInFront = 0;
  }

  /** The tunnel is up, which the machine tells by itself. */
  noteTunnel(): void {
    this.planned?.callOff();
    this.planned = null;
    this.countAnew();
  }

  /** A tunnel that held is gone. */
  noteStableTunnel(): void {
    this.hiddenTries.forget();
  }

  /** Nobody wants to be connected any more. */
  end(): void {
    this.callOff();
    this.callOffAsked();
    this.countAnew();
    this.hiddenTries.forget();
  }
}
