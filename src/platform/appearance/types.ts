export type ColorScheme = 'light' | 'dark';

export interface Appearance {
  /** What the system is set to; null when it doesn't say. */
  colorScheme(): ColorScheme | null;
  subscribeColorScheme(listener: (scheme: ColorScheme | null) => void): () => void;
  reduceMotion(): Promise<boolean>;
  subscribeReduceMotion(listener: (on: boolean) => void): () => void;
}

export interface WindowMetrics {
  width: number;
  height: number;
  fontScale: number;
}
