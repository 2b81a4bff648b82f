/** A taxpayer's file at the core-taxation portal, in plain terms. Amounts are in piastres. */

export interface FiledReturn {
  bundleId: string;
  type: keyof typeof RETURN_TYPES;
  /** 2025-03, 2025-Q1 or 2025. */
  period: string;
  /** As the portal words it. */
  status: string;
  receivedAt: string | null;
  /** Null for a return whose form the portal shows empty. */
  figures: Figures | null;
}

export interface Figures {
  base: number;
  tax: number;
  /** Of a VAT return: what was bought, its tax, and the credit of the period before. */
  purchases?: number;
  inputTax?: number;
  priorCredit?: number;
}

export interface Registration {
  id: string;
  tax: string;
  from: string;
  until?: string;
}

/** What an account was charged, or was credited with when negative. */
export interface Movement {
  id: string;
  account: string;
  date: string;
  due: string;
  amount: number;
  remaining: number;
}

/** What stands open on an account; some portals write credits as negative amounts. */
export interface Balance {
  debits: number;
  credits: number;
}

export interface Obligation {
  id: string;
  type: keyof typeof RETURN_TYPES | 'ZR01';
  period: string;
  due: string;
  /** The bundle that met it. */
  metBy?: string;
}

export interface Letter {
  id: string;
  title: string;
  date: string;
}

export const RETURN_TYPES = {
  VTF1: { name: 'إقرار ضريبة القيمة المضافة - نموذج 10', revenue: 'VT01', tax: 'الضريبة على القيمة المضافة' },
  WH03: { name: 'نموذج 41 خصم وتحصيل', revenue: 'WH01', tax: 'الخصم والتحصيل تحت حساب الضريبة' },
  PYM1: { name: 'نموذج السداد الشهري لضريبة المرتبات', revenue: 'PY01', tax: 'ضريبة المرتبات' },
  PYA6: { name: 'نموذج 6 تسويات', revenue: 'PY01', tax: 'ضريبة المرتبات' },
  CTF6: { name: 'إقرار ضريبة الدخل - نموذج 106', revenue: 'CT01', tax: 'ضريبة الدخل' },
  PTF1: { name: 'إقرار ضريبة الدخل - نموذج 101', revenue: 'PT01', tax: 'ضريبة الدخل' },
} as const;

export class TaxAccount {
  accountId = '1000456789';
  tin = '123456789';
  name = 'شركة الدلتا للتجارة والتوريدات';
  office = 'مأمورية الشركات المساهمة';
  subscribed: boolean = true;
  registrations: Registration[] = [];
  returns: FiledReturn[] = [];
  obligations: Obligation[] = [];
  movements: Movement[] = [];
  /** By account, where its movements don't tell; null for an account that comes without its balance. */
  balances: Record<string, Balance | null> = {};
  letters: Letter[] = [];
  /** Notices that the portal raises itself: the gravest are E and H. */
  notices: { id: string; severity: string; title: string; date: string }[] = [];

  file(
    type: FiledReturn['type'],
    period: string,
    figures: Figures | null,
    changes: Partial<FiledReturn> = {},
  ) {
    const filed: FiledReturn = {
      bundleId: String(600_000 + this.returns.length),
      type,
      period,
      status: 'تم التقديم والموافقة',
      receivedAt: `${dayAfter(period)}T09:30:00Z`,
      figures,
      ...changes,
    };
    this.returns.push(filed);
    return filed;
  }

  /** Takes a return out, as if it had never been filed. */
  forget(type: FiledReturn['type'], period: string): void {
    this.returns = this.returns.filter((one) => one.type !== type || one.period !== period);
  }
}

/** Months, quarters or years from one to another. */
export function periods(first: string, last: string): string[] {
  const all: string[] = [];
  for (let period = first; period <= last; period = next(period)) all.push(period);
  return all;
}

function next(period: string): string {
  const [year = 0, part = 0] = period.split(/-Q?/).map(Number);
  if (part === 0) return String(year + 1);
  const isQuarter = period.includes('Q');
  if (part === (isQuarter ? 4 : 12)) return isQuarter ? `${year + 1}-Q1` : `${year + 1}-01`;
  return isQuarter ? `${year}-Q${part + 1}` : `${year}-${String(part + 1).padStart(2, '0')}`;
}

/** First and last day of a period. */
export function daysOf(period: string): [string, string] {
  const first = firstDay(period);
  const last = new Date(Date.parse(firstDay(next(period))) - 86_400_000);
  return [first, last.toISOString().slice(0, 10)];
}

function firstDay(period: string): string {
  const [year, part] = period.split('-');
  if (!part) return `${year}-01-01`;
  const month = part.startsWith('Q') ? Number(part.slice(1)) * 3 - 2 : Number(part);
  return `${year}-${String(month).padStart(2, '0')}-01`;
}

/** When a return of the period usually comes in. */
function dayAfter(period: string): string {
  return firstDay(next(period));
}
