import { useFocusEffect } from '@react-navigation/native';
import { useCallback } from 'react';
import { appState } from '@/platform/appState';
import { stillPage } from '@/ui/stillPage';

/** While the user looks at the tab, notes and messages above the toggle stay as they are. */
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
