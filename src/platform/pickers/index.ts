/*
 * Brings the document picker, the gallery and the camera to one kind of answer: picked, cancelled
 * or failed. `pick` chooses by source; what the image picker returns goes through `answerOf`, and
 * so does a result that `interrupted` recovers. Of several assets the first is taken.
 */
import { getDocumentAsync } from 'expo-document-picker';
import {
  getPendingResultAsync,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  type ImagePickerResult,
} from 'expo-image-picker';
import type { PickAnswer, Pickers } from './types';

const QUALITY = 0.8;

export const pickers: Pickers = {
  async pick(source) {
    if (source === 'files') return pickDocument();
    // The system's own gallery needs no permission: it hands over only what the user chose.
    if (source === 'gallery') {
      return answerOf(await launchImageLibraryAsync({ mediaTypes: ['images', 'videos'], quality: QUALITY }));
    }
    const { granted, canAskAgain } = await requestCameraPermissionsAsync();
    // A refusal is an answer, not an error. `canAskAgain: false` gives `isFinal: true`.
    if (!granted) return { ...REFUSED, isFinal: !canAskAgain };
    try {
      return answerOf(await launchCameraAsync({ mediaTypes: ['images'], quality: QUALITY }));
    } catch (error) {
      // Up to Android 9 the camera also needs the storage permission, which the user may refuse.
      if ((error as { code?: unknown }).code === 'ERR_USER_REJECTED_PERMISSIONS') return REFUSED;
      // Other errors reject the promise, so a caller of `pick` has to handle both a failed answer
      // and a rejection.
      throw error;
    }
  },
  async interrupted() {
    const pending = await getPendingResultAsync();
    // A failed picking comes back as an object with `code` and `message` but without `assets`. It
    // ends as null, as do a cancelled one and nothing pending.
    const answer = pending && 'assets' in pending ? answerOf(pending) : null;
    return answer?.status === 'picked' ? answer.file : null;
  },
};

async function pickDocument(): Promise<PickAnswer> {
  // The copy in the cache can be read right after the picking.
  const { canceled, assets } = await getDocumentAsync({ copyToCacheDirectory: true });
  if (canceled) return { status: 'cancelled' };
  const [file] = assets;
  if (!file?.uri) return NOTHING;
  const { uri, name, size, mimeType } = file;
  return { status: 'picked', file: { uri, fileName: name, fileSize: size, type: mimeType } };
}

function answerOf({ canceled, assets }: ImagePickerResult): PickAnswer {
  if (canceled) return { status: 'cancelled' };
  const [file] = assets;
  if (!file?.uri) return NOTHING;
  // The library may give null for a name or a size; PickedFile knows undefined alone.
  const { uri, fileName, fileSize, mimeType } = file;
  return {
    status: 'picked',
    file: { uri, fileName: fileName ?? undefined, fileSize: fileSize ?? undefined, type: mimeType },
  };
}

const REFUSED = { status: 'failed', code: 'permission', message: 'The camera is not allowed' } as const;
const NOTHING: PickAnswer = { status: 'failed', code: 'no_file', message: 'The picker gave no file' };
