/*
 * Checks the camera and the recovery in `pickers` against a mocked expo-image-picker: a test lays
 * the library's answers ready and looks at what `pickers` makes of them.
 */
import { getPendingResultAsync, launchCameraAsync, requestCameraPermissionsAsync } from 'expo-image-picker';
import { pickers } from '.';

jest.mock('expo-image-picker');

const PHOTO = {
  canceled: false,
  assets: [{ uri: 'file:///photo.jpg', fileSize: 10, mimeType: 'image/jpeg' }],
};

test('a refused storage permission, which the camera of an old phone asks for, reads as a refusal', async () => {
  // The grant stands for both picks below, while a rejection set with `Once` is used up by one
  // launch.
  jest.mocked(requestCameraPermissionsAsync).mockResolvedValue({ granted: true } as never);
  const refusal = Object.assign(new Error('User rejected permissions'), {
    code: 'ERR_USER_REJECTED_PERMISSIONS',
  });
  jest.mocked(launchCameraAsync).mockRejectedValueOnce(refusal);
  expect(await pickers.pick('camera')).toMatchObject({ status: 'failed', code: 'permission' });
  // Without the known code the error must come through as it is, instead of reading as a refusal.
  jest.mocked(launchCameraAsync).mockRejectedValueOnce(new Error('No camera'));
  await expect(pickers.pick('camera')).rejects.toThrow('No camera');
});

test('a camera that was refused for good is told apart from one that may be asked for again', async () => {
  // Both ways round: true must give `isFinal: false`, and false must give `isFinal: true`.
  for (const canAskAgain of [true, false]) {
    jest
      .mocked(requestCameraPermissionsAsync)
      .mockResolvedValueOnce({ granted: false, canAskAgain } as never);
    expect(await pickers.pick('camera')).toMatchObject({ code: 'permission', isFinal: !canAskAgain });
  }
});

test('a photo taken while the system had ended the application is still there', async () => {
  jest.mocked(getPendingResultAsync).mockResolvedValueOnce(PHOTO as never);
  expect(await pickers.interrupted()).toMatchObject({ uri: 'file:///photo.jpg', fileSize: 10 });
  // Three results without a file: nothing pending, a cancelled picking, and an error. The last has
  // no `assets`, so reading it like a picking would break.
  for (const answer of [null, { canceled: true, assets: null }, { code: 'ERR', message: 'Broken' }]) {
    jest.mocked(getPendingResultAsync).mockResolvedValueOnce(answer as never);
    expect(await pickers.interrupted()).toBeNull();
  }
});
