import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { appState } from '@/platform/appState';
import { stillPage } from '@/ui/stillPage';

/** What stands above the toggle changes only between two looks at the tab. */
export function useStillPage(): void {
  useFocusEffect(
    useCallback(() => {
      stillPage.set(appState.current() === 'active');
      const unsubscribe = appState.subscribe((state) => stillPage.set(state === 'active'));
      return () => {
        unsubscribe();
        stillPage.set(false);
      };
    }, []),
  );
}
