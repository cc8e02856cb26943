/*
 * Keeps the state of one attempt to add a device, either with an invite code or by creating an
 * access for a chosen platform, and offers the actions that change it. The actions write to one
 * store, from which a view can read the step, the errors and the results. The two requests exclude
 * each other through a shared busy check, and their refusals end up as a blocker or as an error
 * text. A code must have arrived before it can be renewed, and an access must have been created
 * before it can be checked again. The helpers at the end read the connection data of such an
 * access.
 */
import { apiService } from '@/api/apiService';
import type { SubscriptionDeviceConnect, SubscriptionDeviceOutcome } from '@/api/endpoints/devices';
import { openExternal } from '@/core/openExternal';
import { i18n } from '@/i18n/i18n';
import { copyText } from '@/platform/clipboard';
import { unfinishedDeviceName } from '@/screens/shared/keptTexts';
import { deviceRefusal } from '@/session/deviceRefusal';
import { analyticsService } from '@/telemetry/analyticsService';
import { isWithinLast } from '@/tools/dates';
import { createStore } from '@/tools/store';
import { triggerHaptic } from '@/ui/haptics';
import type { IconName } from '@/ui/SvgIcon';
import { cutText } from '@/tools/halfCharacters';
import { deviceDisplayName } from './deviceDisplay';
import { createLinkDeviceMaker } from './linkDevice';

/**
 * The check against IconName leaves the keys literal, so PlatformId is the union of these five
 * names and a new entry here widens it.
 */
export const PLATFORMS = {
  ios: 'phone',
  android: 'phone',
  android_tv: 'devices',
  macos: 'laptop',
  windows: 'laptop',
} as const satisfies Record<string, IconName>;
export type PlatformId = keyof typeof PLATFORMS;

/** What keeps the owner from adding a device. */
export type AddDeviceBlocker = { kind: 'not_active' } | { kind: 'limit'; limit: number | null };

/**
 * The id is kept for asking again; checkAgain then replaces the connection data and leaves id and
 * name as they were.
 */
interface CreatedLinkDevice {
  deviceId: string;
  name: string;
  connect: SubscriptionDeviceConnect;
}

type Client = SubscriptionDeviceConnect['clients'][number];

interface AdditionState {
  step: 'choose' | 'invite' | 'platform' | 'ready';
  /** Why the service refuses another device. */
  blocker: AddDeviceBlocker | null;
  /**
   * Null until a code has arrived, and again from the moment renewInvite drops an expired one.
   */
  code: string | null;
  isInviting: boolean;
  inviteError: string | null;
  platform: PlatformId | null;
  name: string;
  isCreating: boolean;
  /**
   * An error at the platform goes as soon as one is chosen; one at the form stays until the next
   * attempt or the way back.
   */
  error: { field: 'platform' | 'form'; text: string } | null;
  created: CreatedLinkDevice | null;
  isChecking: boolean;
  /** The client that could not be opened. */
  brokenClient: string | null;
  copied: 'code' | 'link' | null;
}

const EMPTY: AdditionState = {
  step: 'choose',
  blocker: null,
  code: null,
  isInviting: false,
  inviteError: null,
  platform: null,
  name: '',
  isCreating: false,
  error: null,
  created: null,
  isChecking: false,
  brokenClient: null,
  copied: null,
};

const MOST_NAME_LENGTH = 50;
const COPIED_MS = 2000;
/** How long the service takes a code. The text beside the code names it too. */
const CODE_LIFE_MS = 900_000;

/**
 * Adds one device, from the first question to its link. Made anew each time the sheet opens: an answer that comes
 * late belongs to the opening that asked. Only a name that was typed and not used is there again.
 */
export function createDeviceAddition(onDevicesChanged: () => void) {
  const state = createStore({ ...EMPTY, name: unfinishedDeviceName.get() });
  const { patch } = state;
  const makeLinkDevice = createLinkDeviceMaker();
  let copiedTimer: ReturnType<typeof setTimeout> | undefined;
  // When the current code arrived. It is set together with the code, and renewInvite looks at the
  // code first, so the initial 0 is never measured.
  let invitedAt = 0;

  const isBusy = () => state.get().isInviting || state.get().isCreating;

  async function invite(): Promise<void> {
    // The flag is raised before the request is awaited, so a second tap in the meantime ends here,
    // as does one while an access is being created.
    if (isBusy()) return;
    patch({ isInviting: true, inviteError: null });
    const answer = await apiService.createDeviceInvite();
    patch({ isInviting: false });
    if (answer.success) {
      invitedAt = Date.now();
      patch({ code: answer.data.code });
      analyticsService.trackNow('device_invite_created', { source: 'devices_add_sheet' });
    } else if (answer.errorCode === 'device_limit' || answer.errorCode === 'device_limit_exceeded') {
      // No number is taken from this answer, so the limit stays unknown; create passes one on when
      // its answer has it.
      patch({ blocker: { kind: 'limit', limit: null } });
    } else if (answer.unanswered) {
      patch({ inviteError: i18n.t('common.checkConnection') });
    } else {
      patch({ inviteError: deviceRefusal(answer) ?? i18n.t('common.tryLater') });
    }
  }

  async function create(): Promise<void> {
    // Platform and name are read once, before the request. What is typed while it runs changes
    // neither the request nor the platform that is tracked.
    const { platform, name } = state.get();
    if (isBusy()) return;
    if (!platform) {
      // Leaves before onDevicesChanged, since nothing was sent that could have changed the list.
      return patch({ error: { field: 'platform', text: i18n.t('devices.add.platformRequired') } });
    }
    patch({ isCreating: true, error: null });
    const answer = await makeLinkDevice(platform, name);
    patch({ isCreating: false });
    if (answer.ok) {
      // The kept name is dropped only once it has been used; after a refusal it is still there for
      // the next opening.
      unfinishedDeviceName.set('');
      triggerHaptic('success');
      analyticsService.trackNow('device_subscription_created', { platform });
      const { device, connect } = answer;
      patch({
        step: 'ready',
        created: {
          deviceId: connect.deviceId ?? device.id,
          name: deviceDisplayName(device, i18n.t('devices.unnamedAccess')),
          connect,
        },
      });
    } else if (answer.reason === 'device_limit') {
      patch({ blocker: { kind: 'limit', limit: answer.limit ?? null } });
    } else if (answer.reason === 'not_active') {
      patch({ blocker: { kind: 'not_active' } });
    } else {
      const field = answer.reason === 'bad_platform' ? 'platform' : 'form';
      patch({ error: { field, text: refusalOf(answer) } });
    }
    // Without an answer too: the device may have been made.
    onDevicesChanged();
  }

  return {
    state,
    invite,
    create,

    openInvite() {
      triggerHaptic('selection');
      patch({ step: 'invite' });
      void invite();
    },
    /** Asks for a new code when the shown one has run out, as while the phone lay aside. */
    renewInvite() {
      // The life is 15 minutes: a code that came 10 minutes ago stays, one that came 16 minutes
      // ago is dropped and asked for anew. Without a code there is nothing to renew, so a first
      // request that still runs or has failed is left alone.
      if (!state.get().code || isWithinLast(CODE_LIFE_MS, invitedAt)) return;
      patch({ code: null });
      void invite();
    },
    openPlatforms() {
      triggerHaptic('selection');
      patch({ step: 'platform' });
    },
    // Clears the error texts but keeps platform, name and code, so a return to either way finds
    // them again.
    back: () => patch({ step: 'choose', inviteError: null, error: null }),

    choosePlatform(platform: PlatformId) {
      triggerHaptic('selection');
      // Spreading false adds no field, so an error that belongs to the form survives the choice.
      patch({ platform, ...(state.get().error?.field === 'platform' && { error: null }) });
    },

    changeName(typed: string) {
      // Cut before it is stored, so that the state and the kept name hold the same text.
      const name = cutText(typed, MOST_NAME_LENGTH);
      patch({ name });
      unfinishedDeviceName.set(name);
    },

    async checkAgain() {
      const { created, isChecking } = state.get();
      if (!created || isChecking) return;
      patch({ isChecking: true });
      const answer = await apiService.getSubscriptionDeviceConnect(created.deviceId);
      // A failed check changes nothing but the flag: the connection data already shown stays.
      patch({ isChecking: false, ...(answer.success && { created: { ...created, connect: answer.data } }) });
    },

    async openClient({ id, connectUrl }: Client) {
      triggerHaptic('selection');
      patch({ brokenClient: null });
      // A rejection ends here as the id of the client, so the caller gets no error to handle. The
      // earlier mark was cleared first, which lets a second try start without it.
      await openExternal(connectUrl).then(
        () => analyticsService.trackNow('device_subscription_open_client', { client: id }),
        () => patch({ brokenClient: id }),
      );
    },

    async copy(copied: 'code' | 'link', text: string) {
      const isCopied = await copyText(text).then(
        () => true,
        () => false,
      );
      if (!isCopied) return;
      triggerHaptic('selection');
      patch({ copied });
      // Without this an older timer would clear a newer mark. If the code is copied at 0 ms and
      // the link at 1500 ms, the link stays marked until 3500 ms, not 2000.
      clearTimeout(copiedTimer);
      copiedTimer = setTimeout(() => patch({ copied: null }), COPIED_MS);
    },
  };
}

export type DeviceAddition = ReturnType<typeof createDeviceAddition>;

type Refusal = Extract<SubscriptionDeviceOutcome, { ok: false }>;

/**
 * Translates reasons into the error codes handed to deviceRefusal. A reason without an entry gives
 * an undefined code, leaving only the message to go by.
 */
const CODES: { readonly [reason in Refusal['reason']]?: string } = {
  forbidden: 'child_forbidden',
  bad_platform: 'bad_platform',
};

/**
 * Shapes the outcome like a failed answer, so that create and invite get their texts from the same
 * function. A lost connection is taken out first, because there was no answer to interpret.
 */
function refusalOf({ reason, message }: Refusal): string {
  if (reason === 'network') return i18n.t('common.checkConnection');
  const answer = { success: false, error: message, errorCode: CODES[reason], httpStatus: 400 } as const;
  return deviceRefusal(answer) ?? i18n.t('common.tryLater');
}

/** Until the service has prepared the access, the link is only the address at which it will be. */
export function isLinkPending({ subscriptionUrl }: SubscriptionDeviceConnect): boolean {
  // Pending means that the link ends in digits alone after this path, as in /api/subscription/42,
  // with or without a final slash. Anything further, such as /api/subscription/42/abc, counts as
  // prepared.
  return /\/api\/subscription\/\d+\/?$/.test(subscriptionUrl);
}

/** The clients, those that the service recommends for the device first. */
export function sortClients({ clients, recommendedClientId }: SubscriptionDeviceConnect): Client[] {
  // Filtering twice keeps the service's order within both halves: a, b, c with c recommended
  // becomes c, a, b. Either mark is enough, the client's own flag or the id named for the whole
  // list.
  const isRecommended = ({ id, recommended }: Client) => recommended || id === recommendedClientId;
  return [...clients.filter(isRecommended), ...clients.filter((client) => !isRecommended(client))];
}

/** The host of a link: tv.example in https://tv.example/import. */
export function siteOf(address: string): string {
  // The scheme has to go first, or the cut at the first slash would leave only "https:". A port
  // stays: tv.example:8080/import gives tv.example:8080.
  return address.replace(/^https?:\/\//i, '').replace(/\/.*$/s, '');
}
