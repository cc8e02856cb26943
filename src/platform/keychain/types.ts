/**
 * The OS store for secrets. The service alone names an entry; entries are readable after the first unlock
 * and never leave this device.
 */
export interface Keychain {
  setGenericPassword(account: string, password: string, options: { service: string }): Promise<void>;
  getGenericPassword(options: { service: string }): Promise<{ username: string; password: string } | false>;
  resetGenericPassword(options: { service: string }): Promise<void>;
}
