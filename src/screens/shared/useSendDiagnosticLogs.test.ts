/*
 * Calls send twice at once and checks that one upload and one alert come of it, and that the hook
 * is free again afterwards.
 */
import { act, renderHook } from '@testing-library/react-native';
import { apiService } from '@/api/apiService';
import { flushAppLog } from '@/core/appLog';
import * as alerts from '@/platform/alerts';
import { useSendDiagnosticLogs } from './useSendDiagnosticLogs';

afterAll(flushAppLog);

test('a second tap sends nothing, and the result is told once', async () => {
  const upload = jest
    .spyOn(apiService, 'submitDiagnosticsReport')
    .mockResolvedValue({ status: 201, id: '1', shortId: 'AB12CD' });
  const alert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => undefined);
  const { result } = renderHook(() => useSendDiagnosticLogs('settings'));
  await act(async () => {
    // Not awaited yet, so that the second send comes while this one is still running and is
    // dropped.
    const first = result.current.send();
    await result.current.send();
    await first;
  });
  expect(upload).toHaveBeenCalledTimes(1);
  expect(alert.mock.calls).toEqual([['Logs sent', expect.stringContaining('AB12CD')]]);
  expect(result.current.sending).toBe(false);
});
