/** A text, or what somebody looks for in it, without the accents and dots that people leave out when they type. */
export function searchText(text: string): string {
  const bare = text.toLowerCase().normalize('NFD').replace(ACCENTS, '');
  return bare.replaceAll('ı', 'i').replaceAll('đ', 'd');
}

/** Accents of Latin and Cyrillic letters. In other scripts such marks are letters of their own. */
const ACCENTS = /[\u0300-\u036f]/g;
