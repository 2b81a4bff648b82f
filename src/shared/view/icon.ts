/*
 * Holds the drawings of all icons and wraps the one asked for in an `svg` element. Each shape is
 * only the inside of that element, so it is made with lit's `svg` tag: through `html` its paths
 * would be created as HTML elements and not be drawn. The names offered to other modules, as a
 * type and as a list, both come from the keys of `SHAPES`, so adding an icon means adding one
 * entry there.
 */
import { svg } from 'lit-html';
import { html, type TemplateResult } from './render';

/** One family: 20 by 20, one stroke, round ends. */
const SHAPES = {
  alert: svg`<path d="M10 3.2 17.5 16h-15zM10 8.4v3.4M10 13.9h.01"/>`,
  /* Right to left, the way back is to the right. */
  back: svg`<path d="M4 10h11.5M11 5.5l4.5 4.5-4.5 4.5"/>`,
  bolt: svg`<path d="M11 2.8 4.8 11.2h4.4l-.6 6 6.2-8.4h-4.4z"/>`,
  book: svg`<path d="M4 4.5A1.5 1.5 0 0 1 5.5 3H16v11.5H5.5A1.5 1.5 0 0 0 4 16zM4 16a1.5 1.5 0 0 0 1.5 1.5H16v-3"/>`,
  chat: svg`<path d="M3.5 4.5h13v9H9.8L6.5 16.6v-3.1h-3zM7 8h6M7 10.6h3.6"/>`,
  check: svg`<path d="m4.5 10.5 3.6 3.6 7.4-8"/>`,
  chevron: svg`<path d="m6 8 4 4 4-4"/>`,
  clock: svg`<circle cx="10" cy="10" r="7"/><path d="M10 6v4l2.6 1.8"/>`,
  close: svg`<path d="m5.5 5.5 9 9m0-9-9 9"/>`,
  cloud: svg`<path d="M6 15.5a3.5 3.5 0 0 1-.4-7A4.8 4.8 0 0 1 14.8 9.3a3.1 3.1 0 0 1-.3 6.2z"/>`,
  copy: svg`<path d="M7.5 7.5h8.8v8.8H7.5zM12.5 7.3V3.7H3.7v8.8h3.6"/>`,
  device: svg`<path d="M4 4.5h12v8.5H4zM2.5 16h15"/>`,
  extension: svg`<path d="M8.2 5.5V4.7a1.8 1.8 0 0 1 3.6 0v.8h3.7v3.7h-.8a1.8 1.8 0 0 0 0 3.6h.8v3.7h-11v-3.7h.8a1.8 1.8 0 0 0 0-3.6h-.8V5.5z"/>`,
  help: svg`<circle cx="10" cy="10" r="7"/><path d="M8 8.2a2 2 0 1 1 2.7 1.9c-.5.2-.7.5-.7 1.1M10 13.6h.01"/>`,
  hidden: svg`<path d="M3.5 3.5l13 13M8.3 8.4a2.3 2.3 0 0 0 3.2 3.2M6 6.1A11 11 0 0 0 2.5 10s2.7 5 7.5 5a7.6 7.6 0 0 0 3.6-.9M9 5.1a7.5 7.5 0 0 1 1-.1c4.8 0 7.5 5 7.5 5a12 12 0 0 1-1.7 2.3"/>`,
  image: svg`<path d="M3.5 4.5h13v11h-13zM3.7 13.2l3.6-3.4 3 2.8 2.5-2.1 3.5 3M12.8 7.6h.01"/>`,
  info: svg`<circle cx="10" cy="10" r="7"/><path d="M10 9.4v4M10 6.7h.01"/>`,
  invoice: svg`<path d="M5 3h10v14l-2.5-1.5L10 17l-2.5-1.5L5 17zM8 7h4M8 10h4"/>`,
  key: svg`<circle cx="6.8" cy="13.2" r="3.3"/><path d="m9.2 10.8 7-7M13.2 6.8l2.4 2.4"/>`,
  layers: svg`<path d="m10 3 7 3.6-7 3.6-7-3.6zM3.4 10.2l6.6 3.4 6.6-3.4M3.4 13.6l6.6 3.4 6.6-3.4"/>`,
  link: svg`<path d="m8.5 11.5 3-3M9 6l1.7-1.7a3.2 3.2 0 0 1 4.6 4.6l-1.7 1.7M11 14l-1.7 1.7a3.2 3.2 0 0 1-4.6-4.6l1.7-1.7"/>`,
  list: svg`<path d="M7.5 5.5H16M7.5 10H16M7.5 14.5H16M4 5.5h.01M4 10h.01M4 14.5h.01"/>`,
  lock: svg`<path d="M5 9h10v7.5H5zM7 9V6.5a3 3 0 0 1 6 0V9"/>`,
  more: svg`<path stroke-width="2.6" d="M5 10h.01M10 10h.01M15 10h.01"/>`,
  pin: svg`<path d="M7.5 3h5M8.2 3v4.8L5.5 11v1h9v-1l-2.7-3.2V3M10 12v5"/>`,
  play: svg`<path d="M6.5 4.2v11.6l9-5.8z"/>`,
  plug: svg`<path d="M7.2 3v4M12.8 3v4M5 7h10v2.5a5 5 0 0 1-10 0zM10 14.5V17.5"/>`,
  plus: svg`<path d="M10 4.5v11M4.5 10h11"/>`,
  refresh: svg`<path d="M16 10a6 6 0 1 1-1.8-4.3M16 3.5V7h-3.5"/>`,
  search: svg`<circle cx="9" cy="9" r="5"/><path d="m13 13 3.5 3.5"/>`,
  send: svg`<path d="M16.8 3.2 3 8.4l5.6 3 3 5.6zM8.6 11.4l3.2-3.2"/>`,
  share: svg`<path d="M4 10a8.5 8.5 0 0 1 12 0M6.7 12.7a4.7 4.7 0 0 1 6.6 0M10 15.5h.01M1.5 7.2a12 12 0 0 1 17 0"/>`,
  shield: svg`<path d="M10 2.8 16 5v4.6c0 3.6-2.4 6.2-6 7.6-3.6-1.4-6-4-6-7.6V5zM7.4 10l1.9 1.9 3.4-3.6"/>`,
  tag: svg`<path d="M3.2 9.6V3.2h6.4l7.2 7.2-6.4 6.4zM6.6 6.6h.01"/>`,
  upload: svg`<path d="M10 13V4M6.5 7.2 10 3.7l3.5 3.5M4 13v3h12v-3"/>`,
  usb: svg`<path d="M7 7.5V3h6v4.5M5.5 7.5h9V14a3 3 0 0 1-3 3h-3a3 3 0 0 1-3-3z"/>`,
} as const;

/**
 * A misspelt name, or one whose shape was removed, fails when the caller is compiled.
 */
export type IconName = keyof typeof SHAPES;
/**
 * In the order of `SHAPES`. `Object.keys` returns plain strings; the cast holds because the object
 * is a literal with no other keys.
 */
export const ICON_NAMES = Object.keys(SHAPES) as IconName[];

/** A text or an `aria-label` of the control around it carries the meaning. */
export function icon(name: IconName): TemplateResult {
  // The `viewBox` is the grid that the shapes are drawn on, so their coordinates have to stay
  // within 0 and 20: `check` runs from 4.5, 10.5 down to 8.1, 14.1 and up to 15.5, 6.1. The
  // element sets no size, colour or stroke itself; these are left to the styles of `icon`, and
  // `more` alone brings a stroke width of its own.
  return html`<svg class="icon" viewBox="0 0 20 20" aria-hidden="true">${SHAPES[name]}</svg>`;
}
