import { useNavigation } from '@react-navigation/native';
import { useEffect, useEffectEvent } from 'react';
import { forgetAwaitedSignIn, readAwaitedSignIn, type AwaitedSignIn } from '@/core/awaitedSignIn';
import { storage } from '@/core/storage';

/** Gives the screen the sign-in that was awaited when the application ended, until the user goes back from it. */
export function useAwaitedSignIn(goOn: (awaited: AwaitedSignIn) => void): void {
  const navigation = useNavigation();
  const found = useEffectEvent(goOn);
  useEffect(() => {
    let isOpen = true;
    const isSameSession = storage.sameSession();
    void readAwaitedSignIn().then((awaited) => {
      if (awaited && isOpen && isSameSession()) found(awaited);
    });
    const unsubscribe = navigation.addListener('beforeRemove', ({ data }) => {
      // Whom a link leads away still finds the sign-in here.
      if (['GO_BACK', 'POP'].includes(data.action.type)) void forgetAwaitedSignIn();
    });
    return () => {
      isOpen = false;
      unsubscribe();
    };
  }, [navigation]);
}
