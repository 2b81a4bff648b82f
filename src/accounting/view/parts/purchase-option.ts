import { live } from 'lit-html/directives/live.js';
import { moneyText } from '../../../shared/money-text';
import { html, type TemplateResult } from '../../../shared/view/render';
import type { PurchaseOffer } from '../../figures/asset-purchases';

/** A purchase to choose from. Its parts stand between marks, since an option holds no elements. */
export function purchaseOption(offer: PurchaseOffer, chosen: string): TemplateResult {
  const { uuid, internalId, counterpartyName, dateIssued, netAmount } = offer;
  const parts = [
    `\u2068${counterpartyName || 'مورد'}\u2069`,
    ...[internalId, dateIssued, moneyText(netAmount)].map(marked),
  ];
  return html`<option value=${uuid} .selected=${live(uuid === chosen)}>${parts.join(' · ')}</option>`;
}

const marked = (text: string) => `\u2066${text}\u2069`;
