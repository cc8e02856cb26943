import { showAlert } from '../alerts';
import { world } from '../simulated/world';
import type { Links } from './types';

/** Another application's link has nowhere to go in a browser: it is recorded, and the person is told. */
export const links: Links = {
  getInitialURL: async () => world.launchLink,
  subscribe: (listener) => world.links.subscribe(listener),
  async openURL(url) {
    world.openedLinks.push(url);
    if (/^https?:/i.test(url)) window.open(url, '_blank', 'noopener');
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
