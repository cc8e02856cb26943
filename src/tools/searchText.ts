/** A text, or what somebody looks for in it, without the dots that people leave out: Russian ё, Turkish İ and i. */
export function searchText(text: string): string {
  return text.toLowerCase().replaceAll('\u0307', '').replaceAll('ı', 'i').replaceAll('ё', 'е');
}
