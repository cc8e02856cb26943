import type { ReactElement } from 'react';

/** A page of somebody else's inside of a screen. */
export interface WebPageProps {
  url: string;
  /** Origins whose addresses `shouldLoad` is asked about; others open outside. */
  originWhitelist: string[];
  /** Asked before each load; false keeps the page where it is. */
  shouldLoad: (url: string) => boolean;
  /** Told of every move, also of those that nobody asked about. */
  onNavigate: (url: string) => void;
  /** The address couldn't be loaded. */
  onError: (url: string) => void;
  /** Covers the page until it's there. */
  loading: ReactElement;
}
