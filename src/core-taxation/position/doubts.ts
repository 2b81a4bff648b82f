import { utcDate } from '../../tax-engine/periods';
import type { Read } from './collections';
import { heldLiabilities, liabilityGroupForCategory } from './liabilities';
import { computeEgyptianDueDate, dateToPeriodKey } from './periods';
import { isOutdated } from './reading-age';
import type { SapSnapshot } from './snapshot';
import { stalePartNames } from './stale-parts';

/** Why nobody can say that what isn't shown is not there. */
export interface Doubt {
  badgeAr: string;
  /** What is in doubt, as the end of a headline. */
  headlineAr: string;
  /** The same in few words, beside other news. */
  reasonAr: string;
}

const INCOMPLETE = 'قراءة غير مكتملة';

/** What keeps a position from being certain, the worst first; null when it is whole and recent. */
export function doubtAbout(snapshot: SapSnapshot, now: Date): Doubt | null {
  const missing = stalePartNames(snapshot);
  if (missing.length > 0)
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'بوابة ساب لم ترد بكل البيانات',
      reasonAr: `تعذرت قراءة: ${missing.join('، ')}`,
    };
  return aboutReturns(snapshot, now) ?? aboutClaims(snapshot);
}

/** Each of the two lists would show a debt; a company without one still has its accounts. */
function aboutClaims({ invoices, contractAccounts }: SapSnapshot): Doubt | null {
  if (invoices.length > 0 || contractAccounts.length > 0) return null;
  return {
    badgeAr: INCOMPLETE,
    headlineAr: 'لم تذكر بوابة ساب أرصدتك ولا مطالباتها',
    reasonAr: 'الأرصدة والمطالبات غير معروفة',
  };
}

/** Whether a return that isn't shown open is none. */
export function isSure(snapshot: SapSnapshot, now: Date): boolean {
  const told: readonly Read[] = ['FormBundles', 'FilingObligations', 'ContractObjects'];
  return !told.some((read) => read in (snapshot.staleParts ?? {})) && !aboutReturns(snapshot, now);
}

function aboutReturns(snapshot: SapSnapshot, now: Date): Doubt | null {
  if (!snapshot.staleParts)
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'لا نعرف هل اكتملت آخر قراءة',
      reasonAr: 'آخر قراءة كانت بنسخة أقدم من كورفالين',
    };
  if (snapshot.taxLiabilities.length === 0)
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'لم تذكر بوابة ساب الأوعية المسجلة على ملفك',
      reasonAr: 'الأوعية المسجلة على ملفك غير معروفة',
    };
  const silent = taxesWithoutReturns(snapshot, now);
  if (silent.length > 0)
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'أوعية سارية لا يظهر لها أي إقرار على بوابة ساب',
      reasonAr: `لا يظهر أي إقرار لـ: ${silent.join('، ')}`,
    };
  if (!isOutdated(snapshot, now)) return null;
  return {
    badgeAr: 'بيانات قديمة',
    headlineAr: 'مرّ أكثر من شهر على آخر قراءة من ساب',
    reasonAr: 'مرّ أكثر من شهر على آخر قراءة',
  };
}

/** Taxes whose first return must have been due, of which the portal shows none: missing periods follow from others. */
function taxesWithoutReturns(
  { taxLiabilities, periodMatrix, obligations }: SapSnapshot,
  now: Date,
): string[] {
  const shown = new Set(
    [...periodMatrix, ...obligations].map(({ category }) => liabilityGroupForCategory(category)),
  );
  return [...heldLiabilities(taxLiabilities)]
    .filter(([group, { isActive, startDate }]) => {
      if (!isActive || shown.has(group) || !['vat10', 'annual', 'payroll'].includes(group)) return false;
      const first = dateToPeriodKey(startDate, group === 'annual' ? 'annual' : 'quarterly');
      return (computeEgyptianDueDate(group, first) ?? '') < utcDate(now);
    })
    .map(([, { description }]) => description);
}
