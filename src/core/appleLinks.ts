/** Where a subscription bought in the App Store is managed, also from another device. */
export const APP_STORE_SUBSCRIPTIONS_URL = 'https://apps.apple.com/account/subscriptions';

/** How to end an application's use of the Apple account. */
export const APPLE_SIGN_IN_HELP_URL = 'https://support.apple.com/102571';

/** The terms under which the App Store hands out applications without terms of their own. */
export const APP_STORE_LICENCE_URL = 'https://www.apple.com/legal/internet-services/itunes/dev/stdeula/';
