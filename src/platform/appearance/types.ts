export type ColorScheme = 'light' | 'dark';

export interface Appearance {
  /** What the system is set to, unless the application has set its own; null when it doesn't say. */
  colorScheme(): ColorScheme | null;
  /** For what the system itself draws for the application, such as alerts; null leaves it to the user's setting. */
  setColorScheme(scheme: ColorScheme | null): void;
  subscribeColorScheme(listener: (scheme: ColorScheme | null) => void): () => void;
  reduceMotion(): Promise<boolean>;
  subscribeReduceMotion(listener: (on: boolean) => void): () => void;
}

export interface WindowMetrics {
  width: number;
  height: number;
  fontScale: number;
}
