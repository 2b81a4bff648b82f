import { DEMO_PAGE } from '../../shared/own-pages';
import { keepFocus } from '../../shared/view/keep-focus';
import { html, show } from '../../shared/view/render';
import { savedSample, saveSample } from '../demo-state';
import {
  cleanPin,
  NOTE_ALL_SIGNED,
  NOTE_RESET,
  NOTE_START,
  noteApproved,
  noteCoded,
  noteSigned,
  PIN_HINT,
  PIN_LENGTH,
  PIN_NOT_ENGLISH,
} from '../demo-words';
import { bind, type SampleController, type SampleItem } from '../sample-engine';
import { portalTable } from './demo-documents';
import { sampleBanner, sampleHead } from './demo-frame';
import { type DemoActions, demoPage } from './demo-page';

/** What the demo pages publish of themselves. */
export interface Demo {
  /** Once the documents are as the last demo page left them, and painted. */
  ready: Promise<true>;
  ctrl: SampleController;
  render(): void;
}

/**
 * The two pages of the sample. All that they read or write is the sample's own state in the
 * browser's memory: they send the worker nothing and know nothing of the owner's records.
 */
export function install(page: Document): Demo {
  const store = new Map<string, SampleItem>();
  const ctrl = bind({ store });
  const portal = page.getElementById('demo-portal');
  const render = portal
    ? () => show(portal, portalPage(ctrl))
    : createDemo(page.getElementById('demo')!, ctrl);
  const ready = savedSample().then((items) => {
    for (const item of items) store.set(item.id, item);
    render();
    return true as const;
  });
  return { ready, ctrl, render };
}

function portalPage(sample: SampleController) {
  return html`${sampleBanner(
    'تنبيه البوابة الافتراضية',
    'بوابة افتراضية للعرض فقط — كل الأرقام والتوقيعات تجريبية ولا تتصل ببوابة الفاتورة الإلكترونية',
    'demo-portal-exit',
  )}
    <main class="sample">
      ${sampleHead(
        'البوابة الافتراضية — سجل العينة',
        html`<a id="demo-back-link" class="button primary" href=${DEMO_PAGE}>رجوع لوضع العينة</a>`,
      )}
      ${portalTable(sample.list())}
    </main>`;
}

function createDemo(region: HTMLElement, sample: SampleController): () => void {
  const words = { hint: PIN_HINT, isHintBad: false, note: NOTE_START };
  const paint = () => show(region, demoPage(sample, words, actions));
  const hint = (text: string) => {
    Object.assign(words, { hint: text, isHintBad: text !== PIN_HINT });
    paint();
  };
  const pinField = () => region.querySelector<HTMLInputElement>('#demo-pin-input')!;
  /** Keeps and shows what an action changed; the keyboard stays at the document when its button is gone. */
  const done = async (note: string, id?: string) => {
    words.note = note;
    await saveSample(sample);
    paint();
    if (id) keepFocus(region.querySelector(`[data-id="${id}"]`));
  };

  const actions: DemoActions = {
    approve: (id) => sample.approve(id).ok && done(noteApproved(id), id),
    assignCode: (id, code) => sample.assignItemCode(id, code).ok && done(noteCoded(id), id),
    typePin() {
      const field = pinField();
      const { pin, hadArabicDigit } = cleanPin(field.value);
      if (pin !== field.value) field.value = pin;
      hint(hadArabicDigit ? PIN_NOT_ENGLISH : PIN_HINT);
    },
    async sign(event) {
      event.preventDefault();
      const { pin } = cleanPin(pinField().value);
      if (pin.length < 4) return hint(PIN_LENGTH);
      const targets = toSign(sample);
      if (targets.length === 0) return done(NOTE_ALL_SIGNED);
      const answers = await Promise.all(targets.map((id) => sample.pin(id, pin)));
      const signed = answers.find((answer) => answer.ok);
      return done(signed ? noteSigned(signed.signature) : words.note);
    },
    reset() {
      sample.reset();
      pinField().value = '';
      return done(NOTE_RESET);
    },
  };
  return paint;
}

/** What was approved; else the next document that could be, approved on the way. */
function toSign(sample: SampleController): string[] {
  const items = sample.list();
  const approved = items.filter(({ status }) => status === 'approved').map(({ id }) => id);
  if (approved.length > 0) return approved;
  const next = items.find(
    ({ status, item_code }) => item_code && (status === 'ready' || status === 'waiting'),
  );
  return next && sample.approve(next.id).ok ? [next.id] : [];
}
