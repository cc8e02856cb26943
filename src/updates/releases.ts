import { UPDATE_ORIGIN } from '@/core/config';
import { APPLICATION_ID } from '@/core/constants';
import { deviceInfo } from '@/platform/deviceInfo';
import { withTimeout } from '@/tools/withTimeout';
import { numberFrom } from '@/tools/jsonRecord';

/** A package of the application that is offered outside the stores. */
export interface ApkRelease {
  /** As the user reads it. */
  version: string;
  versionCode: number;
  file: string;
  url: string;
  /** Lower case. */
  sha256: string;
  /** Bytes. */
  size: number;
}

/** How the file of a package is named, as the source of a regular expression. */
export const PACKAGE_FILE = 'Corvath-VPN-Android-[A-Za-z0-9.+_-]+\\.apk';

const FOLDER = `${UPDATE_ORIGIN}/android/${deviceInfo.isTV ? 'tv/' : ''}`;
export const APK_LATEST_URL = `${FOLDER}latest.json`;
const FETCH_LIMIT_MS = 10_000;

/** The newest release; null when the service offers none that can be trusted. Fails when it can't be reached. */
export async function fetchLatestRelease(): Promise<ApkRelease | null> {
  const request = new AbortController();
  const read = async () => {
    // No cache on the way may answer.
    const response = await fetch(`${APK_LATEST_URL}?t=${Date.now()}`, {
      headers: { 'Cache-Control': 'no-cache' },
      signal: request.signal,
    });
    // A fault of the server says nothing about what there is.
    if (response.status >= 500) throw new Error(`The release manifest came as ${response.status}`);
    return response.ok ? parseLatestRelease(await response.json()) : null;
  };
  return withTimeout<ApkRelease | null>(read(), FETCH_LIMIT_MS, () => {
    request.abort();
    return new Error('The release manifest did not come in time');
  });
}

const FILE = new RegExp(`^${PACKAGE_FILE}$`);

/** One wrong field, and nothing of the manifest counts. */
export function parseLatestRelease(json: unknown): ApkRelease | null {
  if (typeof json !== 'object' || json === null) return null;
  const { applicationId, file, sha256, version, ...numbers } = json as Record<string, unknown>;
  const versionCode = numberFrom(numbers.versionCode) ?? 0;
  const size = numberFrom(numbers.size) ?? 0;
  const digest = typeof sha256 === 'string' ? sha256.toLowerCase() : '';
  const isSound =
    applicationId === APPLICATION_ID &&
    /^[\da-f]{64}$/.test(digest) &&
    Number.isInteger(versionCode) &&
    versionCode > 0 &&
    size > 0;
  if (!isSound || typeof file !== 'string' || !FILE.test(file)) return null;
  if (typeof version !== 'string' || !version) return null;
  return { version, versionCode, file, url: FOLDER + file, sha256: digest, size };
}
