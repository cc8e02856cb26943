import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { onReturn } from '@/platform/appState/onReturn';

/**
 * For what may have changed out of sight: runs whenever the screen is shown, also by the application that comes back
 * to the front. The function must keep its identity.
 */
export function useEachLook(read: () => unknown): void {
  useFocusEffect(
    useCallback(() => {
      read();
      return onReturn(read);
    }, [read]),
  );
}
