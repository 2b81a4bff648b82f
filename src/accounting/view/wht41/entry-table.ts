import { ltr } from '../../../shared/view/ltr';
import { html, nothing, type TemplateResult } from '../../../shared/view/render';
import { r2 } from '../../../tax-engine/cents';
import { without } from '../../entries';
import type { Form41Entry } from '../../figures/form41';
import { changeButton } from '../parts/change-button';
import { figure } from '../parts/money';
import { party, table } from '../parts/table';
import type { Work } from '../work';
import { numberField } from './number-field';

const SOURCES: Record<Form41Entry['source'], string> = {
  eta_invoice: 'بوابة T4',
  manual_invoice: 'فاتورة يدوية',
  manual_expense: 'مصروف/إيجار',
  manual_wht: 'إدخال 41 يدوي',
};

/** Every withholding of the quarter; those left out of the return stay in sight and can come back. */
export function entryTable(work: Work, entries: readonly Form41Entry[]): TemplateResult {
  return table<Form41Entry>({
    entries,
    keyOf: ({ entryId }) => entryId,
    rowClass: ({ excluded }) => (excluded ? 'acc-row-nonvalid' : ''),
    columns: [
      { title: 'التاريخ', cell: 'date', value: ({ date }) => ltr(date || '—') },
      { title: 'المصدر', cell: 'kind', value: ({ source }) => SOURCES[source] ?? source },
      { title: 'الرقم الضريبي', cell: 'id', value: (entry) => numberOf(work, entry) },
      { title: 'المورد / المتعامل', cell: 'name', value: ({ name }) => party(name) },
      { title: 'طبيعة التعامل', cell: 'text', value: natureOf },
      { title: 'الصافي', cell: 'amount', value: (entry) => amountOf(entry, entry.netAmount) },
      { title: 'النسبة', cell: 'rate', value: ({ rate }) => ltr(`${r2(rate)}%`) },
      { title: 'الضريبة', cell: 'amount sum', value: (entry) => amountOf(entry, entry.wht) },
      { title: 'تحكم', cell: 'acts', value: (entry) => actionsOf(work, entry) },
    ],
  });
}

function numberOf(work: Work, entry: Form41Entry) {
  if (entry.takesNumber) return numberField(work, entry);
  return entry.number ? ltr(entry.number) : '—';
}

function natureOf({ natureCode, natureLabel, deductType }: Form41Entry) {
  return html`${natureCode} · ${natureLabel}${
    deductType === '2' ? html` <span class="acc-badge acc-badge-credit">مردودات (−)</span>` : nothing
  }`;
}

function amountOf({ excluded }: Form41Entry, amount: number) {
  return excluded ? html`<span class="acc-amt-strike">${figure(amount)}</span>` : figure(amount);
}

function actionsOf(work: Work, { entryId, excluded, source, name }: Form41Entry) {
  return html`${changeButton({
    text: excluded ? 'إدراج' : 'استبعاد',
    of: name,
    change: () =>
      work.change(
        'whtOverrides',
        (stored) => ({ ...stored, [entryId]: { ...stored?.[entryId], excluded: !excluded } }),
        excluded ? 'إدراج معاملة في نموذج 41' : 'استبعاد معاملة من نموذج 41',
      ),
  })}${
    source === 'manual_wht'
      ? changeButton({
          text: 'حذف',
          of: name,
          change: () =>
            work.change(
              'whtEntries',
              (stored) => without(stored, entryId.replace(/^wht:/, '')),
              'حذف معاملة نموذج 41',
            ),
        })
      : nothing
  }`;
}
