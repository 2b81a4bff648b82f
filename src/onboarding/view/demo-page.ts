/*
 * Lays out the sample's working page: banner, heading, counts, signing bar and document list. Each
 * call reads the documents from the controller and the hint and note from the words passed in, and
 * nothing is remembered between calls. Changes are left to the actions, so the caller has to
 * render again after one for it to show.
 */
import { DEMO_PORTAL_PAGE } from '../../shared/own-pages';
import { field } from '../../shared/view/field';
import { html, type TemplateResult } from '../../shared/view/render';
import { PIN_EXAMPLE, PIN_WARNING } from '../demo-words';
import type { SampleController } from '../sample-engine';
import { sampleDocument } from './demo-documents';
import { sampleBanner, sampleHead } from './demo-frame';

/**
 * The caller keeps one such object, changes it in place and paints again, so both messages last
 * through repaints.
 */
export interface DemoWords {
  /** Under the PIN, and whether it tells of a mistake. */
  hint: string;
  isHintBad: boolean;
  /** What the last action came to. */
  note: string;
}

export interface DemoActions {
  approve(id: string): unknown;
  assignCode(id: string, code: string): unknown;
  /**
   * Receives no event; the handler reads the input from the page by its id.
   */
  typePin(): void;
  /**
   * Gets the form's own submit event and must prevent the default, or the browser would leave the
   * page.
   */
  sign(event: SubmitEvent): unknown;
  reset(): unknown;
}

export function demoPage(sample: SampleController, words: DemoWords, actions: DemoActions): TemplateResult {
  return html`
    ${sampleBanner(
      'تنبيه وضع العينة',
      'وضع العينة — بيانات افتراضية — التوقيع محاكاة محلية بدون فلاشة أو ربط أو بوابة',
      'demo-exit-link',
    )}
    <main class="sample">
      ${sampleHead(
        'تجربة كورفالين بعينة',
        html`<a id="demo-portal-link" class="button" href=${DEMO_PORTAL_PAGE}>معاينة البوابة الافتراضية</a>
          <button type="button" id="demo-reset-btn" @click=${actions.reset}>إعادة ضبط العينة</button>`,
      )}
      ${summary(sample)}
      <div class="sample-columns">
        ${signBar(words, actions)}
        <section class="card" aria-labelledby="documents-title">
          <header class="card-head"><h2 id="documents-title">مستندات العينة (6 حالات)</h2></header>
          <ul id="demo-rows">${sample.list().map((item) => sampleDocument(item, actions))}</ul>
        </section>
      </div>
    </main>`;
}

function summary(sample: SampleController): TemplateResult {
  const { total, ready, waiting, approved, submitted } = sample.summary();
  // Ready and waiting are shown as one figure, 4 + 1 = 5 in a new sample. The invalid document
  // appears only in the total of 6, so the other figures need not add up to it.
  const counts = [
    ['total', 'إجمالي المستندات', total],
    ['ready', 'مستنية المراجعة', ready + waiting],
    ['approved', 'معتمدة وجاهزة للتوقيع', approved],
    ['submitted', 'تم توقيعها (محاكاة)', submitted],
  ] as const;
  // The names in counts become element ids such as demo-stat-ready, so renaming one changes an id
  // in the page.
  return html`<section class="card" aria-label="ملخص العينة">
    <dl class="sample-counts">
      ${counts.map(([name, text, count]) => html`<div><dt>${text}</dt><dd id="demo-stat-${name}">${count}</dd></div>`)}
    </dl>
  </section>`;
}

function signBar({ hint, isHintBad, note }: DemoWords, actions: DemoActions): TemplateResult {
  // With novalidate the checking is left to the sign action, which answers in the hint below the
  // field. No value is bound to the input, so the typed PIN is not part of the words and has to be
  // read or cleared in the field itself. The note's id must match the input's aria-describedby for
  // the hint to be announced with it.
  return html`<section class="card sign-bar" aria-label="التوقيع بالمحاكاة">
    <form novalidate @submit=${actions.sign}>
      ${field({
        id: 'demo-pin-input',
        label: 'الرقم السري الافتراضي (4–16 حرف أو رقم إنجليزي)',
        control: html`<input
          id="demo-pin-input"
          type="password"
          dir="ltr"
          inputmode="latin"
          autocomplete="one-time-code"
          maxlength="16"
          placeholder=${PIN_EXAMPLE}
          aria-describedby="demo-pin-msg"
          aria-invalid=${isHintBad}
          @input=${actions.typePin}
        />`,
        note: { id: 'demo-pin-msg', text: hint, ...(isHintBad && { tone: 'bad' }) },
      })}
      <p class="note" data-tone="wait">${PIN_WARNING}</p>
      <button id="demo-sign-btn" class="primary">اعتماد وتوقيع العينة (محاكاة)</button>
    </form>
    <p id="demo-status-note" role="status">${note}</p>
  </section>`;
}
