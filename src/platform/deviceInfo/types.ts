export interface DeviceInfo {
  os: 'android' | 'ios';
  osVersion: string;
  /** Android's API level. */
  apiLevel: number;
  brand: string;
  manufacturer: string;
  model: string;
  isTV: boolean;
}
