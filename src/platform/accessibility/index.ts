import { AccessibilityInfo } from 'react-native';

/** Lets the screen reader say a text. */
export function announce(text: string): void {
  AccessibilityInfo.announceForAccessibility(text);
}

/** A phone gives the focus back by itself when a screen closes. */
export function returnFocus(): void {}
