import { clientName } from '../web/client';
import type { DeviceInfo } from './types';

/** The browser plays an Android phone. */
export const deviceInfo: DeviceInfo = {
  os: 'android',
  osVersion: '15',
  apiLevel: 35,
  brand: 'Corvath',
  manufacturer: 'Corvath',
  model: `Browser ${clientName()}`,
  isTV: new URLSearchParams(window.location.search).get('tv') === '1',
};
