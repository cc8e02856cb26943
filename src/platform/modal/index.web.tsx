import { useEffect, useEffectEvent } from 'react';
import { Modal } from 'react-native';
import { backKey } from '../backKey';
import type { ModalWindowProps } from './types';

/** On a phone an open window gets the back key before anybody else. */
export function ModalWindow({ onRequestClose, label, children }: ModalWindowProps) {
  const requestClose = useEffectEvent(onRequestClose);
  useEffect(
    () =>
      backKey.subscribe(() => {
        requestClose();
        return true;
      }),
    [],
  );
  return (
    <Modal transparent visible animationType="none" onRequestClose={onRequestClose} aria-label={label}>
      {children}
    </Modal>
  );
}
