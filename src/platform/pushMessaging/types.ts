/** The data of one push message: texts by name. `sent_time` is when the push service took it, in milliseconds. */
export type PushData = Readonly<Record<string, unknown>>;

/** The push service. In a build without the service's settings nothing is heard, and requests fail. */
export interface PushMessaging {
  /** For messages that come while nobody sees the application; set before the interface is registered. */
  setBackgroundHandler(handler: (data: PushData) => Promise<unknown>): void;
  /** The message whose notification started the application, if one did. */
  getLaunchMessage(): Promise<PushData | null>;
  /** Messages whose notification the user opens later. */
  onOpened(listener: (data: PushData) => void): () => void;
  /** Messages that come while the application is in front. */
  onMessage(listener: (data: PushData) => void): () => void;
  onTokenRefresh(listener: () => void): () => void;
  /** Lets the service renew the token by itself. */
  enableAutoInit(): Promise<void>;
  getToken(): Promise<string>;
  deleteToken(): Promise<void>;
}
