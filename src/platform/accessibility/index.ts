import { AccessibilityInfo } from 'react-native';

/** Lets the screen reader say a text. */
export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibility(text);
}
