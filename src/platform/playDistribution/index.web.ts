import type { PlayDistributionModule } from './types';

export type { PlayDistributionModule } from './types';

/** "?play=RU" makes the browser a Play build whose store account is in that country. */
const country = new URLSearchParams(window.location.search).get('play');

export const PlayDistributionNativeModule: PlayDistributionModule | undefined = country
  ? { getBillingCountry: async () => country }
  : undefined;
