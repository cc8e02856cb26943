/*
 * Drives several devices at once through random steps against one backend, and checks after a step
 * whether the page agrees with the device and the service. A Walk owns its page, random numbers,
 * aim and complaints, while the backend and the list of typed texts are shared, so that a leak
 * between accounts can be noticed. The walks run until the time is up or one complains. If none
 * did, the faults are lifted and each walk must arrive at the true state. The test passes when the
 * joined reports are empty.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page, Request } from 'playwright-core';
import { planStatus } from '../backend/plans';
import { turnSwitch } from '../backend/switches';
import type { DeviceHandle } from '../src/platform/web/deviceHandle';
import { onDevice, setStage } from './device';
import { readyPhone } from './home';
import { newAim, PEOPLE, type Aim } from './wanderAims';
import { Purchases } from './wanderPurchases';
import { look, pressSomething, readField, typeSomething } from './wanderer';

/**
 * Somebody presses everything in any order, while links, messages, drops, faults and restarts come as they like.
 * The same seed begins alike; how long each answer takes decides the rest.
 *
 *     WANDER_SECONDS=600 WANDER_LOG=1 npm run wander
 */
const SEED = Number(process.env.WANDER_SEED ?? Date.now() % 100_000);
/**
 * The time for walking only. The test's limit adds 120 seconds for setting up, calming down and
 * taking pictures, so 40 seconds of walking allow 160 in all.
 */
const SECONDS = Number(process.env.WANDER_SECONDS ?? 40);

/** Longer than any state that the application may still be finding out about. */
const PATIENCE_MS = 8000;

const DEVICES = ['phone', 'tablet', 'spare-phone'];
/**
 * Drawn evenly, so an entry listed twice would come twice as often. Changing the length of such a
 * list also changes where a known seed leads.
 */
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
/**
 * Any device may type these, so they aren't entered in authors: seeing one on another device
 * proves nothing.
 */
const TEXTS = [
  'typed@elsewhere.example',
  '424242',
  '000000',
  'CRVT-2222-3333-4444-5555',
  'Hello there',
  'ya.ru',
];

/** The account behind each typed text, which no other account may see. */
const authors = new Map<string, string>();

const PICTURE = join(tmpdir(), 'wander.png');

const stage = setStage();

test(
  'whatever happens, the protection is told as it is, accounts stay apart, and nothing is paid twice',
  async () => {
    const walks: Walk[] = [];
    for (const device of DEVICES) {
      const page = await readyPhone(stage, device);
      // The index keeps the walks of a run apart, and the factor keeps neighbouring seeds apart:
      // seed 7 gives 21, 22 and 23, seed 8 starts at 24.
      const walk = new Walk(device, page, SEED * DEVICES.length + walks.length);
      page.on('pageerror', (error) => walk.complain(`The page failed: ${error.stack ?? error}`));
      // What the application opens outside of itself is of no interest here.
      page.on('popup', (other) => void other.close().catch(() => undefined));
      walks.push(walk);
    }
    const end = Date.now() + SECONDS * 1000;
    // One complaint ends all walks after their current step, so that the last steps in the report
    // lie close to the failure.
    const isOver = () => Date.now() > end || walks.some(({ complaints }) => complaints.length > 0);
    const wander = async (walk: Walk) => {
      while (!isOver()) await walk.step();
    };
    await Promise.all(walks.map(wander));
    const { control, commerce } = stage.backend.state;
    // Lifted only after the walks have stopped, since a leftover fault or a late payment would
    // look like an untruth while calming down.
    control.faults = [];
    commerce.successDelayMs = 0;
    // Calming down reloads the page, which would wipe out the failure before it is photographed.
    if (walks.every(({ complaints }) => complaints.length === 0)) {
      await Promise.all(walks.map((walk) => walk.calmDown()));
    }
    for (const walk of walks) await walk.photograph();
    if (process.env.WANDER_LOG) tell();
    // Compared as text, so that a failure prints the complaints and steps themselves.
    expect(walks.map((walk) => walk.report()).join('')).toBe('');
  },
  SECONDS * 1000 + 120_000,
);

/** Prints how far the walks got. */
function tell(): void {
  const counts = new Map<string, number>();
  const count = (what: string) => counts.set(what, (counts.get(what) ?? 0) + 1);
  const { commerce, accounts } = stage.backend.state;
  for (const { kind, status } of commerce.payments.values()) count(`payment for ${kind}: ${status}`);
  for (const { status } of commerce.gifts.values()) count(`gift: ${status}`);
  for (const { messaging } of accounts.values()) messaging.tickets.forEach(() => count('ticket'));
  for (const { telegramId } of accounts.values()) count(telegramId ? 'owner' : 'guest');
  // Gives lines such as “ticket × 3”.
  process.stderr.write(`${[...counts].map((one) => one.join(' × ')).join('\n')}\n`);
}

/**
 * The name goes into the log; if the act resolves to a string, that is added to it, as in
 * “presses: Send”.
 */
type Step = [name: string, act: () => Promise<unknown>];

class Walk {
  readonly complaints: string[] = [];
  private readonly steps: string[] = [];
  private aim: Aim | null = null;
  /** Steps until the aim is given up. */
  private patience = 0;
  private readonly purchases: Purchases;
  /** What was asked of the service and may still change the page. */
  private readonly sending = new Set<Request>();
  /** Since when something wrong has been in sight without a pause. */
  private readonly wrongSince = new Map<string, number>();

  constructor(
    private readonly name: string,
    private readonly page: Page,
    private seed: number,
  ) {
    this.purchases = new Purchases(page, stage.backend.state);
    page.on('request', (request) => {
      // Reading requests and reports about usage are left out, as they would keep write from
      // typing without need.
      const isForUser = request.method() !== 'GET' && !/analytics|diagnostics|activity/.test(request.url());
      if (isForUser) this.sending.add(request);
    });
    // Both endings have to remove the request, or write would refuse to type from then on.
    // Removing one that was never added does no harm.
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
    // One step in four is followed by 100 ms, in which answers can arrive; the others follow
    // closely, to hit the application in the middle of its work.
    await this.page.waitForTimeout(this.random(4) === 0 ? 100 : 5);
    await this.check();
  }

  async photograph(): Promise<void> {
    if (this.complaints.length > 0) await this.page.screenshot({ path: PICTURE });
  }

  /**
   * An act that fails is only noted, not complained about: in a random walk, a page may reload or
   * a control vanish under it.
   */
  private async do([name, act]: Step): Promise<void> {
    const outcome = await act().catch((error) => `failed: ${error}`);
    this.steps.push(typeof outcome === 'string' ? `${name}: ${outcome}` : name);
    if (process.env.WANDER_LOG) process.stderr.write(`${this.name}: ${this.steps.at(-1)}\n`);
  }

  /**
   * One roll of 0 to 99 decides, and the limits must rise from top to bottom. With an aim, 0 to 69
   * pursues it. Without one, 0 to 54 presses something, 55 to 61 sets out for an aim, 62 to 64
   * writes and 65 to 69 follows a link. From 70 on both cases are alike, up to 87 to 99 for what
   * happens by itself.
   */
  private next(): Step {
    const { page } = this;
    const roll = this.random(100);
    if (this.aim && roll < 70) return ['goes on', () => this.goOn(this.aim!.way)];
    if (roll < 55) return ['presses', () => page.evaluate(pressSomething, { n: this.random(1000) })];
    if (roll < 62) return this.setOut();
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
    if (roll < 83) {
      const name = this.pick(SWITCHES);
      return [`service: ${name}`, async () => void turnSwitch(stage.backend.state, name)];
    }
    if (roll < 86) return ['back', () => onDevice(page, (device) => device.back()).then(() => undefined)];
    // A restart takes as long as thirty other steps.
    if (roll < 87) return ['restarts', async () => void (await page.reload())];
    return this.happening();
  }

  /**
   * Reached only without an aim, since with one a roll this low goes on with it instead.
   */
  private setOut(): Step {
    this.aim = newAim(stage.backend.state, (from) => this.pick(from));
    this.patience = 15;
    const { name, link } = this.aim;
    return [name, () => this.page.evaluate(`device.openLink('zavoruzazu://${link}')`)];
  }

  /**
   * Fills in whichever of the known fields are in sight, then presses one control that belongs to
   * the way. The random parts keep the texts apart, so that a text found later points to one
   * author.
   */
  private async goOn(way: readonly string[]): Promise<string | null> {
    const answers = {
      Email: `somebody-${this.random(1e6)}@elsewhere.example`,
      'Verification code': '424242',
      'Email for the receipt': `receipt-${this.random(1e6)}@elsewhere.example`,
      'Message...': `Good morning from ${this.name}, ${this.random(1e6)}.`,
    };
    for (const [into, text] of Object.entries(answers)) {
      // The account is asked for before and after typing. If it changed in between, the text can't
      // be assigned to anyone and isn't recorded.
      const author = await this.account();
      const field = await this.page.evaluate(typeSomething, { into, text });
      const isPrivate = into === 'Message...' || into === 'Email for the receipt';
      if (field && isPrivate && author && author === (await this.account())) authors.set(text, author);
    }
    const pressed = await this.page.evaluate(pressSomething, { n: this.random(1000), way });
    // An answer may be on its way, or there is nothing left to do.
    if (!pressed) await this.page.waitForTimeout(300);
    // A useful press costs 1, while 'Send' or finding nothing costs 3. Starting from 15, the aim
    // is dropped after 16 useful presses or 6 fruitless steps.
    this.patience -= pressed && pressed !== 'Send' ? 1 : 3;
    if (this.patience < 0) this.aim = null;
    return pressed;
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
      ['mobile data', device((one) => one.network('cellular'))],
      ['Wi-Fi', device((one) => one.network('wifi'))],
      [
        'no network for a while',
        device((one) => {
          // The step doesn't wait for the network to return, so the walk goes on during these
          // three seconds without one.
          one.network('none');
          setTimeout(() => one.network('cellular'), 3000);
        }),
      ],
      [
        'the application is left for a while',
        device((one) => {
          one.background();
          setTimeout(() => one.foreground(), 1000);
        }),
      ],
      ['the keychain fails', device((one) => one.faults.keychain!.failNext('getGenericPassword'))],
      [
        'the keychain goes on failing',
        device((one) => {
          // Plans five failures in a row, which outlasts an application that merely tries a second
          // time.
          for (let count = 0; count < 5; count++) one.faults.keychain!.failNext('getGenericPassword');
        }),
      ],
      ['the keychain is full', device((one) => one.faults.keychain!.failNext('setGenericPassword'))],
      ['the store fails', device((one) => one.faults.keyValue!.failNext('setItem'))],
      ['an answer is lost', async () => void faults.push({ path: '/', loseAnswer: true, times: 2 })],
    ]);
  }

  /** Types a text, which has to outlast whatever comes over the phone. */
  private async write(): Promise<unknown> {
    const { page } = this;
    await page.waitForTimeout(300);
    // An answer still under way could rightly empty or close the field, and the comparison below
    // would blame the application for it.
    if (this.sending.size > 0) return 'nothing, since the page may still change';
    const text = this.pick(TEXTS);
    const field = await page.evaluate(typeSomething, { n: this.random(9), text });
    if (!field) return 'nothing, without a field';
    await page.waitForTimeout(50);
    // A field may take only a part of it.
    const typed = await page.evaluate(readField, field);
    const account = await this.account();
    // Run through do, so that these events stand in the log like steps of their own.
    for (let count = 0; count < 3; count++) {
      await this.do(this.happening());
      await page.waitForTimeout(50);
    }
    const left = await page.evaluate(readField, field);
    // Null means that the field is gone, which is allowed; a field that is still there has to hold
    // what it held before.
    if (left !== null && left !== typed) {
      // When another account signs in, the field is emptied before the tokens that tell of it are stored.
      await page.waitForTimeout(3000);
      const isSameAccount = account === (await this.account());
      if (isSameAccount) this.complain(`The text “${typed}” in “${field}” became “${left}”`);
    }
    return `${text} into ${field}`;
  }

  private async check(): Promise<void> {
    // While the page reloads there may be nothing to evaluate; such a moment is passed over, not
    // judged.
    const seen = await this.page.evaluate(look).catch(() => null);
    if (!seen) return;
    const { says, hasTunnel, text, fields } = seen;
    const account = await this.account();
    // Mismatches that may last for a moment go through watch. A failed screen and a double payment
    // are never right, so they are complained about at once.
    this.watch('“Protected” without a tunnel', says === 'protected' && !hasTunnel);
    this.watch('“Not protected” over a tunnel', says === 'not protected' && hasTunnel);
    if (text.includes('Something went wrong') && text.includes('Reload')) this.complain('A screen failed');
    // The only name allowed in sight is that of the account itself. For a guest without a
    // telegramId any of these names is wrong, and so are two names together.
    const people = PEOPLE.filter((person) => text.includes(person));
    this.watch(
      'Somebody else’s name in the account',
      people.length > 0 && people.join() !== stage.backend.state.accounts.get(account)?.telegramId,
    );
    const double = this.purchases.findDouble();
    if (double) this.complain(`Two payments for one purchase: ${JSON.stringify(double)}`);
    const strange = [...authors].filter(
      ([words, author]) => author !== account && (text.includes(words) || fields.includes(words)),
    );
    this.watch('What somebody else typed', strange.length > 0, strange.join('; '));
  }

  /** Checks that the application finds out and shows the true state, once nothing fails any more. */
  async calmDown(): Promise<void> {
    // Begins from a fresh start, then looks every half second. The first look without an untruth
    // is enough; one that is still there after 20 seconds becomes the complaint.
    await this.page.reload();
    const end = Date.now() + 20_000;
    for (;;) {
      // Opened again each time: while the application starts, nothing follows a link yet.
      await this.page.evaluate("device.openLink('zavoruzazu://profile')");
      // An alert may hold up what follows it.
      await this.page
        .getByRole('alertdialog')
        .getByText('OK')
        .click({ timeout: 200 })
        .catch(() => undefined);
      const untruth = await this.findUntruth();
      if (!untruth) return;
      if (Date.now() > end) return this.complain(untruth);
      await this.page.waitForTimeout(500);
    }
  }

  private async findUntruth(): Promise<string | null> {
    const { accounts, commerce } = stage.backend.state;
    const account = accounts.get(await this.account());
    // Without an account there is no plan or payment to compare the page with.
    if (!account) return null;
    const { text, says, hasTunnel } = await this.page.evaluate(look);
    if (says && (says === 'protected') !== hasTunnel) return `“${says}”, while the tunnel says otherwise`;
    const isPaid = planStatus(account.plan) === 'paid';
    // A device without a slot has no tabs.
    const isLocked = text.includes('All slots are taken');
    // Holds both ways: a paid plan must show the text, and any other plan must not.
    if (!isLocked && text.includes('Active until') !== isPaid)
      return `${JSON.stringify(account.plan)}, but: ${text}`;
    const { secrets } = await onDevice(this.page, (device) => device.stored());
    for (const kind of ['payment', 'extra-device']) {
      const entry = secrets[`com.corvath.vpn.pending-${kind}.${account.id}`];
      // The entry is JSON whose password holds JSON again:
      // {"password":"{\"result\":{\"paymentId\":\"p1\"}}"} leads to p1. Without an entry or an id
      // there is nothing to check.
      const id = entry && JSON.parse(JSON.parse(entry).password || '{}').result?.paymentId;
      const payment = id && commerce.payments.get(id);
      // The device still keeps the payment as pending although the service has settled it, so its
      // outcome hasn't reached the user.
      if (payment && payment.status !== 'pending') return `Nobody was told of ${JSON.stringify(payment)}`;
    }
    return null;
  }

  /** The id of the account whose token the device holds. */
  private async account(): Promise<string> {
    const { secrets } = await onDevice(this.page, (device) => device.stored());
    // The token has parts separated by dots, and the second is base64url-encoded JSON whose sub is
    // the account's id. The fallbacks make a device without a token yield an empty id instead of
    // an exception.
    const token: string = JSON.parse(secrets['com.corvath.vpn.auth_token'] ?? '{"password":""}').password;
    return JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString() || '{}').sub ?? '';
  }

  /** What is wrong for a moment is being found out about; what stays wrong isn't. */
  private watch(what: string, isWrong: boolean, details = ''): void {
    // One right look starts the time anew: wrong from 0 to 7 seconds, right once, then wrong for 5
    // more is no complaint. The time is kept under the wording alone, so changing details don't
    // restart it.
    if (!isWrong) return void this.wrongSince.delete(what);
    const since = this.wrongSince.get(what) ?? Date.now();
    this.wrongSince.set(what, since);
    if (Date.now() - since > PATIENCE_MS) this.complain(`${what} for ${Date.now() - since} ms ${details}`);
  }

  private random(below: number): number {
    // A linear congruential step: Math.imul keeps the low 32 bits and >>> 0 makes them unsigned.
    // Divided by 2 ** 32 this lies below 1, so random(4) gives 0 to 3. Every call moves the seed
    // on, so one additional draw changes all the steps after it.
    this.seed = (Math.imul(this.seed, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((this.seed / 2 ** 32) * below);
  }

  /**
   * The list must not be empty, as there would be nothing to return.
   */
  private pick<T>(from: readonly T[]): T {
    return from[this.random(from.length)]!;
  }
}
