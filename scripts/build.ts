import { existsSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fail, requireNode } from './environment';
import { buildWeb, expoExport, WEB_DIR } from './webBuild';

const ANDROID_DIR = resolve(__dirname, '../dist/android');
/** Half a megabyte above what there is: a growth at one blow, as a whole library brings it, has to be seen. */
const LIMIT_MB = 6.5;

/** Both forms of the application: the browser version and the byte code for Android's engine. */
function build(): void {
  requireNode();
  buildWeb();
  console.log(`Browser version: ${WEB_DIR}`);
  if (existsSync(ANDROID_DIR)) rmSync(ANDROID_DIR, { recursive: true });
  console.log('Building the Android byte code …');
  expoExport('android', ANDROID_DIR);
  const folder = join(ANDROID_DIR, '_expo/static/js/android');
  const size = readdirSync(folder)
    .filter((name) => name.endsWith('.hbc'))
    .reduce((sum, name) => sum + statSync(join(folder, name)).size, 0);
  const megabytes = size / 1024 / 1024;
  console.log(`Android byte code: ${folder} (${megabytes.toFixed(1)} MB)`);
  if (megabytes === 0 || megabytes > LIMIT_MB) fail(`The byte code has to stay below ${LIMIT_MB} MB.`);
}

build();
