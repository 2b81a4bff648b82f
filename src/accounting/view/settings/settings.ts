/*
 * Draws the settings tab: a card of controls, and beside it the proof card. Creating the tab
 * builds the proof and the change helpers once; the function it returns reads the records again on
 * each paint. The pull interval goes its own way through scheduleSelect, while the other controls
 * hand their changes to changeSettings. The VAT rhythm and its first month are two selects over
 * one setting, so changing either passes both to withRhythm.
 */
import { live } from 'lit-html/directives/live.js';
import { LONGEST_ADDRESS } from '../../../exports/upload-sheets/texts';
import { choicesOf } from '../../../shared/choice';
import { cardHead } from '../../../shared/view/card';
import { isInPhoneApp } from '../../../shared/view/host-os';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { selectInput, typed } from '../../../shared/view/typed-field';
import { monthsOfQuarter, quarterLabel, quarterOfDate } from '../../../tax-engine/periods';
import { rhythmStart, type VatRhythm, withRhythm } from '../../../tax-engine/vat/vat-rhythm';
import { quarterChoices } from '../../period/choices';
import { type AccountingPrefs, DEFAULT_CONSUMER_ADDRESS } from '../../preferences';
import { nextRhythmStart } from '../../vat-returns';
import { scheduleLine, scheduleSelect } from '../sync/schedule';
import type { CreateTab } from '../work';
import { changeSettings } from './change-settings';
import { numberProof } from './number-proof';
import './settings.css';

/**
 * Minutes between two pulls. scheduleSelect sends the chosen key on: 240 becomes an enabled
 * schedule of 240 minutes, while 0 becomes a disabled one.
 */
const INTERVALS = {
  30: 'كل 30 دقيقة (صامت في الخلفية)',
  60: 'كل ساعة (موصى به)',
  240: 'كل 4 ساعات',
  1440: 'مرة واحدة يومياً',
  0: 'يدوي فقط (من «سحب من البوابة»)',
};

/**
 * The values must belong to VatRhythm, as the select's handler casts them without a check.
 */
const RHYTHMS = choicesOf([
  ['monthly', 'شهري (النظام العادي)'],
  ['quarterly', 'ربع سنوي (قانون 6 لسنة 2025 للمشروعات حتى 20 مليون)'],
]);

/**
 * Offers as starts the first months of the quarters of next year, this year and last year, after
 * an empty value that means the rhythm never changed.
 */
function startsOf(since: string) {
  const year = new Date().getFullYear();
  const quarters = quarterChoices([year + 1, year, year - 1].map(String)).map((quarter): [string, string] => [
    monthsOfQuarter(quarter)[0],
    quarterLabel(quarter),
  ]);
  // A start older than these three years would have no option of its own: in 2026 the quarters
  // reach back to 2025, so a stored 2023-04 has to be added here.
  const known: [string, string][] = since ? [[since, quarterLabel(quarterOfDate(since))]] : [];
  // The map is keyed by month, so a stored start that is already among the quarters stays one
  // option instead of appearing twice.
  return choicesOf([['', 'من البداية (لم تتغير)'], ...new Map([...quarters, ...known])]);
}

/** How the company's figures are worked out, and the proof of whose they are. */
export const settings: CreateTab = (work) => {
  const proof = numberProof(work);
  const set = (changes: Partial<AccountingPrefs>) => changeSettings(work, changes);
  // With live, the box is compared with its real state on the page, not with the value painted
  // last. A tick that was not stored is therefore taken back at the next paint.
  const tick = (name: 'hasEmployees' | 'showEmptyMonths', id: string) => html`<input
    type="checkbox"
    id=${id}
    .checked=${live(work.books.records.prefs[name])}
    @change=${({ currentTarget }: Event) => set({ [name]: (currentTarget as HTMLInputElement).checked })}
  />`;

  return () => {
    const { filings, prefs } = work.books.records;
    const { vatFrequency, defaultB2cAddress } = prefs;
    // The function form works on the preferences as stored. The monthly default stands before the
    // spread, so it counts only where no frequency has been stored.
    const setRhythm = (rhythm: VatRhythm, from: string) =>
      changeSettings(work, (stored) => withRhythm({ vatFrequency: 'monthly', ...stored }, rhythm, from));
    const since = rhythmStart(prefs);
    // A newly chosen rhythm starts at nextRhythmStart, whereas a newly chosen start keeps the
    // present rhythm. The consumer address is trimmed before it is cut, so leading spaces use up
    // none of its length; a field of blanks ends as the default address.
    return html`<div class="acc-columns">
      <div><section class="card">
        ${cardHead({
          title: 'جدولة السحب التلقائي والنظام الضريبي المصري',
          note: 'تحكّم في تردد سحب فواتير البوابة والنظام الضريبي لشركتك.',
        })}
        ${setting(
          'acc-autosync-interval',
          'تردد السحب التلقائي للمبيعات والمشتريات من البوابة',
          scheduleSelect('acc-autosync-interval', INTERVALS),
          html`<span id="acc-autosync-status-line">${scheduleLine()}${isInPhoneApp() ? nothing : ' — تسحب الشهر الحالي بهدوء بدون مقاطعة، ومرة كل يوم الشهور التي لم يُقدَّم إقرارها بعد.'}</span>`,
        )}
        ${setting(
          'acc-vat-freq-select',
          'دورية إقرار ضريبة القيمة المضافة (نموذج 10)',
          selectInput('acc-vat-freq-select', RHYTHMS, vatFrequency, (rhythm) =>
            setRhythm(rhythm as VatRhythm, nextRhythmStart(filings)),
          ),
        )}
        ${setting(
          'acc-vat-freq-since',
          'بداية العمل بهذه الدورية',
          selectInput('acc-vat-freq-since', startsOf(since), since, (from) => setRhythm(vatFrequency, from)),
          'الفترات السابقة لها تبقى بدوريتها: إقراراتها ومواعيدها لا تتغير.',
        )}
        ${setting(
          'acc-default-b2c-addr',
          'العنوان الافتراضي لفواتير المستهلك النهائي (B2C) عند غيابه في البوابة',
          html`<input
            id="acc-default-b2c-addr"
            maxlength=${LONGEST_ADDRESS}
            placeholder=${DEFAULT_CONSUMER_ADDRESS}
            .value=${defaultB2cAddress}
            @change=${typed((address) => set({ defaultB2cAddress: address.trim().slice(0, LONGEST_ADDRESS) || DEFAULT_CONSUMER_ADDRESS }))}
          />`,
        )}
        ${setting(
          'acc-has-employees',
          'تفعيل وحدة الموظفين والمرتبات والتأمينات',
          tick('hasEmployees', 'acc-has-employees'),
          'تُظهر قسم «المرتبات والتأمينات» ومواعيد نموذج 4 و6 واستمارة 2 في التقويم الضريبي.',
        )}
        ${setting(
          'acc-show-empty-months',
          'إظهار الشهور الفارغة في الجداول الشهرية',
          tick('showEmptyMonths', 'acc-show-empty-months'),
          'عند الإغلاق تُعرض الشهور التي بها حركات فقط لتقليل الزحام البصري.',
        )}
      </section></div>
      <div>${proof()}</div>
    </div>`;
  };
};

/**
 * The id must be the one that the control carries, since the label points to it.
 */
function setting(id: string, label: string, control: TemplateResult, note?: unknown): TemplateResult {
  return html`<div class="acc-setting">
    <div><label for=${id}>${label}</label>${note ? html`<small>${note}</small>` : nothing}</div>
    ${control}
  </div>`;
}
