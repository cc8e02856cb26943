import { useEffect, useEffectEvent, useRef } from 'react';
import { Modal, View, type ViewStyle } from 'react-native';
import { backKey } from '../backKey';
import { useCountedWindow } from './openWindows';
import type { ModalWindowProps } from './types';

/** On a phone an open window gets the back key before anybody else. */
export function ModalWindow({ onRequestClose, label, isLeaving = false, children }: ModalWindowProps) {
  useCountedWindow();
  const content = useRef<View>(null);
  useEffect(() => (isLeaving ? letGo(content.current as HTMLElement | null) : undefined), [isLeaving]);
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
      <View ref={content} tabIndex={-1} style={FOCUS_CATCHER}>
        {children}
      </View>
    </Modal>
  );
}

/** The library's window holds the focus until it is gone, and then puts it back where it was before. */
function letGo(content: HTMLElement | null): () => void {
  content?.closest('body > *')?.toggleAttribute('inert', true);
  return () => {
    const { activeElement } = document;
    if (activeElement instanceof HTMLElement) {
      queueMicrotask(() => activeElement.focus({ preventScroll: true }));
    }
  };
}

/** Takes the focus when the window opens, so that no button looks chosen before the user has moved there. */
const FOCUS_CATCHER = { flex: 1, outlineStyle: 'none' } as unknown as ViewStyle;
