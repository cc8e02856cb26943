import { DeviceEventEmitter } from 'react-native';

/** Events of the application's own native modules, which all arrive on the device's one emitter. */
export const nativeEvents = {
  subscribe<T>(name: string, listener: (payload: T) => void): () => void {
    const subscription = DeviceEventEmitter.addListener(name, listener);
    return () => subscription.remove();
  },
};
