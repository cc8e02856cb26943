import { useNavigation, usePreventRemove } from '@react-navigation/native';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/** Keeps a screen open for its first seconds. The result tells whether it may be closed, and opens the way out. */
export function useOfferExit(delaySeconds: number) {
  const navigation = useNavigation();
  const [canClose, setCanClose] = useState(!(delaySeconds > 0));
  const isLeaving = useRef(false);
  useEffect(() => {
    if (canClose) return;
    const timer = setTimeout(() => setCanClose(true), delaySeconds * 1000);
    return () => clearTimeout(timer);
  }, [canClose, delaySeconds]);
  useLayoutEffect(() => navigation.setOptions({ gestureEnabled: canClose }), [navigation, canClose]);
  usePreventRemove(!canClose, ({ data }) => {
    if (isLeaving.current) navigation.dispatch(data.action);
  });
  return {
    canClose,
    /** To be called before the screen itself leads on: that need not wait for the delay. */
    allowLeaving: () => {
      isLeaving.current = true;
    },
  };
}
