import { Share } from 'react-native';
import type { ShareContent } from './types';

/** True when something was shared, false when the sheet was closed. */
export async function shareText({ title, message, url }: ShareContent): Promise<boolean> {
  const result = await Share.share({ title, message: url ? `${message}\n${url}` : message });
  return result.action === Share.sharedAction;
}
