/*
 * Checks how device records become icons, names, kinds, status texts and ordered groups. The
 * functions are called directly with partial records, and the expected texts are the English
 * translations. Where the wording depends on the clock, a fixed moment is passed in or the time is
 * taken just before the call.
 */
import type { Device } from '@/core/records';
import { i18n } from '@/i18n/i18n';
import { appLastOnlineAt, appStatusText, deviceStatus, subscriptionStatusText } from './deviceActivity';
import { deviceDisplayIcon, deviceDisplayName, deviceKind } from './deviceDisplay';
import { dedupeDevices, groupAndSortDevices } from './deviceGroups';

const t = i18n.t as (key: string) => string;
const device = (id: string, fields: Partial<Device> = {}) => ({ id, name: id, ...fields }) as Device;
const ids = (devices: Device[]) => devices.map(({ id }) => id);

// The rows pin the precedence: form factor before platform, and the display form factor before the
// plain one. A television has no entry in the icon table and gets the default, just like an empty
// record.
test.each<[Partial<Device>, string]>([
  [{ formFactor: 'desktop', platform: 'android' }, 'laptop'],
  [{ displayFormFactor: 'tablet', formFactor: 'phone' }, 'tablet'],
  [{ platform: 'android_tv' as 'android' }, 'devices'],
  [{ type: 'windows' }, 'laptop'],
  [{}, 'devices'],
])('%j is drawn as a %s', (fields, icon) => {
  expect(deviceDisplayIcon(fields)).toBe(icon);
});

// A name of blanks counts as none. An automatic name is recognised in any case and across a line
// break, but "subscription_vless2" lacks the underscore after the prefix and is therefore taken as
// given by the owner.
test.each<[Partial<Device>, string]>([
  [{ name: '  ', modelName: ' Pixel 9 ' }, 'Pixel 9'],
  [{ name: 'subscription_vless_a\nb', modelName: '' }, 'nameless'],
  [{ name: 'SUBSCRIPTION_VLESS' }, 'nameless'],
  [{ name: 'subscription_vless2', modelName: 'Pixel 9' }, 'subscription_vless2'],
])('%j is called %s', (fields, name) => {
  expect(deviceDisplayName(fields, 'nameless')).toBe(name);
});

test('a record without a kind is an application only with an installation id', () => {
  expect([deviceKind({ clientDeviceId: ' ' }), deviceKind({ clientDeviceId: 'a' })]).toEqual([
    'subscription',
    'app',
  ]);
});

/**
 * Ten past midnight on 15 June, as months count from 0. So close to midnight, something 20 minutes
 * old already belongs to yesterday. Local parts are used here and in moment, which makes the texts
 * independent of the time zone.
 */
const NOW = new Date(2026, 5, 15, 0, 10).getTime();
const moment = (...parts: [number, number, number, number, number]) => new Date(...parts).toISOString();

// A clock that runs ahead by 59 seconds still reads "just now", since less than a minute either
// way is tolerated. 00:40 lies half an hour ahead, so it falls through to the calendar day.
// Another year drops the time and shows the year.
test.each([
  [new Date(NOW + 59_000).toISOString(), 'just now'],
  [moment(2026, 5, 15, 0, 40), 'today at 00:40'],
  [moment(2026, 5, 14, 23, 50), 'yesterday at 23:50'],
  [moment(2026, 0, 3, 8, 5), 'Jan 3 at 08:05'],
  [moment(2025, 11, 31, 8, 5), 'Dec 31, 2025'],
])('what happened at %s reads "%s"', (at, when) => {
  expect(appStatusText(false, at, t, NOW)).toBe(`Last online ${when}`);
  expect(subscriptionStatusText(at, t, NOW)).toBe(`Subscription updated ${when}`);
});

test('a device that never connected is told apart from one whose last time nobody sent', () => {
  const lastSeenAt = '2026-06-01T00:00:00Z';
  expect(appLastOnlineAt({ lastOnlineAt: null, lastSeenAt })).toBeNull();
  expect(appLastOnlineAt({ lastSeenAt })).toBe(lastSeenAt);
  expect(appStatusText(false, null, t)).toBe('VPN not turned on yet');
});

test('this device knows best whether it is protected, and since when it is not', () => {
  // Kind and online flag both contradict the place on purpose: for this device neither may count.
  // The time of the disconnection is newer than 2020, so it supplies the text.
  const own = device('a', { kind: 'subscription', isOnline: true, lastOnlineAt: '2020-01-01T00:00:00Z' });
  const place = { isThisDevice: true, isConnected: false, disconnectedAt: new Date().toISOString() };
  expect(deviceStatus(own, place, t)).toEqual({ online: false, text: 'Last online just now' });
  expect(deviceStatus(own, { ...place, isConnected: true }, t).text).toBe('Online');
  // Seen as a foreign device, the same record follows its kind, and without lastSeenAt there is no
  // moment to tell.
  expect(deviceStatus(own, { ...place, isThisDevice: false }, t)).toEqual({
    online: null,
    text: 'Not connected yet',
  });
});

test('this device leads the applications, whatever its kind; then come those online, the latest, the names', () => {
  // "b" has no time and "a" an unreadable one; both count as 0, so the name decides, and "b" is
  // listed first to prove it. "on" has no time either, yet precedes "late" by its rank.
  const devices = [
    device('b', { kind: 'app' }),
    device('a', { kind: 'app', lastOnlineAt: 'unreadable' }),
    device('late', { kind: 'app', lastOnlineAt: '2026-01-02T00:00:00Z' }),
    device('on', { kind: 'app', isOnline: true }),
    device('own', { kind: 'subscription' }),
    device('link-old', { kind: 'subscription', lastSeenAt: '2026-01-01T00:00:00Z' }),
    device('link-new', { kind: 'subscription', lastSeenAt: '2026-01-02T00:00:00Z' }),
  ];
  const groups = groupAndSortDevices(
    devices,
    ({ id }) => id === 'own',
    ({ isOnline }) => isOnline === true,
  );
  expect(ids(groups.app)).toEqual(['own', 'on', 'late', 'a', 'b']);
  expect(ids(groups.subscription)).toEqual(['link-new', 'link-old']);
});

test('two records of one installation are one device, with the fields of the fresher one laid on top', () => {
  const old = device('1', { clientDeviceId: 'x', modelName: 'Pixel', lastSeenAt: '2026-01-01T00:00:00Z' });
  const fresh = device('2', { clientDeviceId: ' x ', lastSeenAt: '2026-01-01T00:00:00Z' });
  const unreadable = device('3', { clientDeviceId: 'x', lastSeenAt: 'yesterday' });
  // The ids of the installation match once trimmed. At equal times the later record wins, so the
  // id becomes 2 while the model name of the first survives. The record without an id is skipped,
  // and the one with an unreadable time changes nothing.
  expect(dedupeDevices([old, device(''), fresh, unreadable])).toEqual([{ ...old, ...fresh }]);
});
