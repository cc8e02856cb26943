export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  onPress?: () => void;
}

/** Without buttons the alert has one, "OK". */
export type ShowAlert = (title: string, message?: string, buttons?: AlertButton[]) => void;
