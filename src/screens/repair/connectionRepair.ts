import type { SupportTicket } from '@/api/endpoints/support';
import { subscriptionCache } from '@/catalogue/subscriptionCache';
import { storage } from '@/core/storage';
import { localNetworkAccess } from '@/core/storedChoices';
import { i18n } from '@/i18n/i18n';
import { deliver } from '@/messaging/support/delivery';
import { beginSending, giveBack, openOutbox } from '@/messaging/support/outbox';
import { upsertSupportTicketInCache } from '@/queries/support';
import { analyticsService } from '@/telemetry/analyticsService';
import {
  buildConnectionDiagnosticReport,
  runConnectionDiagnostics,
  type ConnectionDiagnosticsResult,
} from '@/telemetry/selfTest';
import { singleFlight } from '@/tools/singleFlight';
import { createStore } from '@/tools/store';
import { withTimeout } from '@/tools/withTimeout';
import { triggerHaptic } from '@/ui/haptics';
import { VPNNativeModule } from '@/vpn/nativeBridge';
import { ownTriesOver, vpnMachine } from '@/vpn/vpnMachine';

interface RepairOutcome {
  kind: 'success' | 'failed' | 'offline';
  /** Why it failed, as the connection itself tells it. */
  reason?: string;
}

export interface RepairState {
  result: ConnectionDiagnosticsResult | null;
  isChecking: boolean;
  isRepairing: boolean;
  isSending: boolean;
  hasSendFailed: boolean;
  outcome: RepairOutcome | null;
}

/** Finds out what is wrong with the connection, sets it right, or tells the support about it. */
export function createConnectionRepair() {
  const store = createStore<RepairState>({
    result: null,
    // The first check starts with the screen.
    isChecking: true,
    isRepairing: false,
    isSending: false,
    hasSendFailed: false,
    outcome: null,
  });
  const { patch } = store;

  async function diagnose(): Promise<ConnectionDiagnosticsResult> {
    const result = await runConnectionDiagnostics();
    patch({ result });
    return result;
  }

  const check = singleFlight(async () => {
    // The outcome of an earlier repair must not stand beside the new findings.
    patch({ isChecking: true, outcome: null });
    await diagnose();
    patch({ isChecking: false });
  });

  async function repairConnection(): Promise<void> {
    if (store.get().isRepairing) return;
    patch({ isRepairing: true, outcome: null });
    triggerHaptic('light');
    analyticsService.trackNow('connection_repair_started', {
      vpn_state: vpnMachine.getSnapshot().state,
      issue_count: countIssues(store.get().result),
    });
    const outcome = await repair().catch((): RepairOutcome => ({ kind: 'failed' }));
    triggerHaptic(outcome.kind === 'success' ? 'success' : 'error');
    patch({ isRepairing: false, outcome });
  }

  async function repair(): Promise<RepairOutcome> {
    const isSameSession = storage.sameSession();
    let { result } = store.get();
    // The network may be back since the last check.
    if (!result || isOffline(result)) result = await diagnose();
    if (isOffline(result)) return { kind: 'offline' };

    await applyLocalNetworkAccess();
    await renewServers();
    // Another account is signed in by now, and its user hasn't asked for a tunnel.
    if (!isSameSession()) return { kind: 'failed' };
    vpnMachine.reset();
    // A newer request, such as a move to another network, is a repair too when it connects.
    const isTaken = (await vpnMachine.switchLocation()) !== false;
    await ownTriesOver();
    const { error, location } = vpnMachine.getSnapshot().context;
    const after = await diagnose();

    const isRepaired = isTaken && after.nativeConnected === true;
    const kind = isRepaired ? 'success' : 'failed';
    analyticsService.trackNow(
      'connection_repair_finished',
      { result: kind, target_lte: location?.isLte === true },
      { status: kind },
    );
    if (isRepaired) return { kind };
    // The network has gone during the repair, so another server or location wouldn't help.
    if (isOffline(after)) return { kind: 'offline' };
    const refusal = isTaken ? null : vpnMachine.getRefusal();
    return { kind, reason: error?.message ?? (refusal ? i18n.t(refusal) : undefined) };
  }

  /** The ticket that carries the report, or null when it could not be sent. */
  async function sendToSupport(subject: string): Promise<SupportTicket | null> {
    if (store.get().isSending) return null;
    patch({ isSending: true, hasSendFailed: false });
    triggerHaptic('light');
    const ticket = await send(subject).catch(() => null);
    triggerHaptic(ticket ? 'success' : 'error');
    patch({ isSending: false, hasSendFailed: !ticket });
    return ticket;
  }

  async function send(subject: string): Promise<SupportTicket | null> {
    const isSameSession = storage.sameSession();
    const result = store.get().result ?? (await diagnose());
    if (!isSameSession()) return null;
    await openOutbox();
    const sent = beginSending({ text: buildConnectionDiagnosticReport(result), subject, isFromUser: false });
    const answer = await deliver(sent, null);
    if (!isSameSession()) return null;
    if (!answer.success) {
      giveBack(sent, null);
      return null;
    }
    upsertSupportTicketInCache(answer.data);
    analyticsService.trackNow(
      'connection_diagnostics_sent',
      { ticket_id: answer.data.id, issue_count: countIssues(result) },
      { status: 'success' },
    );
    return answer.data;
  }

  return { store, check, repairConnection, sendToSupport };
}

export type ConnectionRepair = ReturnType<typeof createConnectionRepair>;

export function countIssues(result: ConnectionDiagnosticsResult | null): number {
  return (result?.checks ?? []).filter(({ status }) => status === 'fail' || status === 'warn').length;
}

function isOffline({ checks }: ConnectionDiagnosticsResult): boolean {
  return checks.some(({ id, status }) => id === 'network' && status === 'fail');
}

/** The engine may have missed the user's choice. */
async function applyLocalNetworkAccess(): Promise<void> {
  try {
    await VPNNativeModule?.setLocalNetworkAccess?.(await localNetworkAccess.readOrDefault());
  } catch {
    // The next connect tells it again.
  }
}

/** Without a connection the service may be out of reach too: after this time the stored locations have to do. */
const REFRESH_LIMIT_MS = 10_000;
const PING_LIMIT_MS = 8000;

/** So that the connect knows the servers of today, and which of them are fast. */
async function renewServers(): Promise<void> {
  await withTimeout(subscriptionCache.refresh(), REFRESH_LIMIT_MS, () => null).catch(() => null);
  const measured = subscriptionCache.bestLocation({ forcePing: true });
  await withTimeout(measured, PING_LIMIT_MS, () => null).catch(() => null);
}
