/*
 * Describes the Android device from React Native's constants, read once at loading.
 */
import { Platform, type PlatformAndroidStatic } from 'react-native';
import type { DeviceInfo } from './types';

/**
 * Partial, so that each field needs a fallback; a missing release would otherwise read
 * "undefined".
 */
const constants: Partial<PlatformAndroidStatic['constants']> =
  Platform.constants as PlatformAndroidStatic['constants'];

export const deviceInfo: DeviceInfo = {
  os: 'android',
  osVersion: String(constants.Release ?? ''),
  apiLevel: Number(Platform.Version) || 0,
  brand: constants.Brand ?? '',
  manufacturer: constants.Manufacturer ?? '',
  model: constants.Model ?? '',
  isTV: Platform.isTV === true,
};
