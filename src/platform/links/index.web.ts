import { showAlert } from '../alerts';
import { buildSettings } from '../buildSettings';
import { world } from '../simulated/world';
import { TELEGRAM_LINK_HOST, type Links } from './types';

/** Another application's link has nowhere to go in a browser: it is recorded, and the person is told. */
export const links: Links = {
  getInitialURL: async () => world.launchLink,
  subscribe: (listener) => world.links.subscribe(listener),
  async openURL(url) {
    world.openedLinks.push(url);
    if (/^https?:/i.test(url)) window.open(playedPage(url) ?? url, '_blank', 'noopener');
    else if (/^mailto:/i.test(url)) window.location.href = url;
    else if (world.foreignApps) showAlert('Another application would open now', url);
    else throw new Error(`No application opens ${url}`);
  },
  canOpenURL: async (url) => /^(https?|mailto):/i.test(url) || world.foreignApps,
  async openSettings() {
    world.openedLinks.push('settings:');
    showAlert('System settings', 'On a phone, the settings page of the application opens now.');
  },
};

/** The development backend plays the Telegram bot and the payment provider, so that a person can go on there. */
function playedPage(url: string): string | null {
  const { host, pathname, searchParams, search } = new URL(url);
  const isBot = host === TELEGRAM_LINK_HOST && searchParams.has('start');
  const isPayment = host === PAYMENT_PAGE_HOST;
  if (!(isBot || isPayment) || !buildSettings.API_BASE_URL) return null;
  return new URL((isBot ? '/dev/telegram' : pathname) + search, buildSettings.API_BASE_URL).href;
}

const PAYMENT_PAGE_HOST = 'pay.yookassa.ru';
