/**
 * The browser version is set in the face that Android phones have, whatever the computer offers. Browsers
 * fetch a file only when a page shows a character of its range.
 */
const ROBOTO: [file: string, range: string][] = [
  [
    require('@fontsource-variable/roboto/files/roboto-latin-wght-normal.woff2'),
    'U+0000-00FF,U+0131,U+0152-0153,U+02BB-02BC,U+02C6,U+02DA,U+02DC,U+2000-206F,U+20AC,U+2122,U+2191,U+2193,U+2212,U+2215,U+FEFF,U+FFFD',
  ],
  [
    require('@fontsource-variable/roboto/files/roboto-latin-ext-wght-normal.woff2'),
    'U+0100-0130,U+0132-0151,U+0154-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+1E00-1E9F,U+1EF2-1EFF,U+20A0-20AB,U+20AD-20C0,U+2113',
  ],
  [
    require('@fontsource-variable/roboto/files/roboto-cyrillic-wght-normal.woff2'),
    'U+0301,U+0400-045F,U+0490-0491,U+04B0-04B1,U+2116',
  ],
  [
    require('@fontsource-variable/roboto/files/roboto-cyrillic-ext-wght-normal.woff2'),
    'U+0460-048F,U+0492-04AF,U+04B2-052F,U+20B4',
  ],
  [
    require('@fontsource-variable/roboto/files/roboto-vietnamese-wght-normal.woff2'),
    'U+0102-0103,U+0110-0111,U+0128-0129,U+0168-0169,U+01A0-01A1,U+01AF-01B0,U+0300-0301,U+0303-0304,U+0308-0309,U+0323,U+0329,U+1EA0-1EF9,U+20AB',
  ],
];
const FLAGS = require('country-flag-emoji-polyfill/dist/TwemojiCountryFlags.woff2') as string;
const MONO = {
  'JetBrainsMono-Regular': require('@expo-google-fonts/jetbrains-mono/400Regular/JetBrainsMono_400Regular.ttf'),
  'JetBrainsMono-Bold': require('@expo-google-fonts/jetbrains-mono/700Bold/JetBrainsMono_700Bold.ttf'),
} as Record<string, string>;

/** Font names that texts ask for and browsers don't know: they would draw a serif face in their place. */
const SANS = ['sans-serif-medium', 'Corvath Sans'];
/** Several systems have no country flags among their emoji. */
const FLAG_FAMILY = 'Corvath Flags';
// Chromium searches the system for "sans-serif", once for each size of text, even if nothing needs it.
const SANS_STACK = `"${FLAG_FAMILY}", "Corvath Sans", system-ui, "Noto Color Emoji"`;

export function fontStack(family: string | undefined): string {
  return family && Object.hasOwn(MONO, family) ? `"${family}", ui-monospace, monospace` : SANS_STACK;
}

export function loadFonts(): void {
  if (document.getElementById('corvath-fonts')) return;
  const faces = [
    ...SANS.flatMap((family) => ROBOTO.map(([file, range]) => fontFace(family, file, range))),
    ...Object.entries(MONO).map(([family, file]) => fontFace(family, file)),
    fontFace(FLAG_FAMILY, FLAGS, 'U+1F1E6-1F1FF'),
  ];
  const sheet = document.createElement('style');
  sheet.id = 'corvath-fonts';
  sheet.textContent = faces.join('\n');
  document.head.append(sheet);
  // Fetched while the interface is being loaded: text laid out without them would be searched other faces
  // for, and jump when they arrive.
  const soon: [family: string, character: string][] = [
    ['Corvath Sans', 'A'],
    ['Corvath Sans', 'Я'],
    ['JetBrainsMono-Regular', '0'],
    [FLAG_FAMILY, '🇸🇪'],
  ];
  for (const [family, character] of soon) void document.fonts.load(`16px "${family}"`, character);
}

/** Each file serves all weights, so that no browser thickens a letter by itself. */
function fontFace(family: string, file: string, range?: string): string {
  const limits = range ? `unicode-range:${range};` : '';
  return `@font-face{font-family:"${family}";font-weight:100 900;font-display:swap;src:url("${file}");${limits}}`;
}
