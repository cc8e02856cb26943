import { useEffect } from 'react';
import { Alert } from 'react-native';
import type { ShowAlert } from './types';

export type { AlertButton, ShowAlert } from './types';

/** The first one is open. The system would put a new alert in its place, read or not, so the others wait. */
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
      queue.shift();
      openFirst();
      button.onPress?.();
    },
  }));
  Alert.alert(title, message, answering);
}

/**
 * The system draws its own alerts, and takes the open one away with its window. The next window brings back what was
 * only to be read; a question was about the window that asked it.
 */
export function AlertHost(): null {
  useEffect(() => {
    openFirst();
    return () => {
      const notes = queue.filter(([, , buttons]) => !buttons);
      queue.splice(0, queue.length, ...notes);
    };
  }, []);
  return null;
}
