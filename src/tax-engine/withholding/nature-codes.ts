export interface WhtNatureCode {
  code: string;
  label: string;
  /** In percent. */
  defaultRate: number;
}

/** The kinds of dealing that Form 41 knows. */
export const WHT_NATURE_CODES_EG: readonly WhtNatureCode[] = [
  { code: '1', label: 'المقاولات', defaultRate: 1 },
  { code: '2', label: 'التوريدات', defaultRate: 1 },
  { code: '3', label: 'المشتريات', defaultRate: 1 },
  { code: '4', label: 'الخدمات', defaultRate: 3 },
  { code: '5', label: 'الجمعيات التعاونية للنقل بالسيارات', defaultRate: 1 },
  { code: '6', label: 'الوكالة بالعمولة والسمسرة', defaultRate: 5 },
  { code: '7', label: 'خصومات ومنح شركات الدخان والأسمنت', defaultRate: 1 },
  { code: '8', label: 'خصومات ومنح شركات البترول والاتصالات', defaultRate: 1 },
  { code: '9', label: 'مساندة دعم الصادرات', defaultRate: 1 },
  { code: '10', label: 'المهن غير التجارية (أتعاب مهنية واستشارات)', defaultRate: 5 },
  { code: '11', label: 'الإيجارات الخاضعة للخصم', defaultRate: 5 },
  { code: '12', label: 'الإتاوات والعوائد (Royalties)', defaultRate: 5 },
  { code: '13', label: 'التخليص الجمركي', defaultRate: 3 },
  { code: '14', label: 'مستشفيات ومراكز طبية (تحصيل من أطباء)', defaultRate: 5 },
  { code: '15', label: 'دفعات مقدمة / معاملات أخرى خاضعة', defaultRate: 1 },
];

export function natureLabelForCode(code: string): string {
  return WHT_NATURE_CODES_EG.find((nature) => nature.code === (code || '2'))?.label ?? 'توريدات / خدمات';
}

/** The kind of dealing that a rate in percent stands for, where nobody chose one. */
export function natureCodeOfRate(rate: number): string {
  if (rate === 3) return '4';
  return rate === 5 ? '10' : '2';
}

export function isLegalRate(rate: number): boolean {
  return WHT_NATURE_CODES_EG.some(({ defaultRate }) => defaultRate === rate);
}
