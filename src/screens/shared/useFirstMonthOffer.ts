import { useEffect, useRef } from 'react';
import type { FirstMonthOffer } from '@/api/commerceRecords';
import { useFirstMonthOfferQuery } from '@/queries/account';
import { analyticsService } from '@/telemetry/analyticsService';
import { parseValidDate } from '@/tools/dates';
import { useTimeLeft } from '@/tools/useTimeLeft';
import { formatVpnSessionClock } from '@/vpn/sessionClock';

export interface FirstMonthOfferState {
  offer: FirstMonthOffer;
  remainingMs: number;
  /** The plan's price for the first month, and the one after it. */
  priceFor(rateId: number): { amountRub: number; oldAmountRub: number } | undefined;
}

/** The discount on a first month while it runs. `surface` tells the experiment where it was shown. */
export function useFirstMonthOffer(surface: string, enabled = true): FirstMonthOfferState | null {
  const { data } = useFirstMonthOfferQuery(enabled);
  const offer = (enabled && data?.offer) || null;
  const remainingMs = useTimeLeft(parseValidDate(offer?.expiresAt)?.getTime() ?? null);

  const experiment = enabled ? data?.experiment : null;
  const isReported = useRef(false);
  useEffect(() => {
    if (!experiment || isReported.current) return;
    isReported.current = true;
    const { variant, bucket } = experiment;
    const offer_shown = offer !== null;
    analyticsService.trackNow('first_month_offer_exposure', { surface, variant, bucket, offer_shown });
  }, [experiment, offer, surface]);

  if (!offer || remainingMs === 0) return null;
  return {
    offer,
    remainingMs,
    priceFor: (rateId) => offer.prices.findLast((price) => price.rateId === rateId),
  };
}

/** "25:01:01", also beyond a day. */
export function formatOfferCountdown(ms: number): string {
  return formatVpnSessionClock(ms / 1000);
}
