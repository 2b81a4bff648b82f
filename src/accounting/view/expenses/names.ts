export const CATEGORIES: Readonly<Record<string, string>> = {
  rent: 'إيجار',
  utilities: 'مرافق',
  services: 'خدمات',
  supplies: 'توريدات',
  depreciation: 'إهلاك',
  other: 'مصروف إداري',
};
