import type { LanguageCode } from '../languages';
import { enStrings } from './en';
import type { StringTable } from './table';

/** In a browser each table is a file of its own, fetched when its language is chosen. */
export function tableOf(code: LanguageCode): StringTable | undefined {
  return loaded.get(code);
}

export const areTablesAtHand: boolean = false;

/** Fails when the file can't be fetched. */
export async function loadTable(code: string): Promise<void> {
  const load = TABLES.get(code);
  if (load && !loaded.has(code)) loaded.set(code, await load());
}

/** Every language falls back to English. */
const loaded = new Map<string, StringTable>([['en', enStrings]]);

const TABLES = new Map<string, () => Promise<StringTable>>([
  ['ru', async () => (await import('./ru')).ruStrings],
  ['be', async () => (await import('./be')).beStrings],
  ['kk', async () => (await import('./kk')).kkStrings],
  ['uz', async () => (await import('./uz')).uzStrings],
  ['hy', async () => (await import('./hy')).hyStrings],
  ['az', async () => (await import('./az')).azStrings],
  ['ka', async () => (await import('./ka')).kaStrings],
  ['ky', async () => (await import('./ky')).kyStrings],
  ['tg', async () => (await import('./tg')).tgStrings],
]);
