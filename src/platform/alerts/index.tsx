import { useEffect } from 'react';
import { Alert } from 'react-native';
import { onReturn } from '../appState/onReturn';
import type { ShowAlert } from './types';

export type { AlertButton, ShowAlert } from './types';

/** The first alert is open and the others wait: the system would put a new one in its place, read or not. */
const queue: Parameters<ShowAlert>[] = [];

export const showAlert: ShowAlert = (...alert) => {
  queue.push(alert);
  if (queue.length === 1) openFirst();
};

function openFirst(): void {
  const [first] = queue;
  if (!first) return;
  const [title, message, buttons = [{ text: 'OK', onPress: first[3] }]] = first;
  const answering = buttons.map((button) => ({
    ...button,
    onPress: () => {
      // The alert may have been opened twice, and answered before the second one came.
      if (queue[0] !== first) return;
      queue.shift();
      openFirst();
      button.onPress?.();
    },
  }));
  Alert.alert(title, message, answering);
}

/**
 * The system draws its own alerts. It loses one that is asked for while another application is in front, so that the
 * first is opened again at each return, and it takes the open one away with its window: the next window brings back
 * what was only to be read, while a question was about the window that asked it.
 */
export function AlertHost(): null {
  useEffect(() => {
    openFirst();
    const unsubscribe = onReturn(openFirst);
    return () => {
      unsubscribe();
      const notes = queue.filter(([, , buttons]) => !buttons);
      queue.splice(0, queue.length, ...notes);
    };
  }, []);
  return null;
}
