/** What the home-screen widget shows. It keeps the fields that an update leaves out. */
export interface WidgetSnapshot {
  isConnected?: boolean;
  locationId?: string | null;
  locationLabel?: string | null;
  streakDays?: number;
  themePreference?: 'light' | 'dark' | 'system';
  themeResolved?: 'light' | 'dark';
  /** Seconds since the epoch. */
  sessionStartedAt?: number | null;
  widgetLocations?: WidgetLocation[];
  language?: 'ru' | 'en';
}

export interface WidgetLocation {
  id: string;
  label: string;
  countryCode: string;
}

export interface WidgetBridgeModule {
  updateWidget?(snapshot: WidgetSnapshot): Promise<void> | void;
}
