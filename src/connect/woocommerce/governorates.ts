/** Egypt's governorates by the shop's own codes. */
const GOVERNORATES: Readonly<Record<string, string>> = {
  EGALX: 'الإسكندرية',
  EGASN: 'أسوان',
  EGAST: 'أسيوط',
  EGBA: 'البحر الأحمر',
  EGBH: 'البحيرة',
  EGBNS: 'بني سويف',
  EGC: 'القاهرة',
  EGDK: 'الدقهلية',
  EGDT: 'دمياط',
  EGFYM: 'الفيوم',
  EGGH: 'الغربية',
  EGGZ: 'الجيزة',
  EGIS: 'الإسماعيلية',
  EGJS: 'جنوب سيناء',
  EGKB: 'القليوبية',
  EGKFS: 'كفر الشيخ',
  EGKN: 'قنا',
  EGLX: 'الأقصر',
  EGMN: 'المنيا',
  EGMNF: 'المنوفية',
  EGMT: 'مطروح',
  EGPTS: 'بورسعيد',
  EGSHG: 'سوهاج',
  EGSHR: 'الشرقية',
  EGSIN: 'شمال سيناء',
  EGSUZ: 'السويس',
  EGWAD: 'الوادي الجديد',
};

/** The name behind a code; other shops have the buyer write the name himself. */
export function governorateOf(state: string): string {
  return GOVERNORATES[state] ?? state;
}
