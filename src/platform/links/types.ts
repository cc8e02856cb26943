/** Host of links that open Telegram. */
export const TELEGRAM_LINK_HOST = 't.me';

export interface Links {
  /** The link that started the application, if one did. */
  getInitialURL(): Promise<string | null>;
  /** Links that arrive later. */
  subscribe(listener: (url: string) => void): () => void;
  openURL(url: string): Promise<void>;
  canOpenURL(url: string): Promise<boolean>;
  /** The application's own page in the OS settings. */
  openSettings(): Promise<void>;
}
