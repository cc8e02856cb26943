import { showAlert } from '../alerts';
import { world } from '../simulated/world';
import type { ShareContent } from './types';

export async function shareText(content: ShareContent): Promise<boolean> {
  world.shared.push(content);
  if (navigator.share) {
    return navigator.share({ title: content.title, text: content.message, url: content.url }).then(
      () => true,
      () => false,
    );
  }
  showAlert('Share', [content.message, content.url].filter(Boolean).join('\n'));
  return true;
}
