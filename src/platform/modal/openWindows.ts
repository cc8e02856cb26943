import { useEffect } from 'react';

let openWindows = 0;

/** Whether a sheet, a dialog or another window of the application lies over its pages. */
export const isWindowOpen = () => openWindows > 0;

export function useCountedWindow(): void {
  useEffect(() => {
    openWindows += 1;
    return () => {
      openWindows -= 1;
    };
  }, []);
}
