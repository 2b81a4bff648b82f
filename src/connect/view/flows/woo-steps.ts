/*
 * Builds the markup of a WooCommerce set-up: a numbered card for one step, and a drawing of the
 * shop's approval page beside the list of what will be read. Neither function keeps state or sends
 * anything, so the caller decides which step is current or done and draws again when that changes.
 */
import { icon } from '../../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';

/**
 * `n` is also part of the ids: 2 gives cx-woo-2, cx-woo-n2 and cx-woo-title-2, so two cards on one
 * page must not share a number.
 */
interface StepCard {
  n: number;
  title: string;
  hint: string;
  /** Only the current step shows its controls. */
  body: TemplateResult;
  isCurrent: boolean;
  /**
   * Swaps the number for a tick, whether or not the step is current.
   */
  isDone: boolean;
}

export function stepCard({ n, title, hint, body, isCurrent, isDone }: StepCard): TemplateResult {
  // The body of a step that is not current is hidden but still rendered, so its elements can be
  // found by id.
  return html`<section
    id="cx-woo-${n}"
    class="card woo-step"
    aria-current=${isCurrent ? 'step' : nothing}
    aria-labelledby="cx-woo-title-${n}"
  >
    <span id="cx-woo-n${n}" class="woo-number" data-done=${isDone ? '1' : nothing}>${isDone ? '✓' : n}</span>
    <div class="woo-title">
      <h3 id="cx-woo-title-${n}">${title}</h3>
      <p>${hint}</p>
    </div>
    <div class="woo-body" ?hidden=${!isCurrent}>${body}</div>
  </section>`;
}

/** What the owner will meet in his shop, so that he knows the page when he sees it. */
export function consentPicture(host: string): TemplateResult {
  // The drawing is hidden from screen readers and its two buttons are plain spans, so nothing in
  // it can be pressed or focused.
  return html`<div class="woo-consent">
    <div class="woo-picture" aria-hidden="true">
      <p>الصفحة هتبان كده:</p>
      <div dir="ltr">
        <p id="cx-woo-host">${host}</p>
        <b>Quorvalen would like to connect to your store</b>
        <p>Read access: orders, products, customers</p>
        <p class="row"><span class="woo-drawn">Approve</span><span class="woo-drawn">Deny</span></p>
      </div>
    </div>
    <div>
      <h4>هنقدر نقرا بس:</h4>
      <ul>
        <li>${icon('check')}الطلبات وحالتها</li>
        <li>${icon('check')}المنتجات والـ SKU بتاعها</li>
        <li>${icon('check')}اسم العميل وعنوانه، ورقمه الضريبي لو فيه إضافة في متجرك بتسأله عليه</li>
      </ul>
      <p class="flow-lock">${icon('lock')}مش هنقدر نعدّل أو نمسح أي حاجة في متجرك.</p>
    </div>
  </div>`;
}
