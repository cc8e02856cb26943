export interface LayoutDirection {
  /** The direction in force, which doesn't change before the next start. */
  isRTL(): boolean;
  allowRTL(on: boolean): void;
  forceRTL(on: boolean): void;
  /** The device's locale, such as "en_US"; empty when unknown. */
  localeIdentifier(): string;
}
