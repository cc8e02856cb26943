import { BackHandler } from 'react-native';

export const backKey = {
  /** The newest handler is asked first; it answers true when it took the key. */
  subscribe(handler: () => boolean): () => void {
    const subscription = BackHandler.addEventListener('hardwareBackPress', handler);
    return () => subscription.remove();
  },
};
