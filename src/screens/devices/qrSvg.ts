const SVG_START = /^(<svg[\s>]|<\?xml)/i;
/** Whatever runs or loads something has no place in a QR code. */
const ACTIVE = /<script|<foreignObject|<iframe|<image|javascript:|\son[a-z]+\s*=/i;

/** The drawing of the service if it can be shown as one, with the view box that scaling needs; else null. */
export function prepareQrSvg(svg: string | null): string | null {
  const text = svg?.trim() ?? '';
  if (!SVG_START.test(text) || ACTIVE.test(text)) return null;
  if (/viewBox\s*=/.test(text)) return text;
  const tag = /<svg[^>]*>/i.exec(text)?.[0] ?? '';
  const width = /\swidth="([\d.]+)/i.exec(tag)?.[1];
  const height = /\sheight="([\d.]+)/i.exec(tag)?.[1];
  return width && height ? text.replace(/<svg/i, `$& viewBox="0 0 ${width} ${height}"`) : null;
}
