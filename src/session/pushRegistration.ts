/**
 * Messaging removes this device's push registration when an account signs out, while its token is still
 * there. It stands above the session, so it puts its function here.
 */
let unregister: () => Promise<void> = async () => undefined;

export function setUnregisterPushOnLogout(task: () => Promise<void>): void {
  unregister = task;
}

export function unregisterPushOnLogout(): Promise<void> {
  return unregister();
}
