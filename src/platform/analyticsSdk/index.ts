import type AppMetricaLibrary from '@appmetrica/react-native-analytics';
import type { AnalyticsSdk } from './types';

/** Loaded by the activation. As long as nobody has consented, no line of the service runs. */
let library: typeof AppMetricaLibrary | null = null;

export const analyticsSdk: AnalyticsSdk = {
  activate(settings) {
    const loaded = (
      require('@appmetrica/react-native-analytics') as typeof import('@appmetrica/react-native-analytics')
    ).default;
    // Its Android part passes over three switches: app opens, revenue and the advertising id. A device build
    // with a key has to turn these off in its native set-up.
    loaded.activate(settings);
    // The library keeps this switch over restarts, and an earlier run may have left it off.
    loaded.setDataSendingEnabled(true);
    library = loaded;
  },
  setDataSendingEnabled: (on) => library?.setDataSendingEnabled(on),
  reportEvent: (name, attributes) => library?.reportEvent(name, attributes),
};
