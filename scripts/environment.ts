import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, renameSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The oldest version of Node that the bundler runs on. */
const OLDEST_NODE = 'v20.19.4';

/** Ends the command with one line that says what is missing, instead of a stack trace. */
export function fail(message: string): never {
  console.error(message);
  process.exit(1);
}

export function requireNode(): void {
  const isOld = process.version.localeCompare(OLDEST_NODE, 'en', { numeric: true }) < 0;
  if (isOld) fail(`Node ${OLDEST_NODE} or later is needed; this is ${process.version}.`);
}

export async function requireFreePort(port: number): Promise<void> {
  const free = await new Promise<boolean>((resolve) => {
    const probe = createServer();
    probe.once('error', () => resolve(false));
    probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(true)));
  });
  if (!free) fail(`Port ${port} is taken. Choose another one: PORT=${port + 100} npm start`);
}

/** The browser for journeys: a setting, else one on the path, else the one that comes as a package. */
export function findBrowser(): string {
  const named = process.env.CHROME_PATH;
  if (named) return existsSync(named) ? named : fail(`CHROME_PATH names no file: ${named}`);
  for (const name of ['chromium', 'google-chrome']) {
    try {
      return execFileSync('which', [name], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
    } catch {
      // This one isn't on the path.
    }
  }
  try {
    return packagedBrowser();
  } catch {
    return fail('No browser for the journeys: install Chromium, or name one in CHROME_PATH.');
  }
}

/** Unpacks the browser once for all runs: in a folder of its own first, so that no other run finds half of it. */
function packagedBrowser(): string {
  const folder = join(tmpdir(), 'corvath-browser');
  const browser = join(folder, 'chromium');
  if (existsSync(browser)) return browser;
  const unpacked = mkdtempSync(`${folder}-`);
  // In a process of its own: the package is an ES module, which the test runner can't load.
  execFileSync(process.execPath, ['--input-type=module', '-e', UNPACK_BROWSER], {
    cwd: __dirname,
    env: { ...process.env, TMPDIR: unpacked },
    stdio: 'ignore',
  });
  try {
    renameSync(unpacked, folder);
  } catch (error) {
    rmSync(unpacked, { recursive: true });
    // Another run may have been first.
    if (!existsSync(browser)) throw error;
  }
  return browser;
}

const UNPACK_BROWSER = "import('@sparticuz/chromium').then((m) => m.default.executablePath())";
