import { useState } from 'react';
import { Keyboard } from 'react-native';
import { useOneAtATime } from '@/ui/useOneAtATime';

/** One way to sign in or to add to the account, with its own progress and its own error. */
export function useWay() {
  const { busy, run } = useOneAtATime();
  const [errorKey, setErrorKey] = useState<string | null>(null);
  return {
    busy,
    errorKey,
    setErrorKey,
    /** The work's result is the key of the error to show. */
    run: (work: () => Promise<string | null>) =>
      run(async () => {
        // Out of the way of an error; and the next tap on a refused code chooses it whole.
        Keyboard.dismiss();
        setErrorKey(null);
        setErrorKey(await work().catch(() => 'common.networkError'));
      }),
  };
}
