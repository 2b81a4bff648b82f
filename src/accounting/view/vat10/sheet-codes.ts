import type { SheetSide } from '../../figures/upload-sheets';

type Names = Record<SheetSide, Record<string, string>>;

/** The portal's codes that an owner may choose, with what they stand for. */
export const DOCUMENT_TYPES: Names = {
  sales: {
    1: 'شركة B2B',
    5: 'مستهلك محلي',
    6: 'حكومة',
    7: 'أجنبي فرد',
    8: 'أجنبي شركة',
    3: 'إشعار خصم',
    2: 'إشعار إضافة',
  },
  purchases: { 1: 'فاتورة', 2: 'إضافة', 3: 'خصم', 4: 'إفراج جمركي' },
};

export const COMMODITY_TYPES: Names = {
  sales: { 1: 'محلي', 2: 'صادرات', 5: 'آلات 5%', 7: 'إعفاءات', 16: 'مقاولات', 19: 'مهنية 10%' },
  purchases: { 3: 'سلع', 4: 'خدمات', 5: 'آلات 5%', 7: 'إعفاءات' },
};
