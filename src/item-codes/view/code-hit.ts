import type { GpcBrick } from '../../documents/catalog/records';
import { html, type TemplateResult } from '../../shared/view/render';
import type { PublishedCode } from '../published-codes';
import './search-hits.css';

/** A brick of the product classification, or a published code, that a search found: pressed to be chosen. */
export function codeHit<Found extends GpcBrick | PublishedCode>(
  found: Found,
  chosen: string,
  choose: (found: Found) => void,
): TemplateResult {
  const isPublished = 'itemCode' in found;
  const code = isPublished ? found.itemCode : found.brick;
  const sector = isPublished ? '' : (found.segment_ar ?? '');
  return html`<button type="button" aria-pressed=${code === chosen} @click=${() => choose(found)}>
    <bdi class="codes-number">${isPublished ? `${found.codeType} · ${code}` : `GPC ${code}`}</bdi>
    <span>${found.name_ar || sector || found.name_en || code}</span>
    <small dir="ltr">${found.name_en}</small>
  </button>`;
}
