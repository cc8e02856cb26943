/*
 * Adds devices that connect through a third-party client, and tells the user how to set that
 * client up. Creating a device takes a slot and answers with the same connect record that the
 * second endpoint returns later for an existing device. That record is built around one
 * subscription URL, repeated as client links, as plain text and as a QR code.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import encodeQr from 'qrcode-generator';
import { Backend, bodyOf, callerOf, ok, param, Refusal, text } from '../http';
import { deviceRecord } from '../records';
import { takeDeviceSlot, usedSlots } from '../accounts';
import { planStatus } from '../plans';
import { BackendState, Device } from '../state';
import { subscriptionLink } from './subscription';

/** What a device is called that gets no name. */
const PLATFORM_NAMES = new Map([
  ['ios', 'iPhone'],
  ['android', 'Android'],
  ['android_tv', 'Android TV'],
  ['macos', 'Mac'],
  ['windows', 'Windows'],
]);
const CLIENTS = [
  { id: 'happ', name: 'Happ', scheme: 'happ://add/' },
  { id: 'incy', name: 'INCY', scheme: 'incy://import/' },
];

/** Devices that use the subscription link in another client. */
export function linkDeviceEndpoints(app: FastifyInstance, { state }: Backend): void {
  app.post('/web/devices/', async (request) => {
    const { account, session } = callerOf(state, request);
    const body = bodyOf(request);
    const platform = text(body, 'platform');
    if (session.role === 'child') throw new Refusal(403, 'child_forbidden', 'Устройства добавляет владелец');
    if (planStatus(account.plan) === 'expired') {
      throw new Refusal(403, 'subscription_inactive', 'Подписка не активна');
    }
    // A Map gives undefined for any key outside the list, so this lookup both validates the
    // platform and supplies the default name.
    const platformName = PLATFORM_NAMES.get(platform);
    if (!platformName) throw new Refusal(400, 'bad_platform', 'Неизвестная платформа');
    // There is no installation id to pass, because the device is not the one making this request.
    const device = takeDeviceSlot(state, account, null, {
      name: text(body, 'name') || platformName,
      platform,
      type: platform,
    });
    if (!device) {
      throw new Refusal(409, 'device_limit', 'Все места для устройств заняты', {
        beside: { limit: account.plan.maxDevices, used: usedSlots(account) },
      });
    }
    return ok({
      device: deviceRecord(device, account),
      connect: connectRecord(state, request, device),
    });
  });

  app.get('/web/devices/:id/connect/', async (request) => {
    const { account } = callerOf(state, request);
    const device = account.devices.find((one) => one.id === param(request, 'id'));
    if (!device) throw new Refusal(404, 'device_not_found', 'Устройство не найдено');
    return ok(connectRecord(state, request, device));
  });
}

function connectRecord(state: BackendState, request: FastifyRequest, device: Device) {
  // While linksPending is on, the URL is built from the device id on the host of this request;
  // otherwise it carries the device's link token.
  const url = state.control.linksPending
    ? `${request.protocol}://${request.host}/api/subscription/${device.id}/`
    : subscriptionLink(request, device.linkToken);
  return {
    device_id: device.id,
    platform: device.platform,
    recommended_client_id: 'happ',
    clients: CLIENTS.map(({ id, name, scheme }) => ({
      id,
      name,
      recommended: id === 'happ',
      download_url: `https://clients.corvath.example/${id}/${device.platform}`,
      connect_url: scheme + url,
    })),
    manual: { subscription_url: url },
    qr_svg: qrSvg(url),
    tv_import_url: device.platform === 'android_tv' ? 'https://tv.corvath.example/import' : null,
  };
}

function qrSvg(content: string): string {
  // Type 0 lets the library choose the smallest size that holds the content; M is the medium error
  // correction level.
  const code = encodeQr(0, 'M');
  code.addData(content);
  code.make();
  // A margin of 16 at 4 units per cell leaves the four empty cells that the QR standard asks for
  // around a code. A scalable SVG has no fixed width or height, so the page decides its size.
  return code.createSvgTag({ cellSize: 4, margin: 16, scalable: true });
}
