import { trimmed } from '../reading';

/** What kind of taxpayer the company is, and so which annual return it files. */
export interface EntityRegime {
  key: string;
  form: string;
  personType: 'natural' | 'corporate';
  /** Whether the return rests on audited books. */
  audited: boolean;
  /** The return is due at the end of this month of the next year. */
  deadlineMonth: 3 | 4;
}

const AUDITED_COMPANY: EntityRegime = {
  key: 'corp_106',
  form: 'نموذج 106 (شخص اعتباري / شركة — مؤيد بحسابات 22.5%)',
  personType: 'corporate',
  audited: true,
  deadlineMonth: 4,
};

export const ENTITY_REGIMES_EG: Readonly<Record<string, EntityRegime>> = {
  natural_101: {
    key: 'natural_101',
    form: 'نموذج 101 (شخص طبيعي — غير مؤيد بحسابات)',
    personType: 'natural',
    audited: false,
    deadlineMonth: 3,
  },
  natural_105: {
    key: 'natural_105',
    form: 'نموذج 105 (شخص طبيعي — مؤيد بحسابات منتظمة)',
    personType: 'natural',
    audited: true,
    deadlineMonth: 3,
  },
  corp_102: {
    key: 'corp_102',
    form: 'نموذج 102 (شخص اعتباري / شركة — غير مؤيد بحسابات)',
    personType: 'corporate',
    audited: false,
    deadlineMonth: 4,
  },
  corp_106: AUDITED_COMPANY,
};

/** The regime of a stored setting, which may hold one of the two older names. */
export function resolveEntityRegime(entityType?: string): EntityRegime {
  const given = trimmed(entityType);
  const key = given === 'sole' ? 'natural_101' : given;
  return (Object.hasOwn(ENTITY_REGIMES_EG, key) && ENTITY_REGIMES_EG[key]) || AUDITED_COMPANY;
}

/** "نموذج 106" for the full name of a regime's form. */
export function formName({ form }: { form: string }): string {
  return form.split(' (')[0]!;
}
