/** Whether notifications may be shown. Before Android 13 they always may. */
export interface NotificationPermission {
  isGranted(): Promise<boolean>;
  /** Lets the system ask the user; true when notifications may be shown afterwards. */
  request(): Promise<boolean>;
}
