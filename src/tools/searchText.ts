/** A text, or what somebody looks for in it. Keyboards write the two Turkish letters i in ways that differ in their dots. */
export function searchText(text: string): string {
  return text.toLowerCase().replaceAll('\u0307', '').replaceAll('ı', 'i');
}
