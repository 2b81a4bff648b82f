import type { Direction, LedgerLine } from '../../tax-engine/ledger-document';
import type { AccountingPrefs } from '../preferences';
import type { CopiedDocument } from './filled-form';
import { consumerAddress } from './manual-form';

/** A document to begin with where there is none to copy. */
export interface Starter {
  badge: string;
  title: string;
  doc: CopiedDocument;
}

const line = (desc: string, net: number, tax: Partial<LedgerLine> = {}): readonly Partial<LedgerLine>[] => [
  { desc, qty: 1, sales: net, net, taxType: 'T1', subType: 'V009', rate: 14, whtRate: 0, ...tax },
];

export function startersFor(direction: Direction, prefs: AccountingPrefs): readonly Starter[] {
  return direction === 'purchase' ? PURCHASES : salesFor(consumerAddress(prefs));
}

const PURCHASES: readonly Starter[] = [
  {
    badge: 'قالب جاهز',
    title: 'مشتريات محلية B2B قابلة للخصم (14% + 1%)',
    doc: {
      ...{ direction: 'purchase', kind: 'invoice', sapDocTyp: '1' },
      lines: line('توريد مستلزمات وخامات تشغيل', 10_000, { whtRate: 1 }),
    },
  },
  {
    badge: 'قالب جاهز',
    title: 'إذن إفراج جمركي استيراد (DOC_TYP 4)',
    doc: {
      ...{ direction: 'purchase', kind: 'customs', sapDocTyp: '4', currency: 'USD', fxRate: 50 },
      ...{ counterpartyName: 'مصلحة الجمارك المصرية — إفراج جمركي', issuerAddr: 'ميناء الإسكندرية' },
      lines: line('شهادة إفراج جمركي لبضائع مستوردة', 50_000, { unitPriceForeign: 1000 }),
    },
  },
];

const salesFor = (address: string): readonly Starter[] => [
  {
    badge: 'قالب B2B',
    title: 'فاتورة شركة B2B قياسية (ق.م.ض 14%)',
    doc: {
      ...{ direction: 'sale', kind: 'invoice', sapDocTyp: '1', receiverAddr: 'القاهرة - مصر' },
      lines: line('توريد بضائع / خدمات للشركات', 10_000),
    },
  },
  {
    badge: 'قالب T4',
    title: 'فاتورة شركة + خصم تحت حساب الضريبة 1% (T4)',
    doc: {
      ...{ direction: 'sale', kind: 'invoice', sapDocTyp: '1', receiverAddr: 'القاهرة - مصر' },
      lines: line('أعمال مقاولات / خدمات فنية وصيانة', 25_000, { whtRate: 1 }),
    },
  },
  {
    badge: 'قالب B2C',
    title: 'فاتورة مستهلك نهائي B2C (بدون ر.ض)',
    doc: {
      ...{ direction: 'sale', kind: 'invoice', sapDocTyp: '5', receiverAddr: address },
      counterpartyName: 'مستهلك نهائي',
      lines: line('مبيعات لمستهلك نهائي', 1500),
    },
  },
  {
    badge: 'قالب تصدير',
    title: 'فاتورة تصدير أجنبي 0% (USD)',
    doc: {
      ...{ direction: 'sale', kind: 'invoice', sapDocTyp: '8', currency: 'USD', fxRate: 50 },
      receiverAddr: 'خارج مصر',
      lines: line('تصدير خدمات / منتجات للخارج', 25_000, { subType: 'V001', rate: 0, unitPriceForeign: 500 }),
    },
  },
];
