/*
 * Checks how manifests, server answers, version texts and links from outside are judged before an
 * update relies on them. The manifest and link tables start from one sound value and spoil it in
 * one place per row, so a null points to that place.
 */
import { UPDATE_ORIGIN } from '@/core/config';
import { fetchLatestRelease, parseLatestRelease } from './releases';
import { safeUpdateUrl } from './updateLinks';
import { isVersionBelow } from './versions';

const FILE = 'Corvath-VPN-Android-1.3.0+7.apk';
const MANIFEST = {
  applicationId: 'com.corvath.vpn',
  file: FILE,
  sha256: 'AB'.repeat(32),
  versionCode: '10300',
  size: 3_000_000,
  version: '1.3.0',
};

test('a manifest names the package beside it, its digest in lower case', () => {
  expect(parseLatestRelease(MANIFEST)).toEqual({
    version: '1.3.0',
    versionCode: 10300,
    file: FILE,
    url: `${UPDATE_ORIGIN}/android/${FILE}`,
    sha256: 'ab'.repeat(32),
    size: 3_000_000,
  });
});

// 63 digits are one short of a SHA-256 digest, and 1.5 is above zero but no integer.
test.each([
  { applicationId: 'org.example' },
  { file: `../${FILE}` },
  { file: 'Corvath-VPN-Android-1 3.apk' },
  { sha256: 'a'.repeat(63) },
  { versionCode: 1.5 },
  { versionCode: 0 },
  { size: '' },
  { size: Infinity },
  { version: '' },
])('one wrong field makes the manifest worthless: %j', (wrong) => {
  expect(parseLatestRelease({ ...MANIFEST, ...wrong })).toBeNull();
});

// A 503 has to reject: null would reach the updater as "up to date". A 404 is an answer, so it
// gives null.
test('a service in trouble has not said that there is no newer release', async () => {
  const answer = (status: number) =>
    jest.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('{}', { status }));
  answer(503);
  await expect(fetchLatestRelease()).rejects.toThrow('503');
  answer(404);
  expect(await fetchLatestRelease()).toBeNull();
});

// Places compare as numbers, so 10 is above 9. A missing place counts as 0, and whatever follows
// the leading numbers is ignored.
test.each([
  ['1.2.10', '1.2.9', false],
  ['1.2.9', '1.2.10', true],
  ['1.2', '1.2.0', false],
  ['v1.3', '1.10', true],
  ['1.2.9-beta.7', '1.2.9', false],
  ['next', '9.0', false],
  ['1.0', undefined, false],
])('%s is below %s: %s', (current, required, isBelow) => {
  expect(isVersionBelow(current, required)).toBe(isBelow);
});

const PACKAGE = `https://corvath.example/android/${FILE}`;

// Scheme and host are compared in lower case, the path exactly as written.
test.each([
  [PACKAGE, PACKAGE],
  [`HTTPS://Corvath.Example/android/${FILE}`, PACKAGE],
  [PACKAGE.replace('https', 'http'), null],
  [PACKAGE.replace('.example', '.example.org'), null],
  [PACKAGE.replace('corvath.example', 'user@corvath.example'), null],
  [PACKAGE.replace('.example', '.example:8443'), null],
  [PACKAGE.replace('/android/', '/android/tv/'), null],
  [PACKAGE.replace('/android/', '/android/%2e%2e/'), null],
  [`${PACKAGE}?a=1`, null],
  [`${PACKAGE}#a`, null],
  ['not a link', null],
  [undefined, null],
  [{ en: PACKAGE } as never, null],
])('of the links to an update, %s opens %s', (url, opened) => {
  expect(safeUpdateUrl(url, 'android')).toBe(opened);
});
