import { Modal } from 'react-native';
import { useCountedWindow } from './openWindows';
import type { ModalWindowProps } from './types';

/** A transparent window over the whole screen, system bars included, for as long as it is drawn. */
export function ModalWindow({ onRequestClose, children }: ModalWindowProps) {
  useCountedWindow();
  return (
    <Modal
      transparent
      visible
      animationType="none"
      hardwareAccelerated
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={onRequestClose}
    >
      {children}
    </Modal>
  );
}
