/*
 * Records each shared content in `world`, then offers it through the browser's share sheet or,
 * without one, an alert.
 */
import { showAlert } from '../alerts';
import { world } from '../simulated/world';
import { messageWithLink, type ShareContent } from './types';

export async function shareText(content: ShareContent): Promise<boolean> {
  world.shared.push(content);
  if (navigator.share) {
    // Browsers reject when the sheet is closed; that becomes `false`.
    return navigator.share({ title: content.title, text: messageWithLink(content) }).then(
      () => true,
      () => false,
    );
  }
  showAlert('Share', messageWithLink(content));
  return true;
}
