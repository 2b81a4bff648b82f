/*
 * Builds the menu that starts a portal sync. Its ways differ only in the months they pass to
 * startPortalSync, and the full archive also asks for all details. Everything is read from the
 * workspace at each render, so the progress that startPortalSync writes there comes back as the
 * sentence at the top. That function also closes this popover by its id, which has to stay the
 * same in both places.
 */
import { KEY_ARCHIVE_SYNC_PROGRESS } from '../../../archive/records';
import { icon } from '../../../shared/view/icon';
import { menu } from '../../../shared/view/menu';
import { html, type TemplateResult } from '../../../shared/view/render';
import { rangeOf } from '../../period/periods';
import { withKeys } from '../parts/keys';
import { workspace } from '../workspace';
import { startPortalSync, syncedMonths, thisMonth } from './portal-sync';
import { scheduleLine, scheduleSelect } from './schedule';
import './popover.css';

/**
 * The full archive's title names this year in words, so the two must change together.
 */
const FIRST_MONTH = '2023-01';
/**
 * Serves twice: as the value the form opens with, and as the start when the field has been
 * cleared.
 */
const FIRST_TYPED = '2025-01';

/**
 * The keys are minutes, and 0 turns the schedule off. They should be the same as in the settings
 * tab, since an interval chosen there would otherwise have no option here.
 */
const INTERVALS = {
  30: 'كل 30 دقيقة',
  60: 'كل ساعة (موصى به)',
  240: 'كل 4 ساعات',
  1440: 'مرة يومياً',
  0: 'يدوي فقط',
};

/** The head's button, with the ways to read the portal's documents. */
export function syncMenu(): TemplateResult {
  const { books, periods, common } = workspace;
  // Empty until books and periods are loaded; the button then speaks of the chosen period in
  // general, and syncedMonths falls back to the present month.
  const label = books && periods ? rangeOf(periods.period, books.outline).label : '';
  // Taken at render, so a click reads the very months that the button names. A period from 2025-01
  // to 2025-12, shown in June 2025, gives 2025-01 to 2025-06.
  const { from, to } = syncedMonths();
  const sentence =
    common[KEY_ARCHIVE_SYNC_PROGRESS]?.detail ||
    'سحب بدون تكرار: المبيعات والمشتريات والإشعارات الدائنة والمدينة والإيصالات.';
  return menu({
    id: 'acc-sync-popover',
    trigger: 'سحب من البوابة ↻',
    triggerId: 'acc-open-sync-btn',
    triggerClass: '',
    items: html`<section class="acc-ways" aria-label="سحب الفواتير من بوابة الفاتورة الإلكترونية">
    <header>
      <h3>سحب الفواتير من بوابة الفاتورة الإلكترونية</h3>
      <button type="button" id="acc-close-sync-btn" class="quiet only-icon" aria-label="إغلاق" popovertarget="acc-sync-popover" popovertargetaction="hide">${icon('close')}</button>
    </header>
    <p id="acc-sync-status" class="note">${withKeys(sentence)}</p>
    ${way('acc-sync-mode-quick', () => startPortalSync(thisMonth(), thisMonth()), {
      title: 'تحديث سريع (الشهر الحالي)',
      text: 'يسحب فواتير الشهر الحالي ويكمل أي تفاصيل ناقصة خلال ثوانٍ.',
    })}
    ${way('acc-sync-mode-period', () => startPortalSync(from, to), {
      title: label ? `سحب فترة: ${label}` : 'سحب الفترة المختارة حالياً',
      text: `النطاق الفعلي: ${from === to ? from : `${from} ← ${to}`} (بدون تكرار)`,
    })}
    ${way('acc-sync-mode-full', () => startPortalSync(FIRST_MONTH, thisMonth(), true), {
      title: 'الأرشيف التاريخي الكامل (من 2023 حتى اليوم)',
      text: 'سحب شامل لكل السنوات والشهور مع حفظ تدريجي واستكمال تلقائي.',
    })}
    <details>
      <summary>تحديد نطاق سحب يدوي (من شهر / إلى شهر)</summary>
      <form class="acc-months-form" @submit=${startTyped}>
        <div class="field"><label for="acc-sync-from">من</label><input type="month" id="acc-sync-from" value=${FIRST_TYPED} /></div>
        <div class="field"><label for="acc-sync-to">إلى</label><input type="month" id="acc-sync-to" value=${thisMonth()} /></div>
        <button type="submit" id="acc-sync-portal">بدء سحب هذا النطاق</button>
      </form>
    </details>
    <div class="field">
      <label for="acc-autosync-interval-pop">تردد السحب التلقائي في الخلفية:</label>
      ${scheduleSelect('acc-autosync-interval-pop', INTERVALS)}
      <small id="acc-autosync-meta-pop">${scheduleLine()}</small>
    </div>
  </section>`,
  });
}

/**
 * The id is also the stem of the ids of the title and the text below it.
 */
function way(
  id: string,
  start: () => unknown,
  { title, text }: { title: string; text: string },
): TemplateResult {
  return html`<button type="button" id=${id} class="acc-way" @click=${start}>
    <strong id="${id}-title">${withKeys(title)}</strong><small id="${id}-sub">${withKeys(text)}</small>
  </button>`;
}

function startTyped(event: SubmitEvent): void {
  // Otherwise the browser would submit the form itself and leave the page.
  event.preventDefault();
  const monthOf = (id: string) => (document.getElementById(id) as HTMLInputElement).value;
  // A cleared month field gives an empty string, so each end has its own fallback.
  void startPortalSync(monthOf('acc-sync-from') || FIRST_TYPED, monthOf('acc-sync-to') || thisMonth());
}
