import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page, Request } from 'playwright-core';
import { newTelegramToken } from '../backend/endpoints/signIn';
import { turnSwitch } from '../backend/switches';
import type { DeviceHandle } from '../src/platform/web/deviceHandle';
import { onDevice, setStage } from './device';
import { readyPhone } from './home';
import { look, pressSomething, readField, typeSomething } from './wanderer';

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

const PICTURE = join(tmpdir(), 'wander.png');

const stage = setStage();

test(
  'whatever happens, the protection is told as it is, accounts stay apart, and nothing is paid twice',
  async () => {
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
    for (const walk of walks) await walk.photograph();
    expect(walks.map((walk) => walk.report()).join('')).toBe('');
  },
  SECONDS * 1000 + 120_000,
);

type Step = [name: string, act: () => Promise<unknown>];

class Walk {
  readonly complaints: string[] = [];
  private readonly steps: string[] = [];
  /** What was asked of the service and may still change the page. */
  private readonly sending = new Set<Request>();
  /** Since when something wrong has been in sight without a pause. */
  private readonly wrongSince = new Map<string, number>();

  constructor(
    private readonly page: Page,
    private seed: number,
  ) {
    page.on('request', (request) => {
      const isForUser = request.method() !== 'GET' && !/analytics|diagnostics|activity/.test(request.url());
      if (isForUser) this.sending.add(request);
    });
    page.on('requestfinished', (request) => this.sending.delete(request));
    page.on('requestfailed', (request) => this.sending.delete(request));
  }

  complain(words: string): void {
    this.complaints.push(words);
  }

  report(): string {
    if (this.complaints.length === 0) return '';
    return [
      ...this.complaints,
      `Picture: ${PICTURE}`,
      `Seed ${SEED}, the last steps:`,
      ...this.steps.slice(-40),
    ].join('\n');
  }

  async step(): Promise<void> {
    await this.do(this.next());
    await this.page.waitForTimeout(this.random(4) === 0 ? 100 : 5);
    await this.check();
  }

  async photograph(): Promise<void> {
    if (this.complaints.length > 0) await this.page.screenshot({ path: PICTURE });
  }

  private async do([name, act]: Step): Promise<void> {
    const outcome = await act().catch((error) => `failed: ${error}`);
    this.steps.push(typeof outcome === 'string' ? `${name}: ${outcome}` : name);
    if (process.env.WANDER_LOG) console.error(this.steps.at(-1));
  }

  private next(): Step {
    const { page } = this;
    const roll = this.random(100);
    if (roll < 60) {
      const choice = { n: this.random(1000), isEager: this.random(3) === 0 };
      return ['presses', () => page.evaluate(pressSomething, choice)];
    }
    if (roll < 65) return ['writes', () => this.write()];
    if (roll < 70) {
      const link = this.pick(LINKS);
      return [`follows ${link}`, () => page.evaluate(`device.openLink('zavoruzazu://${link}')`)];
    }
    if (roll < 73) {
      const screen = this.pick(PUSHES);
      return [
        `opens a message about ${screen}`,
        () => page.evaluate(`device.push.tap({screen:'${screen}'})`),
      ];
    }
    if (roll < 75) {
      const person = this.pick(PEOPLE);
      const token = newTelegramToken(stage.backend.state, person);
      const link = `device.openLink('zavoruzazu://auth?token=${token}')`;
      return [`is asked to sign in as ${person}`, () => page.evaluate(link)];
    }
    if (roll < 83) {
      const name = this.pick(SWITCHES);
      return [`service: ${name}`, async () => void turnSwitch(stage.backend.state, name)];
    }
    if (roll < 86) return ['back', () => onDevice(page, (device) => device.back()).then(() => undefined)];
    // A restart takes as long as thirty other steps.
    if (roll < 87) return ['restarts', async () => void (await page.reload())];
    return this.happening();
  }

  /** What comes over a phone without its user. */
  private happening(): Step {
    const device = (act: (device: DeviceHandle) => void) => () => onDevice(this.page, act);
    const { faults } = stage.backend.state.control;
    return this.pick<Step>([
      ['the system takes the tunnel down', device((one) => one.vpn.drop('system'))],
      ['the server fails', device((one) => one.vpn.drop('serverFailure'))],
      ['the tunnel dies', device((one) => one.vpn.dieSilently())],
      ['the tunnel is repaired', device((one) => one.vpn.dropAndRestore(500))],
      ['no network', device((one) => one.network('none'))],
      ['mobile data', device((one) => one.network('cellular'))],
      ['Wi-Fi', device((one) => one.network('wifi'))],
      ['the application is left', device((one) => one.background())],
      ['the application is in front', device((one) => one.foreground())],
      ['the keychain fails', device((one) => one.faults.keychain!.failNext('getGenericPassword'))],
      ['the keychain is full', device((one) => one.faults.keychain!.failNext('setGenericPassword'))],
      ['the store fails', device((one) => one.faults.keyValue!.failNext('setItem'))],
      ['an answer is lost', async () => void faults.push({ path: '/', loseAnswer: true, times: 2 })],
    ]);
  }

  /** Types a text, which has to outlast whatever comes over the phone. */
  private async write(): Promise<unknown> {
    const { page } = this;
    await page.waitForTimeout(300);
    if (this.sending.size > 0) return 'nothing, since the page may still change';
    const text = this.pick(TEXTS);
    const field = await page.evaluate(typeSomething, { n: this.random(9), text });
    if (!field) return 'nothing, without a field';
    await page.waitForTimeout(50);
    // A field may take only a part of it.
    const typed = await page.evaluate(readField, field);
    const account = await this.account();
    for (let count = 0; count < 3; count++) {
      await this.do(this.happening());
      await page.waitForTimeout(50);
    }
    const left = await page.evaluate(readField, field);
    if (left !== null && left !== typed) {
      // The tokens of another account come last of all.
      await page.waitForTimeout(3000);
      const isSameAccount = account === (await this.account());
      if (isSameAccount) this.complain(`The text “${typed}” in “${field}” became “${left}”`);
    }
    return `${text} into ${field}`;
  }

  private async check(): Promise<void> {
    const seen = await this.page.evaluate(look).catch(() => null);
    if (!seen) return;
    const { says, hasTunnel, text } = seen;
    this.watch('“Protected” without a tunnel', says === 'protected' && !hasTunnel);
    this.watch('“Not protected” over a tunnel', says === 'not protected' && hasTunnel);
    if (text.includes('Something went wrong') && text.includes('Reload')) this.complain('A screen failed');
    const people = PEOPLE.filter((person) => text.includes(person));
    this.watch(
      'Somebody else’s name in the account',
      people.length > 0 &&
        people.join() !== stage.backend.state.accounts.get(await this.account())?.telegramId,
    );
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

  /** The id of the account whose token the device holds. */
  private async account(): Promise<string> {
    const { secrets } = await onDevice(this.page, (device) => device.stored());
    const token: string = JSON.parse(secrets['com.corvath.vpn.auth_token'] ?? '{"password":""}').password;
    return JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString() || '{}').sub ?? '';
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
