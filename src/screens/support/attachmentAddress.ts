import { APP_CONFIG } from '@/core/config';
import { openExternal } from '@/core/openExternal';

/** The service names its files by a path or by a whole address; they are always fetched encrypted. */
export function attachmentAddress(url: string | undefined): string | undefined {
  if (!url) return undefined;
  if (url.startsWith('http://')) return `https://${url.slice('http://'.length)}`;
  return url.startsWith('/') ? APP_CONFIG.websiteUrl + url : url;
}

/** Fails for whatever isn't a page: a message could otherwise start any application with any command. */
export async function openAttachmentOutside(address: string): Promise<void> {
  if (!/^https:\/\//i.test(address) && !address.startsWith(`${APP_CONFIG.websiteUrl}/`)) {
    throw new Error('This kind of attachment is never opened');
  }
  await openExternal(address);
}

export function sizeText(bytes: number | undefined): string {
  if (typeof bytes !== 'number' || !Number.isFinite(bytes)) return '';
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1_048_576) return `${(bytes / 1024).toFixed(1)} KB`;
  return `${(bytes / 1_048_576).toFixed(1)} MB`;
}
