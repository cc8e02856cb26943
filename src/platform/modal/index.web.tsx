import { useEffect, useEffectEvent } from 'react';
import { Modal, View, type ViewStyle } from 'react-native';
import { backKey } from '../backKey';
import { useCountedWindow } from './openWindows';
import type { ModalWindowProps } from './types';

/** On a phone an open window gets the back key before anybody else. */
export function ModalWindow({ onRequestClose, label, children }: ModalWindowProps) {
  useCountedWindow();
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
      <View tabIndex={-1} style={FOCUS_CATCHER}>
        {children}
      </View>
    </Modal>
  );
}

/** Takes the focus when the window opens, so that no button looks chosen before the user has moved there. */
const FOCUS_CATCHER = { flex: 1, outlineStyle: 'none' } as unknown as ViewStyle;
