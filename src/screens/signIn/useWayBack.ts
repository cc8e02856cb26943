import { useNavigation } from '@react-navigation/native';
import { useEffect, useRef } from 'react';
import { rememberPlace } from './afterSignIn';

/**
 * Leads from a sign-in back to where the user was before, also when it is the check of the device's slot that closes
 * the screen.
 */
export function useWayBack() {
  const navigation = useNavigation();
  const place = useRef<ReturnType<typeof rememberPlace>>(null);
  const isDone = useRef(false);
  useEffect(() => {
    const remembered = (place.current = rememberPlace(navigation.getState()!));
    let isLeft = false;
    const unsubscribe = navigation.addListener('beforeRemove', () => {
      isLeft = !isDone.current;
    });
    return () => {
      unsubscribe();
      if (!isLeft) void remembered.comeBack();
    };
  }, [navigation]);

  return {
    keptPlace: () => place.current?.kept,
    leave() {
      // The user may have left before the answer came: going back would then close another screen.
      if (!navigation.isFocused() || !navigation.canGoBack()) return;
      isDone.current = true;
      navigation.goBack();
    },
  };
}
