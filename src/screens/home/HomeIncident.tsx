/*
 * Asks the service incidents query about the location in use and draws a card for the first entry
 * of the answer, or nothing when there is none.
 */
import { useEffect } from 'react';
import { useServiceIncidentsQuery } from '@/queries/serviceIncidents';
import type { Location } from '@/core/records';
import { ServiceIncidentCard } from './ServiceIncidentCard';

interface HomeIncidentProps {
  isReady: boolean;
  isConnected: boolean;
  hasError: boolean;
  isAutomatic: boolean;
  location: Location | null;
}

/** The first trouble that concerns the location in use; asked again whenever the connection has news. */
export function HomeIncident(props: HomeIncidentProps) {
  const { isReady, isConnected, hasError, isAutomatic, location } = props;
  // An LTE location outranks this and stays 'lte' even in automatic mode. Once connected,
  // automatic mode counts as 'standard'.
  const isAnywhere = isAutomatic && !isConnected;
  const context = {
    locationKind: location?.isLte ? 'lte' : isAnywhere ? 'auto' : 'standard',
    locationId: location?.id,
    country: location?.countryCode,
  };
  const { data, refetch } = useServiceIncidentsQuery(context, isReady);
  useEffect(() => {
    // With cancelRefetch off, a request already under way is joined, not dropped and started
    // again.
    if (isReady) void refetch({ cancelRefetch: false });
  }, [isReady, isConnected, hasError, refetch]);
  const incident = data?.[0];
  return incident ? <ServiceIncidentCard incident={incident} /> : null;
}
