/** How the service steers installed applications, and how this backend misbehaves on request. */
export interface RemoteControl {
  origins: Record<'primary' | 'fallback', OriginMode>;
  /** How much later a "slow" origin answers. */
  slowMs: number;
  newGuest: 'free' | 'trial';
  accessTokenSeconds: number;
  refreshGraceSeconds: number;
  refuseRefresh: boolean;
  /** Subscription links for other clients are still being made. */
  linksPending: boolean;
  /** The code that every sign-in e-mail would carry. No e-mail is ever sent. */
  emailCode: string;
  appConfig: Record<string, unknown> & { feature_flags: Record<string, boolean> };
  incidents: Record<string, unknown>[];
  /** The newest packages outside the store: phones and TV sets. */
  release: { version: string; versionCode: number };
  /** How packages arrive: "slow" takes some 15 s, "damaged" has a wrong byte. */
  packages: 'ok' | 'slow' | 'damaged';
  surveys: Record<string, unknown>[];
  messages: Record<string, unknown>[];
  reviewAllowed: boolean;
  faults: Fault[];
}

/** "ok" answers, "slow" answers late, "silent" never answers, "failing" answers 503. */
type OriginMode = 'ok' | 'slow' | 'silent' | 'failing';
export const ORIGIN_MODES: readonly OriginMode[] = ['ok', 'slow', 'silent', 'failing'];

/** What goes wrong with the next requests whose path begins with `path`, or fits it. */
export interface Fault {
  path: string | RegExp;
  method?: string;
  origin?: 'primary' | 'fallback';
  /** How many requests it meets; once by default. */
  times?: number;
  /** Begin this much later: the application may have given up by then. */
  startAfterMs?: number;
  /** Refuse with this status instead of doing the work. */
  status?: number;
  code?: string;
  /** Under which name the code stands in the body. */
  codeField?: 'error_code' | 'errorCode' | 'code';
  error?: string;
  data?: unknown;
  /** Do the work, then answer this much later. */
  delayMs?: number;
  /** Do the work, then answer once this is settled. */
  answerAfter?: Promise<unknown>;
  /** Do the work, then drop the connection without an answer. */
  loseAnswer?: boolean;
  /** Answer with exactly this body, status 200 unless `status` says otherwise. */
  body?: unknown;
}

export function createRemoteControl(): RemoteControl {
  return {
    origins: { primary: 'ok', fallback: 'ok' },
    slowMs: 7000,
    newGuest: 'free',
    accessTokenSeconds: 900,
    refreshGraceSeconds: 60,
    refuseRefresh: false,
    linksPending: false,
    emailCode: '424242',
    appConfig: {
      force_update: false,
      min_supported_version: '1.0.0',
      latest_version: '1.2.10',
      update_url: 'https://corvath.example/android/',
      update_message: '',
      distribution_channel: 'direct',
      banner: { active: false, message: '', type: 'info' },
      feature_flags: {
        mobile_incidents_v1: true,
        mobile_explicit_auto_renew_v1: true,
        mobile_safe_access_replacement_v1: true,
        mobile_account_identities_v1: true,
        mobile_renewal_retention_v1: true,
      },
    },
    incidents: [],
    release: { version: '1.2.10', versionCode: 10210 },
    packages: 'ok',
    surveys: [],
    messages: [],
    reviewAllowed: true,
    faults: [],
  };
}

/** Takes the fault that this request meets, if any, and counts it. */
export function takeFault(
  control: RemoteControl,
  request: { method: string; path: string; origin: string },
): Fault | undefined {
  const fault = control.faults.find(
    (one) =>
      (typeof one.path === 'string' ? request.path.startsWith(one.path) : one.path.test(request.path)) &&
      (!one.method || one.method.toUpperCase() === request.method) &&
      (!one.origin || one.origin === request.origin),
  );
  if (!fault) return undefined;
  fault.times = (fault.times ?? 1) - 1;
  if (fault.times <= 0) control.faults.splice(control.faults.indexOf(fault), 1);
  return fault;
}
