/*
 * Checks device management and the two ways of joining an account, by invite code and by TV
 * pairing, against a test backend. turn sets up the plan and the occupied slots, failNext scripts
 * one answer, and backend.state gives the true device count and the requests that arrived. The
 * local role and current device id in storage matter as much as the backend, because some refusals
 * are decided before anything is sent.
 */
import type { Fault } from '../../../backend/remoteControl';
import { latestAccount } from '../../../backend/switches';
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';
import { storage } from '@/core/storage';

const backend = backendForTests();
const { failNext, lastRequest, turn } = backend;

describe('devices', () => {
  test('only the owner changes them, and never the one in use', async () => {
    await signInAsOwner('devices@corvath.example');
    turn('plan-paid');
    // Registered before the slots are filled, so that the list's first entry is this installation
    // and has a client id.
    await service.registerCurrentDevice();
    turn('slots-full');
    const { data: devices } = await service.getDevices();
    const [own, other] = devices!;
    // deleteDevice compares against this stored id. It holds the client id and not the record's
    // id, so the refusal below depends on the second argument.
    await storage.setCurrentDeviceId(own!.clientDeviceId!);

    expect(await service.deleteDevice(own!.id, own!.clientDeviceId)).toEqual({
      success: false,
      error: 'Нельзя удалить текущее устройство',
    });
    expect((await service.updateDeviceName(other!.id, 'Дача', 'tablet')).data).toMatchObject({
      name: 'Дача',
      displayFormFactor: 'tablet',
    });
    expect(await service.deleteDevice(other!.id, null)).toEqual({ success: true, data: undefined });
    // Five slots were full and one device was removed.
    expect((await service.getDevices()).data).toHaveLength(4);

    // The role is read from storage, so changing it locally is enough to lose the owner's rights.
    await storage.setUserRole('child');
    // Cleared so that the final check sees just the requests made as a child; it expects none,
    // since both calls refuse locally.
    backend.state.requests.length = 0;
    expect((await service.deleteDevice(other!.id)).error).toBe('Недостаточно прав для удаления устройства');
    expect((await service.createDeviceInvite()).error).toBe('Только владелец может создавать приглашения');
    expect(backend.state.requests).toEqual([]);
  });

  test('a full account refuses this device and says who holds the slots', async () => {
    await signInAsOwner('full@corvath.example');
    turn('slots-taken-by-others');
    // The failure carries the devices that hold the slots, so the user can be told what blocks
    // this one.
    expect(await service.registerCurrentDevice()).toMatchObject({
      success: false,
      errorCode: 'device_limit_exceeded',
      errorData: { limit: 1, used: 1, devices: [{ name: 'Phone 1' }], extraDevice: { available: false } },
    });
  });

  test('other clients get the subscription link, or the reason why not', async () => {
    await signInAsOwner('links@corvath.example');
    turn('plan-paid');
    // A name of two spaces is trimmed to nothing and left out of the body, and the device comes
    // back with the name Android TV.
    const created = await service.createSubscriptionDevice('android_tv', '  ');
    expect(created).toMatchObject({
      ok: true,
      device: { name: 'Android TV', kind: 'subscription', clientDeviceId: null },
      connect: { recommendedClientId: 'happ', qrSvg: expect.stringMatching(/^<svg/) },
    });
    expect(lastRequest().body).toEqual({ platform: 'android_tv' });
    // Narrows the outcome, since device and connect exist only on its successful branch.
    if (created.ok) {
      expect((await service.getSubscriptionDeviceConnect(created.device.id)).data).toEqual(created.connect);
    }
    expect(await service.createSubscriptionDevice('phone')).toMatchObject({ reason: 'bad_platform' });
    const devicesOfAccount = () => latestAccount(backend.state)!.devices.length;
    const before = devicesOfAccount();
    // The request is carried out and its answer dropped: the caller sees a network failure
    // although a slot is taken.
    failNext({ path: '/web/devices/', loseAnswer: true });
    expect(await service.createSubscriptionDevice('ios')).toMatchObject({ reason: 'network' });
    // Sent again, it would have taken a second slot.
    expect(devicesOfAccount()).toBe(before + 1);
    turn('slots-full');
    expect(await service.createSubscriptionDevice('ios')).toMatchObject({
      reason: 'device_limit',
      message: 'Все места для устройств заняты',
      limit: 5,
      used: 5,
    });
    // The first row has a conflict code other than device_limit, so it stays unknown. The last
    // reports success but brings no connection data, which is no use to the caller.
    const refusals: [Fault, string][] = [
      [{ path: '/', status: 409, code: 'device_limit_exceeded' }, 'unknown'],
      [{ path: '/', status: 403, code: 'child_forbidden' }, 'forbidden'],
      [{ path: '/', status: 403, code: 'other' }, 'not_active'],
      [{ path: '/', body: { success: true, data: {} } }, 'unknown'],
    ];
    for (const [fault, reason] of refusals) {
      failNext(fault);
      expect(await service.createSubscriptionDevice('ios')).toMatchObject({ ok: false, reason });
    }
  });
});

describe('joining an account', () => {
  test('by invite code: the claim takes the role text at its word', async () => {
    await signInAsOwner('host@corvath.example');
    turn('plan-paid');
    await storage.setCurrentDeviceId('dev-1');
    const { data: invite } = await service.createDeviceInvite();
    expect(invite!.code).toMatch(/^\d{6}$/);
    // The current device's id makes up the key, so asking again from the same device repeats the
    // same request.
    expect(lastRequest().headers['idempotency-key']).toBe('invite:dev-1');
    // A code sent as a number must still come back as text.
    failNext({ path: '/device-invites/', body: { success: true, data: { code: 123456 } } });
    expect((await service.createDeviceInvite()).data).toEqual({ code: '123456' });

    const claim = () => service.claimDeviceInvite(invite!.code, 'tv-1', 'TV', 'android');
    expect((await claim()).data).toMatchObject({ role: 'child', user: { email: 'host@corvath.example' } });
    expect(await storage.getCurrentDeviceId()).toBe('tv-1');
    // The device that claimed the code may claim it again; a different device, tv-2, is refused.
    expect((await claim()).success).toBe(true);
    expect(await service.claimDeviceInvite(invite!.code, 'tv-2', 'TV', 'android')).toMatchObject({
      errorCode: 'invite_code_unavailable',
    });
    // An unfamiliar role such as admin is lowered to child, while owner is kept.
    for (const [sent, role] of [
      ['admin', 'child'],
      ['owner', 'owner'],
    ]) {
      failNext({ path: '/device-invites/claim/', body: { success: true, data: { token: 't', role: sent } } });
      expect((await claim()).data?.role).toBe(role);
    }
  });

  test('by TV pairing', async () => {
    await signInAsOwner('living-room@corvath.example');
    const started = await service.startTvPairing('tv-9', 'Living room');
    const { challenge, secret } = started.data as { challenge: string; secret: string };
    expect([challenge, secret].map((text) => text.length)).toEqual([32, 64]);
    // Approval needs an active plan. The refusal leaves the challenge usable, as it is approved
    // further down.
    expect(await service.approveTvPairing(challenge)).toMatchObject({ errorCode: 'subscription_inactive' });
    turn('plan-paid');
    // Polling before approval succeeds but brings no token.
    expect((await service.pollTvPairing(challenge, secret, 'tv-9')).data).not.toHaveProperty('accessToken');
    expect((await service.previewTvPairing(challenge)).data).toEqual({ device_name: 'Living room' });
    expect((await service.approveTvPairing(challenge)).success).toBe(true);
    // The same poll now delivers a session, with the child's role and not the owner's.
    expect(await service.pollTvPairing(challenge, secret, 'tv-9')).toMatchObject({
      success: true,
      data: { accessToken: expect.any(String), role: 'child' },
    });
    expect(await service.approveTvPairing(challenge)).toMatchObject({
      errorCode: 'pairing_already_approved',
      httpStatus: 409,
    });
  });
});
