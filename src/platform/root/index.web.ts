/*
 * Starts the application in a page: browser helpers are installed first, those for the TV picture
 * and remote control only on a TV, then the component is registered and run.
 */
import type { ComponentType } from 'react';
import { AppRegistry } from 'react-native';
import { deviceInfo } from '../deviceInfo';
import { loadFonts } from '../fonts/index.web';
import { installRemoteKeys } from '../remoteKeys/index.web';
import { installDeviceHandle } from '../web/deviceHandle';
import { installKeyboardUse } from '../web/keyboardUse';
import { installTvPicture } from '../web/tvPicture';

/** In a browser nobody asks for the component, so the application starts itself. */
export function registerRoot(name: string, load: () => ComponentType): void {
  installDeviceHandle();
  installKeyboardUse();
  if (deviceInfo.isTV) {
    installTvPicture();
    installRemoteKeys();
  }
  loadFonts();
  AppRegistry.registerComponent(name, load);
  // Must follow the registration, since it looks the component up by `name`.
  AppRegistry.runApplication(name, { rootTag: document.getElementById('root') });
}
