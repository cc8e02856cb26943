export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

/** Without buttons the alert has one, "OK"; `onRead` learns of its press. */
export type ShowAlert = (
  title: string,
  message?: string,
  buttons?: AlertButton[],
  onRead?: () => void,
) => void;
