/*
 * Keeps a table of named switches and the function that turns one of them on a given
 * `BackendState`. Small builders make the entries as the module loads: each fixes a group and
 * wraps a callback either as a `service` action on the whole state or as an `account` action on
 * one account. `turnSwitch` looks up the name, runs the action and chooses the account where one
 * is needed. No state is held between turns: an action changes the state it is handed, much of it
 * under `control`.
 */
import { confirmInTelegram } from './endpoints/signIn';
import { closeTicket, noteFromSystem, replyFromSupport, sendPictureFromSupport } from './endpoints/support';
import { Fault, ORIGIN_MODES, RemoteControl } from './remoteControl';
import { expireAccessTokens } from './sessions';
import { runOut } from './payments';
import { takeDeviceSlot, usedSlots } from './accounts';
import { BRANCHING_SURVEY, showMessage, SURVEY, tellIncident } from './examples';
import { DAY, freePlan, inFuture, paidPlan, trialPlan } from './plans';
import { Account, BackendState } from './state';

/** The requests that bring a text to support: to a new ticket, or to an open one. */
const SUPPORT_TEXT = /^\/support\/tickets\/([^/]+\/messages\/)?$/;
/**
 * A constant, unlike the hoisted builder functions further down, so it has to stand above
 * `SWITCHES`, which passes it to `choice` while the module loads.
 */
const controlOf = ({ control }: BackendState) => control;

/**
 * The builders give an entry either `account` or `service`, not both. `turnSwitch` would accept
 * both and run `service` first.
 */
interface Switch {
  group: string;
  label: string;
  /** Changes one account: the one that was seen last, unless another is named. */
  account?: (account: Account, state: BackendState) => void;
  /**
   * Needs no account, so it can be turned while the state has none.
   */
  service?: (state: BackendState) => void;
  /**
   * Set for the entries of `choice` and for `update-none`. Where it is missing, the entry gives no
   * reading of the state, which is not the same as being off.
   */
  isOn?: (state: BackendState) => boolean;
}

/** Everything that a person or a test can turn, by name. */
export const SWITCHES: Record<string, Switch> = {
  ...originModes('Primary origin', 'primary'),
  ...originModes('Fallback origin', 'fallback'),

  'plan-free': plan('Free tier', (account) => (account.plan = freePlan())),
  'plan-free-80': plan('Free tier, 80 % used', (account) => useTraffic(account, 0.8)),
  'plan-free-100': plan('Free tier, used up', (account) => useTraffic(account, 1)),
  'plan-trial': plan('Trial, 3 days', (account) => (account.plan = trialPlan())),
  'plan-paid': plan('Paid, 30 days', (account) => (account.plan = paidPlan())),
  'plan-expired': plan('Expired', (account) => {
    // Read before the next line replaces the plan and its status. A trial ends as an expired
    // trial; any other status, the free tier included, ends as an expired paid plan.
    const wasTrial = account.plan.status === 'trial';
    account.plan = wasTrial ? trialPlan() : paidPlan();
    account.plan.endsAt = inFuture(-DAY);
    // A trial holds its end twice. Without this line `trialEndsAt` would keep the value of the
    // fresh trial and contradict `endsAt`.
    if (wasTrial) account.plan.trialEndsAt = account.plan.endsAt;
  }),
  'slots-full': plan('Device slots full', (account, state) => {
    // Asked again after each slot, so devices that are already there count: with a limit of 5 and
    // 2 slots used, three are added. An account at or above its limit is left alone. The loop ends
    // only because each call is expected to raise `usedSlots`.
    while (usedSlots(account) < account.plan.maxDevices) {
      // Counted from the list of devices, so an account that has two begins with `other-device-3`.
      const number = account.devices.length + 1;
      // `slots-free` recognises these devices by the prefix `other-device-`, so the two have to
      // change together.
      takeDeviceSlot(state, account, `other-device-${number}`, { name: `Phone ${number}`, type: 'android' });
    }
  }),
  'slots-taken-by-others': plan('All slots taken by others', (account, state) => {
    // Drops the account's own devices first; otherwise they would keep their slots and the filling
    // below would only add to them.
    account.devices = [];
    // Looked up when the switch is turned, by which time the table is complete. Called directly,
    // because `turnSwitch` would have to find the account again.
    SWITCHES['slots-full']!.account!(account, state);
  }),
  'slots-free': plan('Device slots free', (account) => {
    // A device without a `clientDeviceId` stays: the optional call gives undefined, and its
    // negation is true.
    account.devices = account.devices.filter((one) => !one.clientDeviceId?.startsWith('other-device-'));
  }),
  ...choice('Links for other apps', controlOf, 'linksPending', {
    'links-pending': ['Still being prepared', true],
    'links-ready': ['Ready', false],
  }),
  'deletion-completed': plan('Deletion completed', ({ deletion }) => {
    // Completes only a deletion that exists. Without one nothing changes, yet `turnSwitch` still
    // answers true, since it found the account.
    if (deletion) deletion.status = 'completed';
  }),

  'tokens-expire': service('Session', 'Expire access tokens', expireAccessTokens),
  ...choice('Session', controlOf, 'refuseRefresh', {
    'refresh-refused': ['Refuse to refresh', true],
    'refresh-ok': ['Refresh again', false],
  }),

  'next-email-code-expired': next('E-mail code is expired', {
    path: '/auth/email/verify/',
    status: 400,
    code: 'email_code_expired',
    error: 'Код устарел. Запросите новый.',
  }),
  'next-email-conflict': next('E-mail belongs to another account', {
    path: '/auth/email-bind/verify/',
    status: 409,
    code: 'email_conflict',
    codeField: 'code',
    error: 'Этот адрес уже используется другим аккаунтом',
  }),
  'next-email-limited': next('Too many e-mail codes (429)', {
    path: '/auth/email/start/',
    status: 429,
    code: 'rate_limited',
    error: 'Слишком много попыток. Подождите немного.',
  }),
  'next-payment-lost': next('Payment is created, answer is lost', {
    path: '/payments/yookassa/create/',
    loseAnswer: true,
    times: 2, // the client asks the fallback origin at once
  }),
  'next-payment-timeout': next('Payment is created, answer comes after the time-out', {
    path: '/payments/yookassa/create/',
    delayMs: 16_000,
    times: 2,
  }),
  'next-payment-failing': next('Payment fails (503)', { path: '/payments/yookassa/create/', status: 503 }),
  'next-unlink-lost': next('Sign-in method is unlinked, answers are lost (until “Nothing”)', {
    path: '/account/identities/unlink/',
    loseAnswer: true,
    times: 20, // the client asks the fallback origin at once, and a browser repeats it on every open connection
  }),
  'next-tv-approval-lost': next('TV is approved, answer is lost', {
    path: '/tv-pairing/approve/',
    loseAnswer: true,
    times: 4, // a browser repeats it on every open connection
  }),
  'next-support-slow': next('Text to support takes 12 s', {
    path: SUPPORT_TEXT,
    method: 'POST',
    startAfterMs: 12_000,
  }),
  'next-support-lost': next('Text to support arrives, answer is lost', {
    path: SUPPORT_TEXT,
    method: 'POST',
    loseAnswer: true,
  }),
  'next-any-429': next('Any request: too many (429)', {
    path: '/',
    status: 429,
    code: 'rate_limited',
    error: 'Слишком много запросов',
  }),
  'faults-clear': service('Next request', 'Nothing', ({ control }) => (control.faults = [])),

  ...choice('Payments', ({ commerce }: BackendState) => commerce, 'successDelayMs', {
    'payments-at-once': ['Succeed at once', 0],
    'payments-delayed': ['Succeed 20 s later', 20_000],
  }),
  'payments-run-out': service('Payments', 'Open payments run out', ({ commerce }) =>
    commerce.payments.forEach(runOut),
  ),

  'pairings-run-out': service('TV', 'QR codes on TVs expire', ({ pairings }) =>
    pairings.forEach((pairing) => (pairing.expiresAt = Date.now())),
  ),

  ...choice('New guests', controlOf, 'newGuest', {
    'guests-free': ['Free tier', 'free'],
    'guests-trial': ['Trial', 'trial'],
  }),

  'update-none': service(
    'Releases',
    'No update',
    (state) => offerVersion(state, '1.2.10', 10210),
    ({ control }) => control.release.versionCode === 10210,
  ),
  'update-newer': service('Releases', 'Newer version', (state) => offerVersion(state, '1.3.0', 10300)),
  'update-forced': service('Releases', 'Forced update', (state) => offerVersion(state, '1.3.0', 10300, true)),
  ...choice('Releases', controlOf, 'packages', {
    'package-ok': ['Packages arrive', 'ok'],
    'package-slow': ['Packages take long', 'slow'],
    'package-damaged': ['Packages are damaged', 'damaged'],
  }),
  ...choice('Releases', ({ control }: BackendState) => control.appConfig, 'distribution_channel', {
    'channel-direct': ['Packages from the web', 'direct'],
    'channel-store': ['Updates through the store', 'store'],
  }),
  // The application shows the banner only while the incident feature is off.
  'banner-on': service('Notices', 'Banner', ({ control }) => {
    control.appConfig.feature_flags.mobile_incidents_v1 = false;
    control.appConfig.banner = {
      active: true,
      message: 'Сегодня ночью плановые работы',
      english: { message: 'Planned work on our servers tonight' },
      type: 'warning',
    };
  }),
  'banner-off': service('Notices', 'No banner', ({ control }) => {
    // Restores the flag that `banner-on` cleared; replacing the banner alone would leave the
    // incident feature off.
    control.appConfig.feature_flags.mobile_incidents_v1 = true;
    // Assigned as a whole, not patched, so the `english` text from `banner-on` goes as well.
    control.appConfig.banner = { active: false, message: '', type: 'info' };
  }),
  'incident-start': incident('investigating'),
  'incident-monitoring': incident('monitoring'),
  'incident-resolve': incident('resolved'),
  'incident-clear': service('Notices', 'No incident', ({ control }) => (control.incidents = [])),

  'support-reply': support('Unread support reply', (state, account) =>
    replyFromSupport(state, account, 'Здравствуйте! Проверили, всё готово.'),
  ),
  'support-picture': support('Support sends a picture', sendPictureFromSupport),
  'support-note': support('System note in the ticket', noteFromSystem),
  'support-closes': support('Support closes the ticket', closeTicket),
  'survey-on': service('Messages', 'Survey', ({ control }) => (control.surveys = [SURVEY])),
  'survey-branching': service(
    'Messages',
    'Survey with branches',
    ({ control }) => (control.surveys = [BRANCHING_SURVEY]),
  ),
  'message-toast': message('Toast', 'toast'),
  'message-banner': message('Banner on the home screen', 'inline_banner'),
  'message-card': message('Card on the home screen', 'home_card'),
  'message-sheet': message('Message in a sheet', 'bottom_sheet'),
  'message-fullscreen': message('Message in a dialog', 'fullscreen'),
  'messages-clear': service('Messages', 'No survey, no messages', ({ control }) => {
    control.surveys = [];
    control.messages = [];
  }),

  'telegram-confirm': service('Telegram', 'Confirm the newest link', (state) => {
    // Keys come in the order of insertion, so the last one belongs to the link added last. With no
    // links `at(-1)` gives undefined and nothing is confirmed, though the turn still counts as
    // done.
    const newest = [...state.telegramLinks.keys()].at(-1);
    if (newest) confirmInTelegram(state, newest, '700100');
  }),
};

/** Turns one switch; false when there is no such switch, or no account for it. */
export function turnSwitch(state: BackendState, name: string, accountId?: string): boolean {
  // Looks at own keys only: a plain index would also find inherited names such as `constructor`
  // and take them for switches.
  const found = Object.hasOwn(SWITCHES, name) ? SWITCHES[name] : undefined;
  if (!found) return false;
  found.service?.(state);
  // A switch without an account action is done at this point, even if its service action found
  // nothing to change.
  if (!found.account) return true;
  // An id that is given but unknown yields undefined and so false; it doesn't fall back to the
  // latest account. An empty id counts as none given.
  const account = accountId ? state.accounts.get(accountId) : latestAccount(state);
  if (account) found.account(account, state);
  return account !== undefined;
}

/** The account whose device was seen last. */
export function latestAccount(state: BackendState): Account | undefined {
  // Takes the last session in the order of the collection; no times are compared, so that order
  // decides who counts as latest.
  const session = [...state.sessions.values()].at(-1);
  // The last account steps in both when there is no session and when the session's account is
  // gone. Undefined is left only for a state without accounts.
  return (session && state.accounts.get(session.accountId)) ?? [...state.accounts.values()].at(-1);
}

/**
 * Names each switch after the origin and the mode, joined by a hyphen, so the prefixes `primary-`
 * and `fallback-` keep the two sets apart when both are spread into one table.
 */
function originModes(group: string, origin: keyof RemoteControl['origins']): Record<string, Switch> {
  // The mode serves as label and as value. `as const` keeps the inner pair a tuple; widened to an
  // array it wouldn't fit what `choice` takes.
  const modes = ORIGIN_MODES.map((mode) => [`${origin}-${mode}`, [mode, mode]] as const);
  return choice(group, ({ control }: BackendState) => control.origins, origin, Object.fromEntries(modes));
}

/** A switch for each value that a setting can take. */
function choice<T extends object, K extends keyof T>(
  group: string,
  settings: (state: BackendState) => T,
  key: K,
  values: Record<string, readonly [label: string, value: T[K]]>,
): Record<string, Switch> {
  // `settings` is called at every turn and every test, not once, so the switches still reach the
  // right object after a part of the state was replaced. The strict comparison suits the plain
  // values used here: at a `successDelayMs` of 20,000 `payments-delayed` is on and
  // `payments-at-once` off, and at a value outside the list neither is.
  const switches = Object.entries(values).map(([name, [label, value]]) => [
    name,
    service(
      group,
      label,
      (state) => (settings(state)[key] = value),
      (state) => settings(state)[key] === value,
    ),
  ]);
  return Object.fromEntries(switches);
}

/**
 * Lets callbacks return whatever their expression yields, such as an assigned value or the new
 * length from `push`.
 */
function service(
  group: string,
  label: string,
  turn: (state: BackendState) => unknown,
  isOn?: (state: BackendState) => boolean,
): Switch {
  // `void` discards that result, a promise included, so nothing waits for it. Spreading an
  // undefined `isOn` adds no key, which leaves the property absent.
  return { group, label, service: (state) => void turn(state), ...(isOn && { isOn }) };
}

/**
 * Serves the entries for device slots and deletion too, not just plans: what they share is the
 * group and the need for an account.
 */
function plan(label: string, turn: (account: Account, state: BackendState) => unknown): Switch {
  return { group: 'Account', label, account: (account, state) => void turn(account, state) };
}

/**
 * Swaps the arguments: the support actions take the state first, while `turnSwitch` passes the
 * account first.
 */
function support(label: string, act: (state: BackendState, account: Account) => void): Switch {
  return { group: 'Messages', label, account: (account, state) => act(state, account) };
}

function message(label: string, surface: string): Switch {
  return service('Messages', label, ({ control }) => showMessage(control, surface));
}

/**
 * The type is read from the second parameter of `tellIncident`, so a status that function doesn't
 * accept fails to compile here.
 */
function incident(status: Parameters<typeof tellIncident>[1]): Switch {
  return service('Notices', `Incident: ${status}`, ({ control }) => tellIncident(control, status));
}

/**
 * Adds to the faults already waiting, so turning two of these, or one twice, leaves two entries
 * until `faults-clear` empties the list.
 */
function next(label: string, fault: Fault): Switch {
  // Pushes a copy because the literal in the table lives as long as the module: a change made to
  // the queued fault, such as counting down `times`, must not reach the next turn.
  return service('Next request', label, ({ control }) => control.faults.push({ ...fault }));
}

/**
 * Keeps `release` and the app configuration on the same version. `forced` is written either way,
 * so a later unforced offer lifts an earlier forced one. Forced, version 1.3.0 is also the minimum
 * supported; otherwise the minimum is 1.0.0.
 */
function offerVersion({ control }: BackendState, version: string, versionCode: number, forced = false): void {
  control.release = { version, versionCode };
  // Merges into the existing object, so the banner, the feature flags and the distribution channel
  // survive.
  Object.assign(control.appConfig, {
    latest_version: version,
    force_update: forced,
    min_supported_version: forced ? version : '1.0.0',
  });
}

/**
 * Puts the account on a fresh free plan first, so a paid or trial plan is lost, and then sets the
 * usage as a share of that plan's limit.
 */
function useTraffic(account: Account, ratio: number): void {
  account.plan = freePlan();
  // Rounded up to whole bytes, so the usage never falls short of the share: 0.8 of 1,001 bytes
  // becomes 801, and a ratio of 1 gives exactly the limit. Relies on the free plan having a limit.
  account.plan.trafficUsedBytes = Math.ceil(account.plan.trafficLimitBytes! * ratio);
}
