import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type BrowserContext } from 'playwright-core';
import { startBackend } from '../backend/server';
import { findBrowser } from '../scripts/environment';
import { WEB_DIR } from '../scripts/webBuild';
import type { Measurement } from './measure';

const ROUNDS = 15;
const TICKS = 5;

/** The built browser version, as its user meets it: how soon the home tab is there, and what a second costs. */
export async function run(): Promise<Measurement[]> {
  const application = await startBackend({ staticDir: WEB_DIR });
  const plainPage = await startBackend({ staticDir: folderWithPlainPage() });
  // An ordinary profile keeps compiled code, as its user's does; a private window has none.
  const context = await chromium.launchPersistentContext(mkdtempSync(join(tmpdir(), 'corvath-profile-')), {
    executablePath: findBrowser(),
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
  });
  try {
    const changed = await changedByTick(context, application.url);
    const plain: number[] = [];
    const home: number[] = [];
    // In turns, so that a busy machine slows both.
    for (let round = 0; round < ROUNDS; round++) {
      plain.push(await timeToTap(context, plainPage.url, 'p'));
      home.push(await timeToTap(context, application.url, '[role=switch]'));
    }
    const ratio = median(home) / median(plain);
    return [
      { name: 'start to a home tab that reacts / a page with one text', ratio, limit: 3 },
      { name: 'elements that a tick of the connection clock changes', value: changed, limit: 1 },
    ];
  } finally {
    await context.close();
    await Promise.all([application.close(), plainPage.close()]);
  }
}

function folderWithPlainPage(): string {
  const folder = mkdtempSync(join(tmpdir(), 'corvath-plain-'));
  writeFileSync(join(folder, 'index.html'), '<!doctype html><title>Plain</title><p>Corvath</p>');
  return folder;
}

/** The first start with its questions, up to a connection. */
async function changedByTick(context: BrowserContext, url: string): Promise<number> {
  const page = await context.newPage();
  await page.goto(url);
  await page.getByRole('button', { name: 'Continue without analytics' }).click();
  await page.getByRole('switch').click();
  await page.getByRole('button', { name: 'Agree and connect' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await page.getByText(/^00:00:0[2-9]$/).waitFor();
  const changed = (await page.evaluate(COUNT_CHANGED)) as number[];
  await page.getByRole('switch').click();
  await page.getByText('Tap to connect').waitFor();
  await page.close();
  return median(changed);
}

const COUNT_CHANGED = `new Promise((resolve) => {
  const counts = [];
  new MutationObserver((changes) => {
    counts.push(new Set(changes.map(({ target }) => target)).size);
    if (counts.length === ${TICKS}) resolve(counts);
  }).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true });
})`;

/** The same test for both pages: drawn, at rest, nothing over it that would take the tap, and in sight. */
async function timeToTap(context: BrowserContext, url: string, selector: string): Promise<number> {
  const page = await context.newPage();
  const started = process.hrtime.bigint();
  await page.goto(url, { waitUntil: 'commit' });
  // Asked at every frame: the tap itself looks for its target in steps of up to a tenth of a second.
  await page.waitForFunction(`document.querySelector('${selector}')`, undefined, { polling: 'raf' });
  await page.locator(selector).click({ trial: true });
  await page.waitForFunction(START_PICTURE_LEAVES, undefined, { polling: 'raf' });
  const elapsed = Number(process.hrtime.bigint() - started);
  await page.close();
  return elapsed;
}

const START_PICTURE_LEAVES = "(document.getElementById('boot-splash')?.style.opacity ?? '0') === '0'";

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!;
}
