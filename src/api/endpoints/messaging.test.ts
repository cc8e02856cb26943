/*
 * Follows push tokens, surveys, diagnostic reports and support conversations through the service
 * to the simulated backend. Besides the results, the tests look at what arrived there: the number
 * of requests, their bodies and queries, and the records made of them. Requests pile up in the
 * shared `backend.state`, so a test that counts them empties the list first.
 */
import { apiService as service } from '@/api/apiService';
import { signInAsOwner, backendForTests } from '@/api/testBackend';

// The device's forms need the device's network stack; the browser's run here.
jest.mock('@/platform/formParts', () => jest.requireActual('@/platform/formParts/index.web'));

const backend = backendForTests();
const { failNext, lastRequest, turn } = backend;

describe('messages and reports', () => {
  test('a push token refused with 405 is sent once more, any other refusal not', async () => {
    await signInAsOwner();
    // Signing in has made requests of its own, which would spoil the count.
    backend.state.requests.length = 0;
    // Only the first attempt meets the 405; the repeat reaches the ordinary handler and succeeds.
    failNext({ path: '/user/fcm-token/', status: 405 });
    expect((await service.saveFCMToken('t1', { deviceId: 'd', platform: 'android' })).success).toBe(true);
    // Both attempts must carry the same body, device and platform included.
    expect(backend.state.requests.map(({ body }) => body)).toEqual(
      Array(2).fill({ fcm_token: 't1', device_id: 'd', platform: 'android' }),
    );
    backend.state.requests.length = 0;
    failNext({ path: '/user/fcm-token/', status: 404 });
    expect((await service.saveFCMToken('t1')).success).toBe(false);
    expect(backend.state.requests).toHaveLength(1);
  });

  // The backend must get the key back as it was given. Put into the path unescaped, `a/../b` would
  // add segments and lead to another address.
  test('keys with slashes stay one segment of the path', async () => {
    await signInAsOwner();
    await service.postSurveyEvent('a/../b', 'shown');
    expect(backend.state.reported.engagement.at(-1)).toEqual({ survey: 'a/../b', event: 'shown' });
    // An empty filter is left out of the query rather than sent as an empty value.
    await service.getActiveSurvey({ event: 'connected', screen: '' });
    expect(lastRequest().query).toEqual({ event: 'connected' });
  });

  test('a diagnostic report goes as JSON, or as a form with its log', async () => {
    await signInAsOwner();
    const report = { kind: 'manual', device: { model: 'Pixel' }, note: null };
    expect(await service.submitDiagnosticsReport(report)).toMatchObject({ status: 201 });
    expect(lastRequest().body).toEqual(report);
    // The log is Cyrillic, so the comparison below also shows that its text survives the form.
    const sent = await service.submitDiagnosticsReport(report, { text: 'строка', filename: 'log.txt' });
    expect(sent).toEqual({
      status: 201,
      id: expect.any(String),
      shortId: expect.stringMatching(/^[0-9A-F]{6}$/),
    });
    // Form fields are text: `device` arrives as JSON, and the null `note` doesn't arrive at all,
    // whereas the JSON body above keeps it.
    expect(backend.state.reported.diagnostics.at(-1)).toEqual({
      kind: 'manual',
      device: '{"model":"Pixel"}',
      bundle: 'строка',
    });
    backend.state.requests.length = 0;
    // The backend gets the report but its answer is lost. The result is status 0, and the single
    // request shows that the report isn't sent twice.
    failNext({ path: '/diagnostics/reports/', loseAnswer: true });
    expect(await service.submitDiagnosticsReport(report, { text: '', filename: 'log.txt' })).toEqual({
      status: 0,
    });
    expect(backend.state.requests).toHaveLength(1);
    failNext({ path: '/diagnostics/reports/', status: 429 });
    expect(await service.submitDiagnosticsReport(report)).toEqual({ status: 429 });
    // A signal aborted beforehand gives the same status 0 as a lost answer, so callers can't tell
    // the two apart by the result.
    const signal = AbortSignal.abort();
    expect(await service.submitDiagnosticsReport(report, null, signal)).toEqual({ status: 0 });
  });

  // The steps build on each other: the ticket's id is needed for the upload, and the attachment's
  // id for the message.
  test('a conversation with support, with a file', async () => {
    await signInAsOwner('chat@corvath.example');
    const { data: ticket } = await service.createSupportTicket('Не подключается', 'Связь');
    // Stands in for reading the picked `blob:` address; the five letters of `hello` are the size
    // expected further down.
    jest.spyOn(globalThis, 'fetch').mockResolvedValue({ blob: async () => new Blob(['hello']) } as Response);
    const file = { uri: 'blob:picked', name: 'log.txt', type: 'text/plain' };
    const { data: attachment } = await service.uploadSupportAttachment(ticket!.id, file);
    // The text may be empty when a file goes along.
    await service.sendSupportMessage(ticket!.id, '', [attachment!.id]);
    turn('support-reply');
    expect((await service.getSupportTickets()).data).toMatchObject([
      { status: 'answered', unreadForUser: 1 },
    ]);
    // The text given when the ticket was created counts as its first message, so three entries are
    // expected after one sent message and one reply.
    expect((await service.getSupportMessages(ticket!.id)).data).toMatchObject([
      { senderType: 'user', text: 'Не подключается' },
      { attachments: [{ original_name: 'log.txt', size: 5 }] },
      { senderType: 'agent' },
    ]);
    // Takes the unread count from 1 to 0, which the answer to closing then shows.
    await service.markSupportTicketRead(ticket!.id);
    expect((await service.closeSupportTicket(ticket!.id)).data).toMatchObject({
      status: 'closed',
      unreadForUser: 0,
    });
  });
});
