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

export const isAlertOpen = () => queue.length > 0;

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
 * Opens alerts that the system has lost. It loses one that is asked for while another application is in front, so the
 * first is opened again at each return. And it closes the open one with its window: the next window shows it again if
 * it only told something, but not a question, which was about the window that asked.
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
