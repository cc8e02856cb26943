/*
 * Exports the application with Expo's command line and cuts the script of the browser version into
 * parts. A stamp of the sources and settings, kept beside the output, lets later calls skip a
 * build that would change nothing. A failed export or split ends the process before the new stamp
 * is written.
 */
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fail } from './environment';

const ROOT = resolve(__dirname, '..');
export const WEB_DIR = join(ROOT, 'dist/web');
/** What the development backend knows between two runs. */
export const STATE_FILE = join(ROOT, 'dist/backend.state');
const STAMP = join(ROOT, 'dist/web.stamp');
/**
 * This script is in the list too, because the way it splits the code shapes the output.
 */
const SOURCES = [
  'src',
  'public',
  'index.ts',
  'app.config.ts',
  'babel.config.js',
  'metro.config.js',
  'package.json',
  'package-lock.json',
  'scripts/webBuild.ts',
];
const SCRIPT_PARTS = 4;

/** Builds the browser version unless the last build is of the same sources. */
export function buildWeb(): void {
  // Taken before the export: a source edited during the build no longer fits this stamp, so the
  // next call builds again.
  const stamp = sourcesStamp();
  const current = existsSync(join(WEB_DIR, 'index.html')) && existsSync(STAMP) && readFileSync(STAMP, 'utf8');
  if (current === stamp) return;
  console.log('Building the browser version …');
  expoExport('web', WEB_DIR);
  splitScript(WEB_DIR);
  mkdirSync(join(ROOT, 'dist'), { recursive: true });
  writeFileSync(STAMP, stamp);
}

/** A browser reads several scripts at the same time: in parts, the application starts a tenth sooner. */
function splitScript(folder: string): void {
  const page = join(folder, 'index.html');
  const html = readFileSync(page, 'utf8');
  const [tag, name] = /<script src="([^"]+)\.js" defer><\/script>/.exec(html) ?? [];
  if (!tag) fail('The built page has no script of the expected form.');
  const script = join(folder, `${name}.js`);
  const code = readFileSync(script, 'utf8');

  // With 1000 characters and four parts, the searches begin at 250, 500 and 750, and each part
  // starts at the next module found.
  const starts = [0];
  for (let part = 1; part < SCRIPT_PARTS; part++) {
    // Every module begins on a line of its own.
    const start = code.indexOf('\n__d(', (part * code.length) / SCRIPT_PARTS) + 1;
    // Without a further module the search gives -1, so start is 0; two searches may also find the
    // same module. Neither adds a part, so there can be fewer than four.
    if (start > starts.at(-1)!) starts.push(start);
  }
  // The last part has no next start, so its slice runs to the end. Deferred scripts run in page
  // order, which the parts need: the first holds the code that defines `__d`.
  const tags = starts.map((start, index) => {
    writeFileSync(join(folder, `${name}-${index}.js`), code.slice(start, starts[index + 1]));
    return `<script src="${name}-${index}.js" defer></script>`;
  });
  writeFileSync(page, html.replace(tag, tags.join('')));
  rmSync(script);
}

export function expoExport(platform: 'web' | 'android', outputDir: string): void {
  const cli = join(ROOT, 'node_modules/expo/bin/cli');
  // The output is gathered and shown only on failure. The larger buffer matters because Node ends
  // a child that writes more than the limit.
  const result = spawnSync(process.execPath, [cli, 'export', '-p', platform, '--output-dir', outputDir], {
    cwd: ROOT,
    encoding: 'utf8',
    env: { ...process.env, CI: '1', EXPO_NO_TELEMETRY: '1' },
    maxBuffer: 64 * 1024 * 1024,
  });
  if (result.status !== 0) fail(`${result.stdout}\n${result.stderr}\nThe ${platform} build failed.`);
}

function sourcesStamp(): string {
  const hash = createHash('sha256');
  const add = (path: string) => {
    const info = statSync(path);
    if (info.isDirectory()) {
      for (const name of readdirSync(path).sort()) add(join(path, name));
    } else if (!/\.test\.tsx?$/.test(path)) {
      // Size and time of change stand for the contents, so a file merely saved again also causes a
      // build.
      hash.update(`${path}:${info.size}:${info.mtimeMs}\n`);
    }
  };
  for (const source of SOURCES) add(join(ROOT, source));
  // Expo writes these values into the bundle, so another address needs another build even with the
  // same sources.
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${value}\n`);
  }
  return hash.digest('hex');
}
