import { resolveEngineForUri } from '@/servers/protocols';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { vlessEndpointsEqual } from '@/servers/subscriptionLink';
import { appLog } from '@/core/appLog';
import { emitDiagnosticsEvent } from '@/core/diagnosticsBus';
import { trackVpnConnectedPushEvent } from '@/api/pushEvents';
import type { Location, VlessUriMap } from '@/core/records';
import { isWithinLast } from '@/tools/dates';
import { withTimeout } from '@/tools/withTimeout';
import { appState } from '@/platform/appState';
import { pause } from '@/platform/appState/inTime';
import { untilInFront } from '@/platform/appState/onReturn';
import type { NativeTunnelStatus, VPNStatusEvent } from '@/platform/vpnModule';
import { startActivityHeartbeat } from './activityHeartbeat';
import { resolveConnectFailureMessage } from './connector';
import {
  chooseDestination,
  grantSecondTry,
  keepFirstChoice,
  noteFailure,
  readChoice,
  trust,
} from './destination';
import { isDeviceSlotBlocked, isSlotStillMissing } from './deviceSlot';
import {
  accessNotActiveError,
  cancelledError,
  errorForStoppedConnect,
  normalizeDisconnectCause,
  vpnError,
} from './errors';
import { confirmVpnAccess, readVpnAccess, requestAndroidVpnConsent } from './gates';
import { readCatalogueAnew, resolveLocationForUri } from './locations';
import { isVPNModuleAvailable, isVpnPermissionMissing, readTunnelStatus } from './nativeBridge';
import { NextTry } from './nextTry';
import { refreshPresencePulse } from './presencePulse';
import {
  DEFAULT_RETRY_CONFIG,
  DEFAULT_TIMEOUTS,
  INITIAL_CONTEXT,
  NO_STATS,
  OWN_DISCONNECT_ECHO_MS,
  VALID_TRANSITIONS,
} from './rules';
import { ignoreFailure, outcomeOf, settled, untilAborted } from './steps';
import { stopTunnel } from './stopTunnel';
import { recordTransition } from './transitionRecord';
import { TunnelWatch } from './tunnelWatch';
import {
  VPNError,
  type ConfigFetcher,
  type ConnectRefusal,
  type DisconnectCause,
  type RetryConfig,
  type TunnelReading,
  type VPNConnector,
  type VPNContext,
  type VPNSnapshot,
  type VPNState,
  type VPNTimeouts,
} from './types';

type NativeStatusDetails = Omit<VPNStatusEvent, 'isConnected'>;

const FAILOVER_POOL_LIMIT_MS = 5000;
/** A tunnel that was up for this long counts as stable: the tries out of sight begin anew after it. */
const HELD_AFTER_MS = 60_000;
/** Subscribers hear only of every third tick that changed nothing but the byte counters. */
const STATS_EMIT_EVERY = 3;

/** Reset when the tunnel ends. */
const NO_TUNNEL = {
  vlessConfig: null,
  connectedAt: null,
  connectionTime: 0,
  error: null,
  stats: NO_STATS,
} satisfies Partial<VPNContext>;
const NO_FAILURE = { error: null, attempts: 0 } satisfies Partial<VPNContext>;

/**
 * The one owner of the VPN connection: it takes requests, follows what the native tunnel does by itself,
 * reconnects after failures and tells its subscribers. Whatever waits here looks afterwards whether a newer
 * request or native event has won meanwhile.
 */
export class VPNStateMachine {
  private _state: VPNState = 'idle';
  private _context: VPNContext = INITIAL_CONTEXT;
  private _updatedAt = new Date();
  private _abort: AbortController | null = null;
  /** The connect or disconnect under way; there is never more than one. */
  private _operation: Promise<void> | null = null;
  private _connectCall: Promise<boolean> | null = null;
  /** A connect was asked for and has no state of its own yet: the choice of a server can take seconds. */
  private _isStarting = false;
  private _isTunnelKnown = !isVPNModuleAvailable();
  /** The user wants to be connected; only then does the machine reconnect. */
  private _shouldStayConnected = false;
  /** Why the last connect was refused. */
  private _refusal: ConnectRefusal | null = null;
  /** Somebody has switched off, and nothing has connected since. */
  private _isSwitchedOff = false;
  private _nativeReconnectManagedBySystem = false;
  /** The native side is bringing a lost tunnel back, which only a stop or a new tunnel ends. */
  private _isNativeComingBack = false;
  /** The user has switched off meanwhile, and the native side didn't take the stop: the tunnel may still come. */
  private _isComebackUnwanted = false;
  /** Why the native side stopped a tunnel that was being connected. */
  private _nativeConnectFailureCause: DisconnectCause | null = null;
  /** The tunnel changed its server while the machine was not connected yet. */
  private _pendingNativeServerSwitch: { location: Location; uri: string } | null = null;
  private _nativeEventSeq = 0;
  private _lastOwnNativeDisconnectAt = 0;
  private readonly _nextTry: NextTry;
  private readonly _tunnelWatch: TunnelWatch;
  /** Readings since the last one that subscribers heard of. */
  private _untoldReadings = 0;
  private _endActivityHeartbeat = () => {};
  private readonly _listeners = new Set<(snapshot: VPNSnapshot) => void>();
  private connectionIntentVersion = 0;

  constructor(
    private readonly configFetcher: ConfigFetcher,
    private readonly connector: VPNConnector,
    private readonly retryConfig: RetryConfig = DEFAULT_RETRY_CONFIG,
    private readonly timeouts: VPNTimeouts = DEFAULT_TIMEOUTS,
  ) {
    this._nextTry = new NextTry(retryConfig, {
      connect: (location) => void this._reconnect(location),
      tell: () => this._emit(),
    });
    this._tunnelWatch = new TunnelWatch({
      getStats: () => connector.getStats(),
      isConnected: () => this._in('connected'),
      takeReading: (reading) => this._takeReading(reading),
      tunnelIsLost: () => this._onTunnelDropped('unknown'),
    });
  }

  getSnapshot(): VPNSnapshot {
    return {
      state: this._state,
      context: Object.freeze({ ...this._context, stats: { ...this._context.stats } }),
      updatedAt: this._updatedAt,
      reconnectScheduledAt: this._nextTry.at,
      isStarting: this._isStarting && this._in('idle', 'error', 'disconnecting'),
      isTunnelKnown: this._isTunnelKnown,
      isLeftToSystem: this._nativeReconnectManagedBySystem && this._shouldStayConnected,
    };
  }

  getRetryConfigSnapshot(): RetryConfig {
    return { ...this.retryConfig };
  }

  /** The listener hears the current snapshot at once. */
  subscribe(listener: (snapshot: VPNSnapshot) => void): () => void {
    this._listeners.add(listener);
    listener(this.getSnapshot());
    return () => {
      this._listeners.delete(listener);
    };
  }

  getConnectionIntentVersion(): number {
    return this.connectionIntentVersion;
  }

  /** Null after a connect that wasn't refused, and where the user has declined what it needs or the error says why. */
  getRefusal(): ConnectRefusal | null {
    return this._refusal;
  }

  isSwitchedOff(): boolean {
    return this._isSwitchedOff;
  }

  /**
   * Connects to the location, or to the best one. False means that a gate refused or that a newer request
   * took over; how the attempt itself went stands in the snapshot.
   */
  connect(location?: Location | null): Promise<boolean> {
    if (this._connectCall) return this._connectCall;
    this.connectionIntentVersion += 1;
    this._isSwitchedOff = false;
    appLog.info('vpn', `connect requested location=${location?.id ?? 'auto'} state=${this._state}`);
    const call: Promise<boolean> = this._connectInternal(location ?? null).finally(() => {
      if (this._connectCall !== call) return;
      this._connectCall = null;
      this._setStarting(false);
    });
    this._connectCall = call;
    this._setStarting(true);
    return call;
  }

  private _setStarting(isStarting: boolean): void {
    if (this._isStarting === isStarting) return;
    this._isStarting = isStarting;
    this._emit();
  }

  private async _connectInternal(location: Location | null): Promise<boolean> {
    const version = this.connectionIntentVersion;
    const superseded = () => this.connectionIntentVersion !== version || !this._shouldStayConnected;
    const refuse = (refusal: ConnectRefusal | null) => {
      if (this.connectionIntentVersion === version) {
        this._endIntent();
        // What an earlier connect has failed with no longer says why there is no tunnel.
        const isTold = refusal === 'vpnErrors.accessNotActive' && this._in('error');
        if (isTold) this._transition('error', { error: accessNotActiveError() });
        this._refusal = isTold ? null : refusal;
        this._lookAgain();
      }
      return false;
    };

    this._refusal = null;
    this._shouldStayConnected = true;
    const access = await confirmVpnAccess();
    if (access === 'unreadable' && !superseded()) {
      // The store may only be busy. After a refusal, a tunnel that gave way to this one would stay down.
      // What an earlier connect has failed with may forbid another try.
      this.reset();
      this._scheduleAutoReconnect(location);
      return true;
    }
    if (access !== 'allowed') return refuse('vpnErrors.accessNotActive');
    if (isDeviceSlotBlocked() && (await isSlotStillMissing())) return refuse('deviceLimit.title');
    if (!this._shouldStayConnected) return true;
    if (!(await requestAndroidVpnConsent())) return refuse(null);
    if (superseded()) return false;

    this._nextTry.callOff();
    this._nextTry.callOffAsked();
    while (this._operation) {
      await settled(this._operation);
      if (superseded()) return false;
    }
    this._nativeReconnectManagedBySystem = false;
    this._nativeConnectFailureCause = null;
    if (this._in('error')) this._transition('idle', NO_FAILURE);
    if (this._in('connected') && this._context.error) {
      // The new tunnel takes the place of the one that couldn't be stopped.
      this._transition('idle', NO_TUNNEL);
    }
    if (!this._canTransitionTo('loading_config')) return true;

    const abort = new AbortController();
    this._abort = abort;
    await this._run(() => this._connectFlow(location, abort));
    if (this._in('error') && !this._nextTry.isPlanned) this._lookAgain();
    return true;
  }

  /** After a connect that failed or was refused: the tunnel that it should have replaced may still be up. */
  private _lookAgain(): void {
    ignoreFailure(this.syncWithNativeTunnelState());
  }

  /** Whoever stops the tunnel only to bring it back, as a change of account does, says that this is no switch-off. */
  async disconnect({ isSwitchOff = true } = {}): Promise<void> {
    this.connectionIntentVersion += 1;
    if (isSwitchOff) this._isSwitchedOff = true;
    appLog.info('vpn', `disconnect requested state=${this._state}`);
    // A connect asked for after this is a new one, also while the old call still winds up.
    this._connectCall = null;
    this._setStarting(false);
    this._nativeReconnectManagedBySystem = false;
    this._nativeConnectFailureCause = null;
    this._endIntent();
    await this._comeToRest();
    this._noteTunnelKnown();
  }

  private async _comeToRest(): Promise<void> {
    const version = this.connectionIntentVersion;
    const running = this._operation;
    if (this._in('disconnecting')) {
      if (running) await settled(running);
    } else if (running) {
      // A connect that hasn't reached the tunnel yet knows nothing of one that was left running.
      const mayLeaveTunnel = this._in('idle', 'loading_config');
      this._abort?.abort();
      await settled(running);
      if (this._in('connected')) await this._comeToRest();
      else if (this._in('disconnecting') && this._operation) await settled(this._operation);
      else if (this._in('error')) this._transition('idle', NO_FAILURE);
      if (mayLeaveTunnel) await this._disconnectNativeIfStillConnected(version);
    } else if (this._in('connected')) {
      await this._run(() => this._disconnectFlow());
    } else {
      if (this._in('error')) this._transition('idle', NO_FAILURE);
      // An earlier stop has failed. It is tried again here, so its error goes.
      if (this._context.error) this._tellError(null);
      await this._disconnectNativeIfStillConnected(version);
    }
  }

  /** Leaves an error that the user has seen. */
  reset(): void {
    if (this._in('error')) this._transition('idle', NO_FAILURE);
  }

  /** Tries a failed connect again after a growing wait. */
  async retry(): Promise<void> {
    const version = this.connectionIntentVersion;
    const { location, error, attempts } = this._context;
    if (!this._in('error') || !error?.retryable || attempts >= this.retryConfig.maxAttempts) return;

    await this._nextTry.pauseBeforeAsked(attempts);
    if (this.connectionIntentVersion === version && this._in('error')) await this.connect(location);
    else this._nextTry.callOffAsked();
  }

  /** Disconnects and connects to another location, unless another request comes in between. */
  async switchLocation(
    location?: Location | null,
    { expectedIntentVersion }: { expectedIntentVersion?: number } = {},
  ): Promise<boolean | 'superseded'> {
    if (expectedIntentVersion !== undefined && expectedIntentVersion !== this.connectionIntentVersion) {
      return 'superseded';
    }
    grantSecondTry();
    const expected = this.connectionIntentVersion + 1;
    const stopped = this.disconnect({ isSwitchOff: false });
    this._setStarting(true);
    await stopped;
    return this.connectionIntentVersion === expected ? this.connect(location) : 'superseded';
  }

  /** Reconnects when the connected location now has another server. */
  applySubscriptionUriMapUpdated(uriById: VlessUriMap): void {
    const { location, vlessConfig } = this._context;
    if (!this._in('connected') || !location?.id || !vlessConfig) return;
    const uri = Object.hasOwn(uriById, location.id) ? uriById[location.id] : null;
    if (!uri || vlessEndpointsEqual(uri, vlessConfig)) return;
    ignoreFailure(this.switchLocation(location, { expectedIntentVersion: this.connectionIntentVersion }));
  }

  /** Takes note that the tunnel runs over another server. False when that waits until the machine is connected. */
  applyNativeServerSwitch(location: Location, uri: string): boolean {
    if (!this._in('connected')) {
      this._pendingNativeServerSwitch = { location, uri };
      return false;
    }
    this._pendingNativeServerSwitch = null;
    this._patchContext({ location, vlessConfig: uri });
    this._emit();
    return true;
  }

  notifyNativeVpnStatus(isConnected: boolean, details: NativeStatusDetails = {}): void {
    this._nativeEventSeq += 1;
    if (!isConnected) this._noteTunnelKnown();
    const cause = normalizeDisconnectCause(details.disconnectCause);
    const stop = isConnected ? '' : ` cause=${cause} raw=${details.disconnectCause ?? ''}`;
    const switched = details.serverSwitched ? ' serverSwitched=true' : '';
    appLog.info('vpn-native', `status connected=${isConnected}${stop}${switched} state=${this._state}`);

    if (isConnected) {
      const isAnnounced = this._isNativeComingBack && this._shouldStayConnected;
      const isUnwanted = this._isComebackUnwanted && !this._shouldStayConnected;
      this._isNativeComingBack = false;
      this._isComebackUnwanted = false;
      const superseded = this._watchForNews();
      const follow = async () => {
        if (isUnwanted) await this._disconnectNativeIfStillConnected();
        else await this._onNativeConnected(details, isAnnounced, superseded);
        this._noteTunnelKnown();
      };
      ignoreFailure(this._whileAllowed(superseded, follow));
      return;
    }
    const mayBeEcho = cause === 'user' || cause === 'configChanged';
    if (mayBeEcho && isWithinLast(OWN_DISCONNECT_ECHO_MS, this._lastOwnNativeDisconnectAt)) {
      if (this._in('connected')) ignoreFailure(this._verifyLateOwnDisconnectEcho(details));
      return;
    }

    const wasLeftToSystem = this._nativeReconnectManagedBySystem;
    this._isNativeComingBack = details.reconnectManagedBySystem === true && cause !== 'user';
    // Calling off a connect stops the native side, and with it the system's own attempt.
    this._nativeReconnectManagedBySystem = this._isNativeComingBack && !this._in('connecting');
    if (this._in('loading_config', 'connecting')) {
      if (this._abort?.signal.aborted) return;
      this._nativeConnectFailureCause = cause;
      this._abort?.abort();
    } else if (this._in('connected')) {
      this._onTunnelDropped(cause);
    } else if (wasLeftToSystem && this._in('idle', 'error')) {
      // The system has given up bringing the tunnel back.
      this._goOnAfterStop(cause);
    }
  }

  private _onTunnelDropped(cause: DisconnectCause): void {
    if (cause !== 'user' && cause !== 'accessNotActive') {
      const { location, engineId } = this._context;
      appLog.warn('vpn', `tunnel dropped cause=${cause} stayConnected=${this._shouldStayConnected}`);
      emitDiagnosticsEvent({
        type: 'tunnel_drop',
        cause,
        locationId: location?.id ?? null,
        country: location?.country ?? null,
        engineId,
        willReconnect: this._shouldStayConnected,
      });
    }
    this._transition('idle', NO_TUNNEL);
    this._goOnAfterStop(cause);
  }

  private _goOnAfterStop(cause: DisconnectCause): void {
    const { location } = this._context;
    switch (cause) {
      case 'accessNotActive':
        this._endIntent();
        this._transition('error', { error: accessNotActiveError() });
        break;
      case 'user':
        this._endIntent();
        break;
      case 'controlTrafficFailed':
      case 'serverFailure':
        if (location && this._shouldStayConnected) noteFailure(location);
        this._scheduleAutoReconnect(location);
        break;
      case 'configChanged':
        if (this._shouldStayConnected) this._reconnectAfterConfigChange(location);
        break;
      default:
        this._scheduleAutoReconnect(location);
    }
  }

  /** The tunnel stopped only to take a new configuration, so it needs no pause. */
  private _reconnectAfterConfigChange(location: Location | null): void {
    this._nextTry.countAnew();
    if (this._operation) this._scheduleAutoReconnect(location);
    else void Promise.resolve().then(() => this._reconnect(location));
  }

  /** A stop reported soon after our own disconnect may be its late echo, or the end of the new tunnel: asks which. */
  private async _verifyLateOwnDisconnectEcho(details: NativeStatusDetails): Promise<void> {
    if (!isVPNModuleAvailable()) return;
    const event = this._nativeEventSeq;
    const status = await readTunnelStatus();
    if (status?.isConnected || this._nativeEventSeq !== event || !this._in('connected')) return;
    this._lastOwnNativeDisconnectAt = 0;
    this.notifyNativeVpnStatus(false, details);
  }

  /** Compares the machine with the running tunnel: takes over one it doesn't know, drops one that is gone. */
  async syncWithNativeTunnelState(): Promise<void> {
    const superseded = this._watchForNews();
    await this._whileAllowed(superseded, async () => {
      const status = await readTunnelStatus();
      if (!status || superseded()) return;
      await this._compareWith(status, superseded);
      this._noteTunnelKnown();
    });
  }

  /**
   * Lets the machine follow a running tunnel at once. Only then is the account asked whether an access that has run
   * out was renewed: that takes time.
   */
  private async _whileAllowed(superseded: () => boolean, follow: () => Promise<void>): Promise<void> {
    const access = await readVpnAccess();
    if (superseded()) return;
    if (access === 'refused') {
      this._endIntent();
      await this._disconnectNativeIfStillConnected();
      return this._noteTunnelKnown();
    }
    await follow();
    if (access !== 'allowed' && this._in('connected')) await this._disconnectWhenAccessEnded();
  }

  private async _compareWith(status: NativeTunnelStatus, superseded: () => boolean): Promise<void> {
    if (!status.isConnected) {
      if (!this._in('connected')) return;
      this._transition('idle', NO_TUNNEL);
      this._scheduleAutoReconnect(this._context.location);
      return;
    }
    await this._followTunnel(status, superseded);
  }

  /** Learns from the native side which tunnel runs, and takes it over if the machine doesn't know it. */
  private async _followTunnel(status: NativeTunnelStatus, superseded: () => boolean): Promise<void> {
    const startedAt = dateFromSeconds(status.sessionStartedAt);
    const uri = status.activeVlessUri?.trim() || null;
    const location = uri ? await resolveLocationForUri(uri) : null;
    if (superseded()) return;
    if (this._in('connected')) {
      this._patchContext({
        ...(location && { location }),
        ...(uri && { vlessConfig: uri }),
        ...(startedAt && upSince(startedAt)),
      });
      this._emit();
    } else if (this._in('idle', 'error') && !this._isUnstable()) {
      const selected = location ?? (await readChoice());
      if (superseded() || !this._in('idle', 'error') || this._operation) return;
      this._shouldStayConnected = true;
      // The user still has to learn why the connect to another server failed.
      const error = this._in('error') ? this._context.error : null;
      this._adoptTunnel(startedAt, { location: selected, vlessConfig: uri, stats: NO_STATS, error });
    }
  }

  private async _onNativeConnected(
    details: NativeStatusDetails,
    isAnnounced: boolean,
    superseded: () => boolean,
  ): Promise<void> {
    this._nativeReconnectManagedBySystem = false;
    if (this._isUnstable() && !isAnnounced) return this._disconnectNativeIfStillConnected();

    const startedAt = dateFromSeconds(details.sessionStartedAt);
    if (this._in('idle', 'error')) {
      // The connect or disconnect under way decides what becomes of the tunnel.
      if (this._operation) return;
      this._adoptTunnel(startedAt);
      // The tunnel needn't run over the server that was used last. A busy native side answers the second time.
      const status = (await readTunnelStatus()) ?? (await readTunnelStatus());
      if (status?.isConnected && !superseded()) await this._followTunnel(status, superseded);
      return;
    }
    if (this._in('disconnecting') && this._operation) {
      // What came up may be another tunnel than the one that is being stopped.
      await settled(this._operation);
      if (!superseded()) this._lookAgain();
      return;
    }
    if (!this._in('connected')) return;
    if (startedAt) this._patchContext(upSince(startedAt));
    if (details.serverSwitched === true && details.newVlessUri) {
      const uri = details.newVlessUri;
      const location = await resolveLocationForUri(uri);
      if (superseded() || !this._in('connected')) return;
      if (!location || !this.applyNativeServerSwitch(location, uri)) this._patchContext({ vlessConfig: uri });
    }
  }

  private _noteTunnelKnown(): void {
    if (this._isTunnelKnown) return;
    this._isTunnelKnown = true;
    this._emit();
  }

  /** Becomes connected to a tunnel that something else started. */
  private _adoptTunnel(startedAt: Date | null, patch: Partial<VPNContext> = {}): void {
    // The machine may have given up, and the system brought the tunnel back: the wish still counts at its next drop.
    if (!this._isSwitchedOff) this._shouldStayConnected = true;
    this._isSwitchedOff = false;
    this._transition('connected', {
      ...NO_FAILURE,
      ...patch,
      ...upSince(startedAt ?? new Date()),
    });
  }

  /** Stops a tunnel that runs although the machine doesn't want one. */
  private async _disconnectNativeIfStillConnected(version = this.connectionIntentVersion): Promise<void> {
    if (!isVPNModuleAvailable()) return;
    const status = await readTunnelStatus();
    if (status && !status.isConnected && !this._isNativeComingBack) return;
    // The tunnel may already be that of a newer connect.
    if (this.connectionIntentVersion !== version && this._shouldStayConnected) return;
    if (this._operation) {
      // A connect on its way has to end first, or it would bring up another one.
      this._abort?.abort();
      await settled(this._operation);
      return this._disconnectNativeIfStillConnected(version);
    }
    // As the machine's operation, so that a connect asked for meanwhile waits until the old tunnel is gone.
    await this._run(async () => {
      const { error, isUp } = await this._stopNativeTunnel();
      if (isUp) return this._showTunnelLeftUp(error);
      // The user still has to learn why the connect failed.
      if (this._isUnstable()) return;
      if (!this._in('idle')) this._transition('idle', { ...NO_TUNNEL, error });
      else if (error) this._tellError(error);
    });
  }

  private _tellError(error: VPNError | null): void {
    this._patchContext({ error });
    this._emit();
  }

  private async _connectFlow(asked: Location | null, abort: AbortController): Promise<void> {
    const { signal } = abort;
    this._pendingNativeServerSwitch = null;
    const markOwnStop = () => {
      if (this._in('connecting')) this._markOwnNativeDisconnect();
    };
    signal.addEventListener('abort', markOwnStop, { once: true });

    this._nextTry.noteChoice();
    const location = await untilAborted(chooseDestination(asked), signal).catch(() => asked);
    if (signal.aborted || !this._shouldStayConnected) return;

    this._isStarting = false;
    this._transition('loading_config', { location, vlessConfig: null, error: null });
    const uri = await outcomeOf(() => this._fetchConfig(location, signal), signal, 'CONFIG_FETCH_FAILED');
    if (uri instanceof VPNError) return this._endWithoutConfig(uri, location, abort);
    if (!uri) return this._fail(vpnError('CONFIG_FETCH_FAILED', 'noConfig'), location);

    const { engine } = resolveEngineForUri(uri);
    this._transition('connecting', { vlessConfig: uri, engineId: engine });
    const start = () => this._startTunnel(location, uri, engine, signal);
    const started = await outcomeOf(start, signal, 'CONNECTION_FAILED');
    if (started !== true) return this._endWithoutTunnel(started, location, abort);

    const answer = await outcomeOf(readTunnelStatus, signal, 'CONNECTION_FAILED');
    if (signal.aborted) return this._endCancelled(location);
    const status = answer instanceof VPNError ? null : answer;
    const startedAt = dateFromSeconds(status?.sessionStartedAt);
    this._transition('connected', {
      ...NO_FAILURE,
      ...upSince(startedAt ?? new Date()),
      stats: NO_STATS,
    });
    if (status?.isConnected === false) this._tunnelWatch.noteAbsence();
    // Where the service was silent before, it may answer through the tunnel.
    ignoreFailure(this._disconnectWhenAccessEnded());
    if (location?.id) ignoreFailure(keepFirstChoice(location, asked));
  }

  private _fetchConfig(location: Location | null, signal: AbortSignal): Promise<string | null> {
    const ms = this.timeouts.configFetchMs;
    return withTimeout<string | null>(this.configFetcher.fetch(location, signal), ms, () =>
      vpnError('CONFIG_TIMEOUT', 'configTimeout', { ms }),
    );
  }

  private async _startTunnel(
    location: Location | null,
    uri: string,
    engineId: string,
    signal: AbortSignal,
  ): Promise<boolean> {
    if (isVPNModuleAvailable()) {
      // The engine needs these servers only for a later move of its own. A stuck store must not hold up this connect.
      const isHandedOver = settled(subscriptionCache.syncNativeFailoverPool(location));
      await Promise.race([isHandedOver, pause(FAILOVER_POOL_LIMIT_MS)]);
    }
    if (signal.aborted) throw cancelledError();
    const ms = this.timeouts.connectMs;
    return withTimeout<boolean>(this.connector.connect(uri, engineId, signal), ms, () =>
      vpnError('CONNECTION_TIMEOUT', 'connectionTimeout', { ms }),
    );
  }

  private async _endWithoutConfig(
    error: VPNError,
    location: Location | null,
    abort: AbortController,
  ): Promise<void> {
    if (error.code === 'CANCELLED') return this._endCancelled(location);
    abort.abort();
    if (error.code === 'DEVICE_LIMIT') {
      // The session shows its own notice for it.
      this._endIntent();
      this._transition('idle', { error: null, vlessConfig: null });
    } else {
      this._fail(error, location);
    }
  }

  /** The connector failed, or answered false without a reason. */
  private async _endWithoutTunnel(
    failure: VPNError | false,
    location: Location | null,
    abort: AbortController,
  ): Promise<void> {
    const reason =
      failure || (await outcomeOf(resolveConnectFailureMessage, abort.signal, 'CONNECTION_FAILED'));
    const error = reason instanceof VPNError ? reason : new VPNError('CONNECTION_FAILED', reason);
    if (error.code === 'CANCELLED') return this._endCancelled(location);
    // Makes the connector take back a native connect that is still on its way.
    if (failure) abort.abort();
    this._fail(error, location);
  }

  private async _endCancelled(location: Location | null): Promise<void> {
    if (this._nativeConnectFailureCause) return this._failFromNativeCause(location);
    if (this._in('loading_config')) return this._transition('idle', { error: null });
    await this._disconnectFlow();
  }

  private _fail(error: VPNError, location: Location | null, attempts = this._context.attempts + 1): void {
    if (!error.retryable) this._endIntent();
    if (location && this._shouldStayConnected) noteFailure(location);
    this._transition('error', { error, vlessConfig: null, attempts });
    this._scheduleAutoReconnect(location);
  }

  private _failFromNativeCause(location: Location | null): void {
    const cause = this._nativeConnectFailureCause ?? 'unknown';
    this._nativeConnectFailureCause = null;
    if (cause === 'user') this._endIntent();
    const counts = cause !== 'system' && cause !== 'unknown';
    this._fail(errorForStoppedConnect(cause), location, counts ? undefined : 0);
  }

  private async _disconnectFlow(): Promise<void> {
    if (!this._canTransitionTo('disconnecting')) return;
    this._transition('disconnecting');
    this._pendingNativeServerSwitch = null;
    const { error, isUp } = await this._stopNativeTunnel();
    if (isUp && !this._connectCall) return this._showTunnelLeftUp(error);
    const { stats } = this._context;
    this._transition('idle', { ...NO_TUNNEL, error, stats: error ? stats : NO_STATS });
    // A connect that was asked for meanwhile goes on by itself.
    if (!this._connectCall) this._scheduleAutoReconnect(this._context.location);
  }

  /** A tunnel that couldn't be stopped still protects, so it is shown as connected; the next press tries again. */
  private _showTunnelLeftUp(error: VPNError | null): void {
    if (this._in('connected')) this._tellError(error);
    else this._transition('connected', { error, ...upSince(this._context.connectedAt ?? new Date()) });
  }

  private async _stopNativeTunnel(): Promise<{ error: VPNError | null; isUp: boolean }> {
    this._markOwnNativeDisconnect();
    const wasUp = () => this._context.connectedAt !== null;
    const outcome = await stopTunnel(this.connector, this.timeouts.disconnectMs, wasUp);
    this._isComebackUnwanted = this._isNativeComingBack && !outcome.isTaken;
    this._isNativeComingBack = false;
    this._markOwnNativeDisconnect();
    return outcome;
  }

  private _markOwnNativeDisconnect(): void {
    this._lastOwnNativeDisconnectAt = Date.now();
  }

  private _scheduleAutoReconnect(location: Location | null): void {
    const { error } = this._context;
    if (!this._shouldStayConnected || this._nativeReconnectManagedBySystem) return;
    if (error?.retryable === false || !this._in('idle', 'error')) return;

    if (this._nextTry.isExhausted) {
      appLog.warn('vpn', `reconnect exhausted after ${this.retryConfig.maxAttempts} attempts`);
      this._endIntent();
      if (!this._in('error')) {
        this._transition('error', { error: vpnError('CONNECTION_FAILED', 'connectionExhausted') });
      }
      return;
    }

    this._nextTry.plan(location);
    // Beside the tries: where the service is blocked, its answer can take minutes.
    if (this._in('error')) void readCatalogueAnew().then(() => this._tryOtherServers());
  }

  /** A newer request that still starts finds the new servers by itself. */
  private _tryOtherServers(): void {
    if (!this._isStarting) this._nextTry.hurryToOtherServers();
  }

  private async _reconnect(location: Location | null): Promise<void> {
    const version = this.connectionIntentVersion;
    // The try that failed may still wind up, and a new one would only join it.
    if (this._connectCall) await settled(this._connectCall);
    const isOvertaken = () => this.connectionIntentVersion !== version || !this._in('idle', 'error');
    if (appState.current() !== 'active' && (await isVpnPermissionMissing())) {
      // A try would open the system's question, over another application or over that same question.
      await untilInFront();
      if (!isOvertaken() && (await isVpnPermissionMissing())) this._endIntent();
    }
    if (!this._shouldStayConnected || isOvertaken()) return;
    await this.connect(location).catch(() => this._scheduleAutoReconnect(location));
  }

  /** From here on the machine no longer connects by itself. */
  private _endIntent(): void {
    this._shouldStayConnected = false;
    this._nextTry.end();
  }

  private _takeReading(reading: TunnelReading | null): void {
    const { connectedAt, connectionTime, stats } = this._context;
    const now = connectedAt ? secondsSince(connectedAt) : 0;
    const { bytesReceived, bytesSent } = reading ?? stats;
    this._patchContext({ connectionTime: now, stats: { bytesReceived, bytesSent } });
    if (now !== connectionTime) {
      this._untoldReadings = 0;
      this._emit();
    } else if (bytesReceived !== stats.bytesReceived || bytesSent !== stats.bytesSent) {
      this._untoldReadings += 1;
      if (this._untoldReadings % STATS_EMIT_EVERY === 0) this._emit();
    }
  }

  private async _disconnectWhenAccessEnded(): Promise<void> {
    const version = this.connectionIntentVersion;
    const access = await confirmVpnAccess({ isTunnelUp: true });
    if (access === 'allowed' || access === 'unreadable') return;
    if (this.connectionIntentVersion !== version || !this._in('connected')) return;
    await this.disconnect({ isSwitchOff: false });
    // The stop itself has counted as one request.
    const isOvertaken = this.connectionIntentVersion !== version + 1;
    if (access !== 'ended' || isOvertaken || !this._in('idle')) return;
    // The user may have pressed a moment ago, and has to learn why the tunnel went.
    this._transition('error', { error: accessNotActiveError() });
  }

  private _in(...states: VPNState[]): boolean {
    return states.includes(this._state);
  }

  /** After such an error the machine keeps no tunnel that comes up by itself, until the next request. */
  private _isUnstable(): boolean {
    return this._in('error') && this._context.error?.code === 'NATIVE_TUNNEL_UNSTABLE';
  }

  /** The result tells whether a newer request or native event has come since. */
  private _watchForNews(): () => boolean {
    const version = this.connectionIntentVersion;
    const event = this._nativeEventSeq;
    return () => this.connectionIntentVersion !== version || this._nativeEventSeq !== event;
  }

  private _run(flow: () => Promise<void>): Promise<void> {
    const operation: Promise<void> = flow().finally(() => {
      if (this._operation === operation) this._operation = null;
    });
    this._operation = operation;
    return operation;
  }

  private _canTransitionTo(target: VPNState): boolean {
    return VALID_TRANSITIONS[this._state].includes(target);
  }

  /** A move that the rules forbid does nothing; several flows rely on that. */
  private _transition(target: VPNState, patch: Partial<VPNContext> = {}): void {
    const previous = this._state;
    const { connectedAt } = this._context;
    if (!this._canTransitionTo(target)) {
      if (previous !== 'error' || target !== 'error') return;
      this._context = { ...this._context, ...patch };
      this._emit();
      return;
    }
    this._context = { ...this._context, ...patch };
    this._state = target;
    this._isTunnelKnown = true;
    this._updatedAt = new Date();

    if (target === 'connected') {
      const switched = this._pendingNativeServerSwitch;
      this._pendingNativeServerSwitch = null;
      if (switched) {
        this._context = { ...this._context, location: switched.location, vlessConfig: switched.uri };
      }
      if (this._context.location) trust(this._context.location);
      this._nextTry.noteTunnel();
      this._tunnelWatch.start();
      this._endActivityHeartbeat = startActivityHeartbeat(() =>
        ignoreFailure(this._disconnectWhenAccessEnded()),
      );
      ignoreFailure(refreshPresencePulse());
      if (previous !== 'disconnecting') ignoreFailure(trackVpnConnectedPushEvent());
    } else if (previous === 'connected') {
      // A start far in the future was noted before the clock was set back.
      const age = connectedAt ? Math.abs(Date.now() - connectedAt.getTime()) : 0;
      if (age >= HELD_AFTER_MS) {
        this._nextTry.noteStableTunnel();
        grantSecondTry();
      }
      this._tunnelWatch.stop();
      this._untoldReadings = 0;
      this._endActivityHeartbeat();
    }
    recordTransition(previous, target, this._context);
    // Last, since a subscriber may ask for the next move at once.
    this._emit();
  }

  /** Without telling the subscribers: they see it with the next notification. */
  private _patchContext(patch: Partial<VPNContext>): void {
    this._context = { ...this._context, ...patch };
    this._updatedAt = new Date();
  }

  private _emit(): void {
    for (const listener of this._listeners) {
      try {
        // A fresh snapshot for each: one may ask for the next move at once, and the others must not miss it.
        listener(this.getSnapshot());
      } catch {
        // A subscriber's fault is none of the connection's.
      }
    }
  }
}

function dateFromSeconds(seconds: number | undefined): Date | null {
  return seconds ? new Date(seconds * 1000) : null;
}

function upSince(connectedAt: Date): Pick<VPNContext, 'connectedAt' | 'connectionTime'> {
  return { connectedAt, connectionTime: secondsSince(connectedAt) };
}

function secondsSince(date: Date): number {
  return Math.max(0, Math.floor((Date.now() - date.getTime()) / 1000));
}
