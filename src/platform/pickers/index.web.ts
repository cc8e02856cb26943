/*
 * Hands out the answers laid ready in `world.pickAnswers`, the oldest first, and opens a file
 * dialog when there are none left.
 */
import { world } from '../simulated/world';
import type { PickAnswer, Pickers, PickSource } from './types';

const ACCEPTED: Record<PickSource, string> = { camera: 'image/*', gallery: 'image/*,video/*', files: '' };

/** The browser's file dialog plays every picker. It opens only shortly after a press. */
export const pickers: Pickers = {
  pick(source) {
    const arranged = world.pickAnswers.shift();
    if (arranged) return Promise.resolve(arranged);
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = ACCEPTED[source];
    // One of the two events settles the promise: "cancel" when the dialog is closed without a
    // choice, "change" after one.
    return new Promise<PickAnswer>((resolve) => {
      input.addEventListener('cancel', () => resolve({ status: 'cancelled' }));
      input.addEventListener('change', () => {
        const file = input.files?.[0];
        if (!file) return resolve({ status: 'cancelled' });
        const { name: fileName, size: fileSize, type } = file;
        // The object URL makes the file readable by address while this page lives.
        const uri = URL.createObjectURL(file);
        // A file whose type the browser can't tell has an empty one, which becomes undefined.
        resolve({ status: 'picked', file: { uri, fileName, fileSize, type: type || undefined } });
      });
      input.click();
    });
  },
  interrupted: async () => null,
};
