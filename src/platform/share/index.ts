import { Share } from 'react-native';
import { messageWithLink, type ShareContent } from './types';

/** True when something was shared, false when the sheet was closed. */
export async function shareText(content: ShareContent): Promise<boolean> {
  const result = await Share.share({ title: content.title, message: messageWithLink(content) });
  return result.action === Share.sharedAction;
}
