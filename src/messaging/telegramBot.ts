import { TELEGRAM_BOT_USERNAME } from '@/core/config';
import { TELEGRAM_LINK_HOST } from '@/platform/links/types';
import { openExternal } from '@/core/openExternal';
import { links } from '@/platform/links';

/** Opens the conversation with the service's bot; the payload tells it why the user came. */
export async function openCorvathTelegramBot(payload = 'tariff'): Promise<boolean> {
  const link = `https://${TELEGRAM_LINK_HOST}/${TELEGRAM_BOT_USERNAME}?start=${encodeURIComponent(payload)}`;
  try {
    if (!(await links.canOpenURL(link))) return false;
    await openExternal(link);
    return true;
  } catch {
    return false;
  }
}
