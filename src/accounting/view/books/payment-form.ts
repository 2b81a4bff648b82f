import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { moneyText } from '../../../shared/money-text';
import { field } from '../../../shared/view/field';
import { html } from '../../../shared/view/render';
import type { PartySide } from '../../../tax-engine/books/party-statements';
import { utcDate } from '../../../tax-engine/periods';
import type { AnswerOf } from '../../thread/questions';
import { amount, day, type EntryField, oneOf, text } from '../parts/entry-fields';
import { entryForm } from '../parts/entry-form';
import type { Painted, Work } from '../work';

const PARTY = 'acc-pay-party';
const SIDES = { customer: 'تحصيل من عميل (قبض)', supplier: 'سداد لمورد (صرف)' };

/** Money collected from a customer or paid to a supplier. */
export function paymentForm(work: Work) {
  let side: PartySide = 'customer';
  let parties: AnswerOf<'payingParties'> = [];
  /** By its key: the list is sorted anew whenever documents arrive. Null until the form had a list. */
  let chosen: { key: string } | null = null;

  const partyField: EntryField<string> = {
    id: PARTY,
    paint: () =>
      html`<div class="two">${field({
        id: PARTY,
        label: 'العميل / المورد',
        control: html`<select
        id=${PARTY}
        @change=${({ currentTarget }: Event) => {
          chosen = { key: (currentTarget as HTMLSelectElement).value };
        }}
      ><option value="">اختر من القائمة</option>${guard([parties, chosen], () =>
        repeat(
          parties,
          ({ partyKey }) => partyKey,
          (party) =>
            html`<option value=${party.partyKey} .selected=${live(party.partyKey === chosen?.key)}>${textOf(party)}</option>`,
        ),
      )}</select>`,
      })}</div>`,
    problem({ value }) {
      if (value) return '';
      return parties.length
        ? 'اختر العميل أو المورد من القائمة.'
        : 'لا يوجد أحد في القائمة بعد: اسحب فواتير البوابة أو أضف فاتورته يدوياً أولاً.';
    },
    read: ({ value }) => value,
  };

  const form = entryForm({
    id: 'acc-pay-form',
    toggle: { id: 'acc-pay-toggle-btn', text: '+ تسجيل تحصيل / دفعة سداد', isPrimary: true },
    cancelId: 'acc-pay-cancel-btn',
    saveText: 'حفظ الحركة',
    fields: {
      side: oneOf('acc-pay-side', 'النوع', SIDES, {
        isWide: true,
        chosen({ value }) {
          side = value as PartySide;
          // Until the other list is there, nobody of this one may be taken.
          (document.getElementById(PARTY) as HTMLSelectElement).value = '';
          work.repaint();
        },
      }),
      partyKey: partyField,
      amount: amount('acc-pay-amount', 'المبلغ (ج.م) *', { isRequired: true, step: 0.01 }),
      date: day('acc-pay-date', 'التاريخ', { isToday: true }),
      note: text('acc-pay-note', 'مرجع التحويل / الشيك', { isWide: true, placeholder: 'تحويل بنكي / نقدي' }),
    },
    async save({ date, ...typed }) {
      const payment = {
        ...typed,
        id: `pay-${Date.now()}`,
        side: typed.side as PartySide,
        date: date || utcDate(),
      };
      const isStored = await work.change(
        'payments',
        (stored = []) => [payment, ...stored],
        'تسجيل حركة تحصيل/سداد',
      );
      if (isStored) {
        side = 'customer';
        chosen = null;
      }
      return isStored;
    },
    repaint: work.repaint,
  });

  return {
    button: form.button,
    form: (): Painted =>
      work.paintWith('payingParties', side, (known) => {
        parties = known;
        chosen ??= { key: known[0]?.partyKey ?? '' };
        return form.form();
      }),
  };
}

/** Between marks, since an option holds no elements: a minus sign would change its side, and a Latin name the order. */
function textOf({ name, rin, balance }: AnswerOf<'payingParties'>[number]): string {
  return `\u2068${name}\u2069${rin ? ` · ${rin}` : ''} (المتبقي: \u2066${moneyText(balance)}\u2069)`;
}
