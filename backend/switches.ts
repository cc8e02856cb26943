import { confirmInTelegram } from './endpoints/signIn';
import { closeTicket, noteFromSystem, replyFromSupport, sendPictureFromSupport } from './endpoints/support';
import { Fault, ORIGIN_MODES } from './remoteControl';
import { expireAccessTokens } from './sessions';
import { runOut } from './payments';
import { takeDeviceSlot, usedSlots } from './accounts';
import { DAY, freePlan, inFuture, now, paidPlan, trialPlan } from './plans';
import { Account, BackendState } from './state';

interface Switch {
  group: string;
  label: string;
  /** What is changed for one account; the account that was seen last unless another is named. */
  account?: (account: Account, state: BackendState) => void;
  service?: (state: BackendState) => void;
  isOn?: (state: BackendState) => boolean;
}

/** Everything that a person or a test can turn, by name. */
export const SWITCHES: Record<string, Switch> = {
  ...originSwitches(),

  'plan-free': plan('Free tier', (account) => (account.plan = freePlan())),
  'plan-free-80': plan('Free tier, 80 % used', (account) => useTraffic(account, 0.8)),
  'plan-free-100': plan('Free tier, used up', (account) => useTraffic(account, 1)),
  'plan-trial': plan('Trial, 3 days', (account) => (account.plan = trialPlan(3))),
  'plan-paid': plan('Paid, 30 days', (account) => (account.plan = paidPlan(30))),
  'plan-expired': plan('Expired', (account) => {
    const wasTrial = account.plan.status === 'trial';
    account.plan = wasTrial ? trialPlan(3) : paidPlan(30);
    account.plan.endsAt = inFuture(-DAY);
    if (wasTrial) account.plan.trialEndsAt = account.plan.endsAt;
  }),
  'slots-full': plan('Device slots full', (account, state) => {
    while (usedSlots(account) < account.plan.maxDevices) {
      const number = account.devices.length + 1;
      takeDeviceSlot(state, account, `other-device-${number}`, { name: `Phone ${number}`, type: 'android' });
    }
  }),
  'slots-taken-by-others': plan('All slots taken by others', (account, state) => {
    account.devices = [];
    SWITCHES['slots-full']!.account!(account, state);
  }),
  'slots-free': plan('Device slots free', (account) => {
    account.devices = account.devices.filter((one) => !one.clientDeviceId?.startsWith('other-device-'));
  }),
  'links-pending': service(
    'Links for other apps',
    'Still being prepared',
    ({ control }) => (control.linksPending = true),
    ({ control }) => control.linksPending,
  ),
  'links-ready': service(
    'Links for other apps',
    'Ready',
    ({ control }) => (control.linksPending = false),
    ({ control }) => !control.linksPending,
  ),
  'deletion-completed': plan('Deletion completed', ({ deletion }) => {
    if (deletion) deletion.status = 'completed';
  }),

  'tokens-expire': service('Session', 'Expire access tokens', expireAccessTokens),
  'refresh-refused': service(
    'Session',
    'Refuse to refresh',
    ({ control }) => (control.refuseRefresh = true),
    ({ control }) => control.refuseRefresh,
  ),
  'refresh-ok': service(
    'Session',
    'Refresh again',
    ({ control }) => (control.refuseRefresh = false),
    ({ control }) => !control.refuseRefresh,
  ),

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
  'next-any-429': next('Any request: too many (429)', {
    path: '/',
    status: 429,
    code: 'rate_limited',
    error: 'Слишком много запросов',
  }),
  'faults-clear': service('Next request', 'Nothing', ({ control }) => (control.faults = [])),

  'payments-at-once': service(
    'Payments',
    'Succeed at once',
    ({ commerce }) => (commerce.successDelayMs = 0),
    ({ commerce }) => commerce.successDelayMs === 0,
  ),
  'payments-delayed': service(
    'Payments',
    'Succeed 20 s later',
    ({ commerce }) => (commerce.successDelayMs = 20_000),
    ({ commerce }) => commerce.successDelayMs > 0,
  ),
  'payments-run-out': service('Payments', 'Open payments run out', ({ commerce }) =>
    commerce.payments.forEach(runOut),
  ),

  'pairings-run-out': service('TV', 'QR codes on TVs expire', ({ pairings }) =>
    pairings.forEach((pairing) => (pairing.expiresAt = Date.now())),
  ),

  'guests-free': service(
    'New guests',
    'Free tier',
    ({ control }) => (control.newGuest = 'free'),
    ({ control }) => control.newGuest === 'free',
  ),
  'guests-trial': service(
    'New guests',
    'Trial',
    ({ control }) => (control.newGuest = 'trial'),
    ({ control }) => control.newGuest === 'trial',
  ),

  'update-none': service(
    'Releases',
    'No update',
    (state) => offerVersion(state, '1.2.10', 10210),
    ({ control }) => control.release.versionCode === 10210,
  ),
  'update-newer': service('Releases', 'Newer version', (state) => offerVersion(state, '1.3.0', 10300)),
  'update-forced': service('Releases', 'Forced update', (state) => offerVersion(state, '1.3.0', 10300, true)),
  ...packageSwitches(),
  'channel-direct': config('Packages from the web', { distribution_channel: 'direct' }),
  'channel-store': config('Updates through the store', { distribution_channel: 'store' }),
  // The old banner shows only while the incident feature is off.
  'banner-on': service('Notices', 'Banner', ({ control }) => {
    control.appConfig.feature_flags.mobile_incidents_v1 = false;
    control.appConfig.banner = {
      active: true,
      message: 'Сегодня ночью плановые работы',
      type: 'warning',
    };
  }),
  'banner-off': service('Notices', 'No banner', ({ control }) => {
    control.appConfig.feature_flags.mobile_incidents_v1 = true;
    control.appConfig.banner = { active: false, message: '', type: 'info' };
  }),
  'incident-start': service('Notices', 'Incident: investigating', (state) =>
    tellIncident(state, 'investigating', 'Проверяем, почему соединение работает медленнее обычного'),
  ),
  'incident-monitoring': service('Notices', 'Incident: monitoring', (state) =>
    tellIncident(state, 'monitoring', 'Исправили, наблюдаем'),
  ),
  'incident-resolve': service('Notices', 'Incident: resolved', (state) =>
    tellIncident(state, 'resolved', 'Всё снова работает'),
  ),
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
  'message-toast': service('Messages', 'Toast', (state) => showMessage(state, 'toast')),
  'message-banner': service('Messages', 'Banner on the home screen', (state) =>
    showMessage(state, 'inline_banner'),
  ),
  'message-card': service('Messages', 'Card on the home screen', (state) => showMessage(state, 'home_card')),
  'message-sheet': service('Messages', 'Message in a sheet', (state) => showMessage(state, 'bottom_sheet')),
  'message-fullscreen': service('Messages', 'Message in a dialog', (state) =>
    showMessage(state, 'fullscreen'),
  ),
  'messages-clear': service('Messages', 'No survey, no messages', ({ control }) => {
    control.surveys = [];
    control.messages = [];
  }),

  'telegram-confirm': service('Telegram', 'Confirm the newest link', (state) => {
    const newest = [...state.telegramLinks.keys()].at(-1);
    if (newest) confirmInTelegram(state, newest, '700100');
  }),
};

/** Turns one switch; false when there is no such switch, or no account for it. */
export function turnSwitch(state: BackendState, name: string, accountId?: string): boolean {
  const found = Object.hasOwn(SWITCHES, name) ? SWITCHES[name] : undefined;
  if (!found) return false;
  found.service?.(state);
  if (!found.account) return true;
  const account = accountId ? state.accounts.get(accountId) : latestAccount(state);
  if (account) found.account(account, state);
  return account !== undefined;
}

/** The account whose device was seen last. */
export function latestAccount(state: BackendState): Account | undefined {
  const session = [...state.sessions.values()].at(-1);
  return (session && state.accounts.get(session.accountId)) ?? [...state.accounts.values()].at(-1);
}

function originSwitches(): Record<string, Switch> {
  const switches: Record<string, Switch> = {};
  for (const origin of ['primary', 'fallback'] as const) {
    for (const mode of ORIGIN_MODES) {
      switches[`${origin}-${mode}`] = service(
        `${origin === 'primary' ? 'Primary' : 'Fallback'} origin`,
        mode,
        ({ control }) => (control.origins[origin] = mode),
        ({ control }) => control.origins[origin] === mode,
      );
    }
  }
  return switches;
}

function packageSwitches(): Record<string, Switch> {
  const labels = { ok: 'Packages arrive', slow: 'Packages take long', damaged: 'Packages are damaged' };
  return Object.fromEntries(
    (['ok', 'slow', 'damaged'] as const).map((how) => [
      `package-${how}`,
      service(
        'Releases',
        labels[how],
        ({ control }) => (control.packages = how),
        ({ control }) => control.packages === how,
      ),
    ]),
  );
}

function service(
  group: string,
  label: string,
  turn: (state: BackendState) => unknown,
  isOn?: (state: BackendState) => boolean,
): Switch {
  return { group, label, service: (state) => void turn(state), ...(isOn && { isOn }) };
}

function plan(label: string, turn: (account: Account, state: BackendState) => unknown): Switch {
  return { group: 'Account', label, account: (account, state) => void turn(account, state) };
}

function support(label: string, act: (state: BackendState, account: Account) => void): Switch {
  return { group: 'Messages', label, account: (account, state) => act(state, account) };
}

function next(label: string, fault: Fault): Switch {
  return service('Next request', label, ({ control }) => control.faults.push({ ...fault }));
}

function config(label: string, values: Record<string, unknown>): Switch {
  return service(
    'Releases',
    label,
    ({ control }) => Object.assign(control.appConfig, values),
    ({ control }) => Object.entries(values).every(([key, value]) => control.appConfig[key] === value),
  );
}

function offerVersion({ control }: BackendState, version: string, versionCode: number, forced = false): void {
  control.release = { version, versionCode };
  Object.assign(control.appConfig, {
    latest_version: version,
    force_update: forced,
    min_supported_version: forced ? version : '1.0.0',
  });
}

function useTraffic(account: Account, ratio: number): void {
  account.plan = freePlan();
  account.plan.trafficUsedBytes = Math.ceil(account.plan.trafficLimitBytes! * ratio);
}

function tellIncident({ control }: BackendState, status: string, message: string): void {
  const [known] = control.incidents;
  const resolved = status === 'resolved';
  const updates = [{ status, message, published_at: now() }, ...((known?.updates as object[]) ?? [])];
  const incident = {
    id: known?.id ?? `incident-${Date.now()}`,
    revision: updates.length,
    title: 'Сбой в работе серверов',
    summary: message,
    details: 'Часть локаций может подключаться дольше обычного.',
    status,
    severity: resolved ? 'resolved' : 'degraded',
    action_url: 'https://status.corvath.example/',
    started_at: known?.started_at ?? now(),
    resolved_at: resolved ? now() : null,
    updates,
  };
  control.incidents = [incident];
}

function showMessage({ control }: BackendState, surface: string): void {
  control.messages.push({
    key: `${surface}-${control.messages.length + 1}`,
    surface,
    content: {
      icon: '🎁',
      title: 'Подарите месяц другу',
      body: 'Код придёт сразу после оплаты.',
      primary: { label: 'Выбрать подарок', action: 'open', deep_link: 'zavoruzazu://gift' },
      secondary: { label: 'Не сейчас', action: 'dismiss' },
    },
  });
}

const SURVEY = {
  key: 'first_week',
  version: 1,
  title: 'Как вам Corvath?',
  schema: {
    steps: [
      { id: 'score', title: 'Оцените приложение', type: 'rating_5' },
      { id: 'wish', title: 'Чего не хватает?', type: 'free_text', optional: true },
    ],
  },
  display: { dismissible: true },
};

/** Every kind of question; those who would leave are asked why, the others whom they would tell. */
const BRANCHING_SURVEY = {
  key: 'after_a_month',
  version: 1,
  title: 'Месяц с Corvath',
  schema: {
    steps: [
      {
        id: 'stay',
        title: 'Останетесь с нами?',
        subtitle: 'Ответ ни на что не влияет, кроме наших планов.',
        type: 'single_choice',
        options: [
          { value: 'yes', label: 'Да, всё нравится', next: 'mood' },
          { value: 'unsure', label: 'Ещё не знаю' },
          { value: 'no', label: 'Нет', next: 'reasons' },
        ],
      },
      {
        id: 'reasons',
        title: 'Что мешает?',
        type: 'multi_choice',
        next: 'wish',
        options: [
          { value: 'speed', label: 'Скорость' },
          { value: 'drops', label: 'Обрывы связи' },
          { value: 'price', label: 'Цена' },
          { value: 'sites', label: 'Не открываются нужные сайты и приложения' },
        ],
      },
      { id: 'mood', title: 'Как вам приложение?', type: 'emoji_3' },
      { id: 'recommend', title: 'Посоветуете Corvath друзьям?', type: 'nps_0_10' },
      { id: 'again', title: 'Можно спросить вас ещё раз через полгода?', type: 'boolean', next: 'end' },
      { id: 'wish', title: 'Что исправить первым?', type: 'free_text', optional: true },
    ],
  },
  display: { dismissible: true },
};
