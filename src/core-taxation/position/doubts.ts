import { utcDate } from '../../tax-engine/periods';
import { compareText } from '../../tax-engine/reading';
import { titleOfGroup } from './category-groups';
import type { Read } from './collections';
import {
  areNamesUnknown,
  heldLiabilities,
  isRemembered,
  liabilityGroupForCategory,
  type SapTaxLiability,
} from './liabilities';
import { computeEgyptianDueDate, dateToPeriodKey, type Granularity } from './periods';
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

/** Each of the two lists would show a debt; a company without one still has its accounts, and what stands on them. */
function aboutClaims({ invoices, contractAccounts }: SapSnapshot): Doubt | null {
  const isTold = contractAccounts.length > 0 && !contractAccounts.some((account) => account.isBalanceUnknown);
  if (invoices.length > 0 || isTold) return null;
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
  if (areNamesUnknown(snapshot.taxLiabilities))
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'أسماء الأوعية المسجلة على ملفك غير معروفة لكورفالين',
      reasonAr: `راجع على بوابة ساب الإقرارات المطلوبة لـ: ${snapshot.taxLiabilities.map(({ description }) => description).join('، ')}`,
    };
  const silent = taxesWithoutReturns(snapshot, now);
  if (silent.length > 0)
    return {
      badgeAr: INCOMPLETE,
      headlineAr: 'أوعية على ملفك لا يظهر لها أي إقرار على بوابة ساب',
      reasonAr: `لا يظهر أي إقرار لـ: ${silent.join('، ')}`,
    };
  if (!isOutdated(snapshot, now)) return null;
  return {
    badgeAr: 'بيانات قديمة',
    headlineAr: 'مرّ أكثر من شهر على آخر قراءة من ساب',
    reasonAr: 'مرّ أكثر من شهر على آخر قراءة',
  };
}

/** The shortest period that a tax's first return can be for. */
const RHYTHMS: Readonly<Record<string, Granularity>> = {
  vat10: 'monthly',
  wht41: 'quarterly',
  annual: 'annual',
  payroll: 'quarterly',
};

/** Taxes whose first return must have been due, of which the portal shows none: missing periods follow from others. */
function taxesWithoutReturns(snapshot: SapSnapshot, now: Date): string[] {
  const { taxLiabilities, periodMatrix, obligations, calibration } = snapshot;
  const shown = new Set(
    [...periodMatrix, ...obligations].map(({ category }) => liabilityGroupForCategory(category)),
  );
  // Persons file a month before companies.
  const entityType = calibration.entitySource === 'default' ? 'natural_101' : calibration.entityType;
  return askingTaxes(taxLiabilities, now)
    .filter(({ group, startDate }) => {
      const rhythm = RHYTHMS[group];
      if (!rhythm || shown.has(group)) return false;
      const first = dateToPeriodKey(startDate, rhythm);
      return (computeEgyptianDueDate(group, first, entityType) ?? '') < utcDate(now);
    })
    .map(({ description }) => description);
}

type Asking = Pick<SapTaxLiability, 'group' | 'startDate' | 'description'>;

/** The registered taxes, and income tax: everybody pays it, also where no registration names it. */
function askingTaxes(taxLiabilities: readonly SapTaxLiability[], now: Date): Asking[] {
  const held = heldLiabilities(taxLiabilities);
  const asking: Asking[] = [...held.values()].filter(
    ({ group, isActive, endDate }) => isActive || isRemembered(group, endDate, now),
  );
  if (held.has('annual')) return asking;
  const [startDate = ''] = taxLiabilities.map((known) => known.startDate).sort(compareText);
  return [...asking, { group: 'annual', startDate, description: titleOfGroup('annual', '') }];
}
