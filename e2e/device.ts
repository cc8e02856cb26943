import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core';
import { startBackend } from '../backend/server';
import { findBrowser } from '../scripts/environment';
import { WEB_DIR } from '../scripts/webBuild';
import type { DeviceHandle } from '../src/platform/web/deviceHandle';

type Backend = Awaited<ReturnType<typeof startBackend>>;

export interface OpenOptions {
  /** A second device has another name. */
  device?: string;
  /** The link that starts the application. */
  link?: string;
  query?: Record<string, string>;
}

/** One service and one browser for the journeys of a file. */
export class Stage {
  backend!: Backend;
  private browser?: Browser;
  private context?: BrowserContext;

  async set(): Promise<void> {
    this.backend = await startBackend({ port: 0, fallbackPort: 0, staticDir: WEB_DIR });
    this.browser = await startBrowser();
  }

  /** Makes the browser forget every device that was opened before. */
  async newPhone(size = { width: 390, height: 844 }): Promise<void> {
    // The browser may have crashed in the previous journey.
    if (!this.browser?.isConnected()) this.browser = await startBrowser();
    else await this.context?.close();
    this.context = await this.browser.newContext({ viewport: size, locale: 'en-US' });
  }

  async open({ device = 'phone', link, query = {} }: OpenOptions = {}): Promise<Page> {
    const page = await this.context!.newPage();
    const address = new URL(this.backend.url);
    for (const [key, value] of Object.entries({ device, ...(link ? { link } : {}), ...query })) {
      address.searchParams.set(key, value);
    }
    await page.goto(address.href);
    return page;
  }

  async strike(): Promise<void> {
    await this.browser?.close();
    await this.backend.close();
  }
}

const LAUNCHES = 6;

/** The browser now and then crashes while it starts, sometimes several times within some seconds. */
async function startBrowser(): Promise<Browser> {
  const executablePath = findBrowser();
  for (let launch = 1; ; launch++) {
    try {
      return await chromium.launch({ executablePath });
    } catch (error) {
      if (launch === LAUNCHES) throw error;
      console.warn(`The browser did not start (${launch} of ${LAUNCHES}).`);
      await new Promise((resolve) => setTimeout(resolve, launch * 1000));
    }
  }
}

/** The stage of a test file, with a new phone for each journey. */
export function setStage(): Stage {
  const stage = new Stage();
  beforeAll(() => stage.set());
  beforeEach(() => stage.newPhone());
  afterAll(() => stage.strike());
  return stage;
}

/** Runs a call on the page's `window.device`. */
export function onDevice<T>(page: Page, act: (device: DeviceHandle) => T | Promise<T>): Promise<T> {
  return page.evaluate(`(${act.toString()})(window.device)`) as Promise<T>;
}
