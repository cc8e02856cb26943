/*
 * Passes the system's answer through unchanged, failures included, asking anew each time.
 */
import { getInstallReferrerAsync } from 'expo-application';
import type { InstallReferrer } from './types';

export const installReferrer: InstallReferrer = { read: () => getInstallReferrerAsync() };
