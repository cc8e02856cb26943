import { useState } from 'react';
import { Keyboard } from 'react-native';
import type { TextKey } from '@/i18n/textKey';
import { useOneAtATime } from '@/ui/useOneAtATime';

/** One way to sign in or to add to the account, with its own progress and its own error. */
export function useWay() {
  const { busy, run } = useOneAtATime();
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);
  return {
    busy,
    errorKey,
    setErrorKey,
    /** The work's result is the key of the error to show. */
    run: (work: () => Promise<TextKey | null>) =>
      run(async () => {
        // The keyboard would hide an error. And without the focus, the next tap selects the whole code.
        Keyboard.dismiss();
        setErrorKey(null);
        setErrorKey(await work().catch((): TextKey => 'common.networkError'));
      }),
  };
}
