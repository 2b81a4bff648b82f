import controls from '../../shared/view/controls.css' with { type: 'text' };
import pill from '../../shared/view/pill.css' with { type: 'text' };
import tokens from '../../shared/view/tokens.css' with { type: 'text' };
import panel from './panel.css' with { type: 'text' };

/** The product's own look, inside the panel alone; the portal's rules for style elements don't reach it. */
export function panelStyles(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync([tokens.replaceAll(':root', ':host'), controls, pill, panel].join('\n'));
  return sheet;
}
