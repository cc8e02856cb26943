export interface ShareContent {
  title?: string;
  message: string;
  url?: string;
}

/** Android shares one text; the link stands in some messages already. */
export function messageWithLink({ message, url }: ShareContent): string {
  return url && !message.includes(url) ? `${message}\n${url}` : message;
}
