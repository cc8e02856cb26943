/**
 * Every key of the plain store, in two tables. A logout and a change of account remove whatever stands under the
 * account's keys. A key that ends in ":" or "_" is the start of several, each followed by what it is about.
 */

/** Entries of the device, which outlive every sign-out. */
export const DEVICE_KEYS = {
  theme: '@corvath:theme',
  language: '@settings:language',
  analyticsPreference: '@settings:analytics',
  vpnPrivacyDisclosure: '@corvath:vpn_privacy_disclosure',
  onboardingCompleted: '@corvath:onboarding_completed',
  permissionsRequested: '@corvath:permissions_requested',
  pushEnabled: '@settings:push_enabled',
  pushAfterConnectPrompted: '@settings:push_after_connect_prompted',
  apkUpdateDismissed: '@corvath:apk_update_dismissed',
  seenServiceIncidentIds: '@corvath:seen_service_incident_ids',
  wowSuccessShown: '@corvath:wow_success_shown',
  trafficLimitInterstitialSeen: '@corvath:traffic_limit_interstitial_seen',
  trafficMilestone: '@corvath:growth:traffic:',
  offerSeen: '@corvath:growth:seen:',

  smartLocationMode: '@corvath:smart_location_mode',
  favoriteLocationIds: '@corvath:favorite_location_ids',
  recentLocationIds: '@corvath:recent_location_ids',
  routingPrefs: '@corvath:routing_prefs_v1',
  /** Routing rules that were changed on the screen and not applied yet. */
  routingDraft: '@corvath:routing_draft',
  autoFailoverEnabled: '@corvath:auto_failover_enabled',
  networkSwitchEnabled: '@corvath:network_switch_enabled',
  localNetworkAccessEnabled: '@corvath:local_network_access_enabled',
  liveActivityEnabled: '@corvath:live_activity_enabled',

  installationId: '@corvath:installation_id',
  /** Also the second plain copy of the installation id: whoever writes last wins. */
  deviceId: '@corvath:device_id',
  deviceRegistered: '@corvath:device_registered',
  installationTrialUsed: '@corvath:installation_trial_used',

  /** What an opened link asks for, until it can be done. */
  deepLinkConnectLocationId: '@corvath:deep_link_connect_location_id',
  pendingGiftCode: '@corvath:pending_gift_code',
  /** The account that got the code in a message; empty when anybody may redeem it. */
  pendingGiftOwner: '@corvath:pending_gift_owner',
  /** The message whose notification started the application last. */
  launchPushId: '@corvath:launch_push_id',
  /** Since when the last account is here, and its id: older messages in the system's list were meant for another. */
  pushAccount: '@corvath:push_account',
  /** A purchase of a gift: its payment may still be open, and a second attempt must not pay again. */
  giftCheckoutAttemptPrefix: '@corvath:gift_checkout_attempt',

  appLogIndex: '@corvath:applog_index_v1',
  appLogSegment: '@corvath:applog_seg_v1:',
  analyticsQueue: '@corvath:analytics_queue_v1',
  analyticsInstallId: '@corvath:analytics_install_id',
  analyticsFirstOpenSent: '@corvath:analytics_first_open_sent',
  analyticsFirstConnectSent: '@corvath:analytics_first_connect_sent',
  installAttributionPending: '@corvath:install_attribution_pending',
  installAttributionSent: '@corvath:install_attribution_sent',
  pushEventAppOpenedOnce: '@corvath:push_event_app_opened_once',
  diagnosticsThrottle: '@corvath:diag_throttle_v1',
  diagnosticsPendingReports: '@corvath:diag_pending_reports_v1',
} as const;

/** Entries of the account that is signed in. */
export const ACCOUNT_KEYS = {
  authToken: '@corvath:auth_token',
  refreshToken: '@corvath:refresh_token',
  offlineSession: '@corvath:offline_session_v1',
  queryCache: 'corvath:rq_cache',
  guestMode: '@corvath:guest_mode',
  userRole: '@corvath:user_role',
  identityPending: '@corvath:identity_pending',
  /** New tokens are stored while the account before them isn't wiped yet. */
  unfinishedSignIn: '@corvath:unfinished_sign_in',
  /** The user has logged out, and the tokens are still there. */
  unfinishedLogout: '@corvath:unfinished_logout',
  telegramAuthMode: '@corvath:telegram_auth_mode',
  signInRequestedAt: '@corvath:sign_in_requested_at',
  trialStart: '@corvath:trial_start',
  pendingTrialAfterAuth: '@corvath:pending_trial_after_auth',
  currentDeviceId: '@corvath:current_device_id',
  activeDeviceId: '@corvath:active_device_id',

  vpnSubscriptionAccess: '@corvath:vpn_subscription_access',
  vpnAccessValidUntil: '@corvath:vpn_access_valid_until',
  /** Whether the access goes on by itself after that. */
  vpnAccessRenews: '@corvath:vpn_access_renews',
  vpnStatus: '@corvath:vpn_status',
  vlessSubscriptionUrl: '@corvath:vless_subscription_url',
  vlessConfigs: '@corvath:vless_configs',
  vlessSubscriptionB64: '@corvath:vless_subscription_b64',
  vlessSubscriptionDecoded: '@corvath:vless_subscription_decoded',
  subscriptionParsedMeta: '@corvath:subscription_parsed_meta',
  vlessUriById: '@corvath:vless_uri_by_id',
  subscriptionRoutingOverlay: '@corvath:subscription_routing_overlay_v1',
  protectionBaseline: '@corvath:protection_baseline_v1',

  locationsCache: '@corvath:locations_cache',
  locationsCacheTime: '@corvath:locations_cache_ts',
  locationConfigIds: '@corvath:vless_cfg_location_ids',
  locationConfig: '@corvath:vless_cfg_',
  bestLocation: '@corvath:best_location_ping_json',
  bestLocationTime: '@corvath:best_location_ping_ts',
  selectedLocation: '@corvath:selected_location',
  /** Favourite and recent places that the list of servers lacks at present. */
  goneLocations: '@corvath:gone_locations',
  networkSwitchOriginLocationId: '@corvath:network_switch_origin_location_id',

  streak: '@corvath:streak',
  /** A gift that was being redeemed when the answer got lost. */
  giftRedemption: '@corvath:gift_redemption',
  /** Typed to the support desk and not sent yet. */
  supportDraft: '@corvath:support_draft',
  /** Sent to the support desk, and not known to have arrived. */
  supportSent: '@corvath:support_sent',
  /** A camera or gallery is open for a message to the support desk. */
  supportPicking: '@corvath:support_picking',
  pushEventQueue: '@corvath:event_queue_v1',
  /** The last message that came while nobody saw the application. */
  pendingPushPayload: '@corvath:pending_push_payload',
  /** The user wants no push messages, and the service hasn't heard of it yet. */
  pushRefusalUnsent: '@corvath:push_refusal_unsent',
  /** A member wants none on this device; the service only knows what the owner wants. */
  pushRefusedByMember: '@corvath:push_refused_by_member',
  /** Set while this device's push token is for this account. Without it, what the service sends there is unwanted. */
  pushTokenIsOwn: '@corvath:push_token_is_own',
  saveAccessMilestone: '@corvath:save_access_milestone_',
  saveAccessTraffic: '@corvath:save_access_traffic:',
  saveAccessSnooze: '@corvath:save_access_snooze:',
} as const;

/** Both tables under one name, for `getString` and `setString`. */
export const APP_STORAGE_KEYS = { ...DEVICE_KEYS, ...ACCOUNT_KEYS };

const WHOLE = new Set<string>(Object.values(ACCOUNT_KEYS));
const STARTS = [...WHOLE].filter((key) => /[:_]$/.test(key));

export function isOfAccount(key: string): boolean {
  return WHOLE.has(key) || STARTS.some((start) => key.startsWith(start));
}
