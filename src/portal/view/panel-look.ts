import arabic from '@fontsource/ibm-plex-sans-arabic/files/ibm-plex-sans-arabic-arabic-500-normal.woff2' with {
  type: 'bytes',
};
import latin from '@fontsource/ibm-plex-sans-arabic/files/ibm-plex-sans-arabic-latin-500-normal.woff2' with {
  type: 'bytes',
};
import controls from '../../shared/view/controls.css' with { type: 'text' };
import pill from '../../shared/view/pill.css' with { type: 'text' };
import tokens from '../../shared/view/tokens.css' with { type: 'text' };
import panel from './panel.css' with { type: 'text' };

const FONT = [
  { data: arabic, unicodeRange: 'U+0600-06FF, U+200C-200E' },
  { data: latin, unicodeRange: 'U+0000-00FF, U+2000-200B, U+2010-2027' },
];

/**
 * Gives the panel the product's own look. Font and styles travel inside the script, since web pages
 * can open none of the extension's files, and are added in ways that the portal's own rules for
 * fonts and style elements don't reach. What the styles are made of stands at the panel itself: on the host
 * element a page could change it, down to a panel that nobody sees.
 */
export function dress(root: ShadowRoot): void {
  for (const { data, unicodeRange } of FONT)
    document.fonts.add(new FontFace('Quorvalen', data, { weight: '400 600', unicodeRange }));
  const sheet = new CSSStyleSheet();
  sheet.replaceSync([tokens.replaceAll(':root', '.panel'), controls, pill, panel].join('\n'));
  root.adoptedStyleSheets = [sheet];
}
