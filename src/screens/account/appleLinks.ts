/** Where a subscription bought in the App Store is managed, also from another device. */
export const APP_STORE_SUBSCRIPTIONS_URL = 'https://apps.apple.com/account/subscriptions';
