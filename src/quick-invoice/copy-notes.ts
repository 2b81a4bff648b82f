import { TAX_NAMES, TAX_SUBTYPES } from '../documents/codes/taxes';
import { kindOfTax } from '../documents/line-taxes';
import { roundingOf } from '../documents/total-problem';
import { formatMoney } from '../queue/amounts';
import { isolated } from '../shared/text';
import { otherCharges } from '../tax-engine/other-charges';
import { copiedLines, type Estimate } from './copied-lines';
import { type Charge, type ComposerTemplate, LATE_DISCOUNT } from './template';
import type { QuickTotals } from './totals';

const ESTIMATES: Record<Estimate, string> = {
  net: 'مش معروف هنا غير الإجمالي، فحسبنا الضريبة من جواه: راجعها.',
  vat: 'تفاصيل الضريبة مش محفوظة هنا، فحسبناها من مبلغها: راجعها.',
  tableTax: 'وزّعنا ضريبة الجدول على البنود بنسبة قيمتها: راجعها.',
  furtherLines: 'جمعنا آخر البنود في «بنود أخرى»: راجعها.',
  quantity: 'الكميات مش محفوظة هنا، فكل بند كميته 1 بسعره كله: راجعها.',
};

/** What a copy lacks of its original, and what its owner should check in it. */
export function copyNotes(
  original: ComposerTemplate,
  copy: Pick<QuickTotals, 'tableTax' | 'withheld' | 'total'> & { currency?: string },
): string {
  const { scheduleTax = 0, whtAmount = 0, totalAmount, currency = 'EGP' } = original;
  // A template to begin with is no invoice.
  if (!totalAmount) return '';
  const { lines, estimates } = copiedLines(original);
  // The archive also rounds the figures of the whole invoice, one by one.
  const rounding = roundingOf(lines.length + 2);
  const missing = [
    { name: 'ضريبة الجدول', amount: scheduleTax - copy.tableTax },
    ...chargesOf(original),
    { name: 'خصم تحت حساب الضريبة', amount: whtAmount - copy.withheld },
  ].filter(({ amount }) => amount > rounding);
  const isOther = Math.abs(totalAmount - copy.total) > 0.0099;
  return [
    missing.length > 0 &&
      `مش داخل في النسخة: ${missing.map(({ name, amount }) => `${name} ${money(amount)}`).join('، ')}.`,
    ...estimates
      .filter((estimate) => estimate !== 'tableTax' || copy.tableTax > 0)
      .map((estimate) => ESTIMATES[estimate]),
    currency !== (copy.currency ?? 'EGP') &&
      `الأصل بعملة ${isolated(currency)}، والنسخة بالجنيه بسعر صرف الأصل: راجع السعر.`,
    // The copy's own total stands below the form, and changes with every price.
    isOther && `الإجمالي في الأصل ${money(totalAmount)}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** The books know them only as what else is in the total, and by their subtypes. */
function chargesOf({ charges, ...doc }: ComposerTemplate): readonly Charge[] {
  if (charges) return charges;
  const amount = otherCharges(doc);
  return [{ name: amount > 0 ? feeIn(doc.taxSubTypes) : LATE_DISCOUNT, amount: Math.abs(amount) }];
}

function feeIn(subTypes: readonly string[] = []): string {
  const isIn = (type: string) => TAX_SUBTYPES[type]!.some((code) => subTypes.includes(code.toUpperCase()));
  const [fee, ...others] = Object.keys(TAX_SUBTYPES).filter(
    (type) => kindOfTax(type) === 'fee' && isIn(type),
  );
  return (!others.length && fee && TAX_NAMES[fee]) || 'رسوم أخرى';
}

function money(amount: number): string {
  return isolated(formatMoney(amount, 'EGP'));
}
