/*
 * Renders the facts of the plugged-in token's certificate as a card, headed by a pill that tells
 * its state.
 */
import { icon } from '../../shared/view/icon';
import { pill } from '../../shared/view/pill';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { CertSummary } from '../checklist';

/** The plugged-in token, for the owner to recognise. */
export function certCard(cert: CertSummary): TemplateResult {
  // Only an empty company is replaced by a dash; tax and exp are shown as they come.
  return html`<section class="cert" aria-label="الفلاشة">
    <p class="cert-head">${icon('usb')}الفلاشة${state(cert)}</p>
    <dl class="facts">
      <div><dt>صاحب الشهادة</dt><dd>${cert.company || '—'}</dd></div>
      <div><dt>الرقم الضريبي</dt><dd><bdi>${cert.tax}</bdi></dd></div>
      <div><dt>الشهادة صالحة لحد</dt><dd data-tone=${cert.expBad ? 'bad' : nothing}>${cert.exp}</dd></div>
    </dl>
  </section>`;
}

/**
 * Expiry is tested first, so a token that is both expired and locked shows only the expiry.
 */
function state({ expBad, locked }: CertSummary): TemplateResult {
  if (expBad) return pill('الشهادة منتهية', 'bad');
  return locked ? pill('مقفولة', 'bad') : pill('متركّبة', 'ok');
}
