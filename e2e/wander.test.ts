import type { Page } from 'playwright-core';
import { newTelegramToken } from '../backend/endpoints/signIn';
import { turnSwitch } from '../backend/switches';
import type { DeviceHandle } from '../src/platform/web/deviceHandle';
import { onDevice, Stage } from './device';
import { readyPhone } from './home';
import { look, pressSomething, typeSomething } from './wanderer';

/**
 * Somebody presses everything in any order, while links, messages, drops, faults and restarts come as they like.
 * By hand: WANDER_SEED=7 WANDER_SECONDS=600 WANDER_LOG=1 npm test -- wander
 */
const SEED = Number(process.env.WANDER_SEED ?? 1);
const SECONDS = Number(process.env.WANDER_SECONDS ?? 45);

/** Longer than any state that the application may still be finding out about. */
const PATIENCE_MS = 8000;

const DEVICES = ['phone', 'tablet', 'spare-phone'];
const PEOPLE = ['700100', '700101', '700102'];
const LINKS =
  'home profile devices settings locations plans offer gift support help routing save-access connect disconnect'.split(
    ' ',
  );
const PUSHES = ['Plans', 'Support', 'Devices', 'PayHistory', 'Trust', 'About', 'SaveAccess', 'Checkout'];
const SWITCHES =
  `plan-free plan-free-100 plan-trial plan-paid plan-expired tokens-expire support-reply support-closes survey-on
  message-toast message-sheet message-card message-fullscreen messages-clear incident-start incident-clear
  next-payment-lost next-payment-failing next-any-429 slots-taken-by-others slots-free payments-delayed
  payments-at-once`.split(/\s+/);
const TEXTS = [
  'typed@elsewhere.example',
  '424242',
  '000000',
  'CRVT-2222-3333-4444-5555',
  'Hello there',
  'ya.ru',
];

let stage: Stage;
beforeAll(async () => {
  stage = await Stage.set();
});
afterAll(() => stage.strike());

test(
  'whatever happens, the protection is told as it is, accounts stay apart, and nothing is paid twice',
  async () => {
    await stage.newPhone();
    const walks: Walk[] = [];
    for (const device of DEVICES) {
      const page = await readyPhone(stage, device);
      const walk = new Walk(page, SEED * DEVICES.length + walks.length);
      page.on('pageerror', (error) => walk.complain(`The page failed: ${error.stack ?? error}`));
      // What the application opens outside of itself is of no interest here.
      page.on('popup', (other) => void other.close().catch(() => undefined));
      walks.push(walk);
    }
    const end = Date.now() + SECONDS * 1000;
    const isOver = () => Date.now() > end || walks.some(({ complaints }) => complaints.length > 0);
    const wander = async (walk: Walk) => {
      while (!isOver()) await walk.step();
    };
    await Promise.all(walks.map(wander));
    expect(walks.map((walk) => walk.report()).join('')).toBe('');
  },
  SECONDS * 1000 + 120_000,
);

class Walk {
  readonly complaints: string[] = [];
  private readonly steps: string[] = [];
  private typed: string | null = null;
  /** Since when something wrong has been in sight without a pause. */
  private readonly wrongSince = new Map<string, number>();

  constructor(
    private readonly page: Page,
    private seed: number,
  ) {}

  complain(words: string): void {
    this.complaints.push(words);
  }

  report(): string {
    if (this.complaints.length === 0) return '';
    return [...this.complaints, `Seed ${SEED}, the last steps:`, ...this.steps.slice(-40)].join('\n');
  }

  async step(): Promise<void> {
    const [name, act, keepsText = false] = this.weighted();
    const outcome = await act().catch((error) => `failed: ${error}`);
    this.steps.push(`${name}${outcome ? `: ${outcome}` : ''}`);
    if (process.env.WANDER_LOG) console.error(this.steps.at(-1));
    if (!keepsText) this.typed = name === 'types' ? this.typed : null;
    await this.page.waitForTimeout(this.random(4) === 0 ? 100 : 5);
    await this.check();
  }

  private weighted(): [name: string, act: () => Promise<unknown>, keepsText?: boolean] {
    const { page } = this;
    const { state } = stage.backend;
    const device = (act: (device: DeviceHandle) => unknown) => () => onDevice(page, act as never);
    const roll = this.random(100);
    if (roll < 58)
      return [
        'presses',
        () => page.evaluate(pressSomething, { n: this.random(1000), isEager: this.random(3) === 0 }),
      ];
    if (roll < 66) {
      const text = this.pick(TEXTS);
      return [
        'types',
        async () => {
          const field = await page.evaluate(typeSomething, { n: this.random(9), text });
          await page.waitForTimeout(30);
          // A field may take only a part of it.
          this.typed = (await page.evaluate(look)).typed;
          return field && `${text} into ${field}`;
        },
      ];
    }
    if (roll < 71) {
      const link = this.pick(LINKS);
      return [`follows ${link}`, () => page.evaluate(`device.openLink('zavoruzazu://${link}')`)];
    }
    if (roll < 74) {
      const screen = this.pick(PUSHES);
      return [
        `opens a message about ${screen}`,
        () => page.evaluate(`device.push.tap({screen:'${screen}'})`),
      ];
    }
    if (roll < 76) {
      const person = this.pick(PEOPLE);
      const token = newTelegramToken(state, person);
      return [
        `is asked to sign in as ${person}`,
        () => page.evaluate(`device.openLink('zavoruzazu://auth?token=${token}')`),
      ];
    }
    if (roll < 84) {
      const name = this.pick(SWITCHES);
      return [`service: ${name}`, async () => void turnSwitch(state, name)];
    }
    const happenings: [string, () => Promise<unknown>, boolean?][] = [
      ['the system takes the tunnel down', device((one) => one.vpn.drop('system')), true],
      ['the server fails', device((one) => one.vpn.drop('serverFailure')), true],
      ['the tunnel dies', device((one) => one.vpn.dieSilently()), true],
      ['the tunnel is repaired', device((one) => one.vpn.dropAndRestore(500)), true],
      ['no network', device((one) => one.network('none')), true],
      ['mobile data', device((one) => one.network('cellular')), true],
      ['Wi-Fi', device((one) => one.network('wifi')), true],
      [
        'leaves and comes back',
        device((one) => {
          one.background();
          one.foreground();
        }),
        true,
      ],
      ['the keychain fails', device((one) => one.faults.keychain!.failNext('getGenericPassword')), true],
      ['the keychain is full', device((one) => one.faults.keychain!.failNext('setGenericPassword')), true],
      ['the store fails', device((one) => one.faults.keyValue!.failNext('setItem')), true],
      ['back', device((one) => one.back())],
      ['back', device((one) => one.back())],
      [
        'an answer is lost',
        async () => void state.control.faults.push({ path: '/', loseAnswer: true, times: 2 }),
        true,
      ],
    ];
    // A restart takes as long as thirty other steps.
    if (this.random(12) === 0) return ['restarts', async () => void (await page.reload())];
    return this.pick(happenings);
  }

  private async check(): Promise<void> {
    const seen = await this.page.evaluate(look).catch(() => null);
    if (!seen) return;
    const { says, hasTunnel, text, typed } = seen;
    this.watch('“Protected” without a tunnel', says === 'protected' && !hasTunnel);
    this.watch('“Not protected” over a tunnel', says === 'not protected' && hasTunnel);
    if (text.includes('Something went wrong') && text.includes('Reload')) this.complain('A screen failed');
    if (this.typed !== null && typed !== this.typed) {
      this.complain(`The text “${this.typed}” is ${typed === null ? 'gone' : `“${typed}” now`}`);
    }
    const people = PEOPLE.filter((person) => text.includes(person));
    this.watch(`${people} in another account`, people.length > 0 && !(await this.isSignedInAs(people)));
    const { commerce } = stage.backend.state;
    const paid = [...commerce.payments.values()].filter(({ paidAt }) => paidAt !== null);
    for (const [index, one] of paid.entries()) {
      const again = paid.slice(0, index).find((earlier) => {
        const isSame = earlier.accountId === one.accountId && earlier.kind === one.kind;
        return isSame && earlier.paidAt! > Date.parse(one.createdAt);
      });
      if (again) this.complain(`Payments ${again.id} and ${one.id} were open at once, and both were paid`);
    }
  }

  private async isSignedInAs(people: string[]): Promise<boolean> {
    const { secrets } = await onDevice(this.page, (device) => device.stored());
    const [, payload = ''] = JSON.parse(
      secrets['com.corvath.vpn.auth_token'] ?? '{"password":""}',
    ).password.split('.');
    const { sub } = JSON.parse(Buffer.from(payload, 'base64url').toString() || '{}');
    return people.join() === stage.backend.state.accounts.get(sub)?.telegramId;
  }

  /** What is wrong for a moment is being found out about; what stays wrong isn't. */
  private watch(what: string, isWrong: boolean): void {
    if (!isWrong) return void this.wrongSince.delete(what);
    const since = this.wrongSince.get(what) ?? Date.now();
    this.wrongSince.set(what, since);
    if (Date.now() - since > PATIENCE_MS) this.complain(`${what} for ${Date.now() - since} ms`);
  }

  private random(below: number): number {
    this.seed = (Math.imul(this.seed, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((this.seed / 2 ** 32) * below);
  }

  private pick<T>(from: readonly T[]): T {
    return from[this.random(from.length)]!;
  }
}
