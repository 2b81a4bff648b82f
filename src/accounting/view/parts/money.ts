import { moneyText } from '../../../shared/money-text';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { numeric } from '../../../tax-engine/cents';

/** Of what is added or taken away. */
type Sign = '' | '+' | '−' | '+ ' | '− ';

/** An amount with its currency. */
export function money(amount: unknown, sign?: Sign): TemplateResult {
  return html`<span class="money">${figure(amount, sign)} <small>ج.م</small></span>`;
}

/** An amount alone, where a column's title or a sentence names the currency; nothing to see steps back. */
export function figure(amount: unknown, sign: Sign = ''): TemplateResult {
  const value = numeric(amount);
  return html`<bdi dir="ltr" class=${value ? nothing : 'is-nil'}>${sign}${moneyText(value)}</bdi>`;
}

/** For the small room under a chart's bar: 412K, 1.2M; without its sign. */
export function compactNum(amount: unknown): string {
  const value = Math.abs(numeric(amount));
  if (value >= 1_000_000) return `${(value / 1_000_000).toFixed(1)}M`;
  return value >= 1000 ? `${Math.round(value / 1000)}K` : String(Math.round(value));
}
