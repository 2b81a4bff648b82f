/*
 * Supplies a small set of product and service bricks that work without an installed
 * classification. Two tables of compact rows are turned into records by bricksOf and joined,
 * services before goods. While no classification is present, searchGpcBricks filters this list
 * alone and keeps its order, so a short limit favours services. Once one is installed, its own
 * entry wins for a shared code, and a brick it lacks is added after its hits.
 */
import type { GpcBrick } from './records';

/** Code, group, Arabic and English name. */
type Row = readonly [brick: string, family: string, nameAr: string, nameEn: string];

/**
 * Rows of one group need not stand together: the transport and storage group has 10007593 and
 * 10007594, then 10007603 and 10008510 further down. The group name is part of the searched text,
 * so its spelling must be the same in each row for a search by group to find them all.
 */
const SERVICES: readonly Row[] = [
  ['10007578', 'خدمات تجارية ومهنية', 'خدمات المحاسبة ومسك الدفاتر', 'Accounting Services'],
  ['10007579', 'خدمات تجارية ومهنية', 'خدمات الدعاية والإعلان', 'Advertising Services'],
  ['10007580', 'خدمات تجارية ومهنية', 'خدمات معمارية وهندسية', 'Architectural and Engineering Services'],
  [
    '10007581',
    'خدمات تجارية ومهنية',
    'خدمات إدارة الأعمال والاستشارات',
    'Business Management & Consulting Services',
  ],
  [
    '10007582',
    'خدمات تجارية ومهنية',
    'خدمات الكمبيوتر والتكنولوجيا والبرمجيات والاستضافة',
    'Computer and Technology Services',
  ],
  ['10007583', 'خدمات تجارية ومهنية', 'خدمات قانونية ومحاماة', 'Legal Services'],
  [
    '10007584',
    'مقاولات وإنشاءات',
    'خدمات المقاولات والإنشاءات والبناء',
    'Building Construction & Related Services',
  ],
  ['10007585', 'نظافة ومرافق', 'خدمات النظافة', 'Cleaning Services'],
  ['10008528', 'نظافة ومرافق', 'خدمات إدارة المرافق', 'Facility Management Services'],
  ['10007586', 'اتصالات وإعلام', 'خدمات سمعية وبصرية وإنتاج إعلامي', 'Audio-Visual Services'],
  ['10007587', 'اتصالات وإعلام', 'خدمات الاتصالات والإنترنت والشبكات', 'Telecommunications Services'],
  ['10008408', 'اتصالات وإعلام', 'خدمات ضمان أجهزة الاتصالات', 'Warranty Services'],
  ['10007588', 'تعليم وترفيه', 'خدمات التعليم والتدريب', 'Educational Services'],
  ['10007589', 'تعليم وترفيه', 'خدمات الترفيه', 'Entertainment Services'],
  ['10007590', 'طاقة وبيئة', 'خدمات الطاقة', 'Energy Services'],
  ['10007591', 'طاقة وبيئة', 'خدمات بيئية', 'Environmental Services'],
  ['10007592', 'مالية وعقارات', 'خدمات مالية وعقارية', 'Financial Services'],
  ['10007593', 'نقل وتخزين', 'خدمات التعبئة والتخزين', 'Packaging/Storage Services'],
  ['10007594', 'نقل وتخزين', 'خدمات البريد والشحن السريع', 'Postal Services'],
  ['10007595', 'بحث وعلم', 'خدمات علمية وبحثية وتقنية', 'Scientific and Technological Services'],
  ['10007596', 'مطاعم وضيافة', 'خدمات المطاعم والأطعمة والمشروبات', 'Food and Drink Services'],
  ['10007597', 'مطاعم وضيافة', 'خدمات الفنادق والإقامة', 'Temporary Accommodation Services'],
  ['10007598', 'صيانة وتركيب', 'خدمات الصيانة والإصلاح', 'Maintenance/Repair Services'],
  ['10007599', 'صيانة وتركيب', 'خدمات التركيب', 'Installation Services'],
  ['10008511', 'صيانة وتركيب', 'خدمات إدارة وإزالة الأسبستوس', 'Asbestos Management'],
  ['10007600', 'طب وتجميل', 'خدمات التجميل والعناية الشخصية', 'Hygienic and Beauty Care Services'],
  ['10007601', 'طب وتجميل', 'خدمات طبية وعلاجية', 'Medical Services'],
  ['10007602', 'طب وتجميل', 'خدمات بيطرية', 'Veterinary Services'],
  ['10007603', 'نقل وتخزين', 'خدمات النقل', 'Transportation Services'],
  ['10008510', 'نقل وتخزين', 'خدمات شراء وتأجير المركبات', 'Vehicle Procurement and Leasing Services'],
  ['10007605', 'سياحة وسفر', 'خدمات السفر والسياحة', 'Travel Services'],
];

/**
 * Seven of these codes are used by the ready items of the activity chains, such as 10002526 for
 * cement by the tonne. Without its row here, such a code would give undefined from findGpcBrick
 * until a classification that has it is installed.
 */
const GOODS: readonly Row[] = [
  ['10001147', 'أجهزة وتقنية', 'خوادم (سيرفرات)', 'Servers'],
  ['10001138', 'أجهزة وتقنية', 'برمجيات كمبيوتر', 'Computer Software (Non Games)'],
  ['10006236', 'أجهزة وتقنية', 'برمجيات رقمية وتراخيص إلكترونية', 'Computer Software (Non Games) - Digital'],
  ['10001145', 'أجهزة وتقنية', 'كمبيوتر محمول (لابتوب)', 'Personal Computers - Portable'],
  ['10008506', 'أجهزة وتقنية', 'هواتف محمولة', 'Mobile Phones'],
  ['10001198', 'أجهزة وتقنية', 'هواتف ذكية', 'Smartphones'],
  ['10000232', 'أغذية ومشروبات', 'مياه معبأة ومعدنية', 'Packaged Water'],
  ['10000164', 'أغذية ومشروبات', 'خبز (سريع التلف)', 'Bread (Perishable)'],
  [
    '10006751',
    'أغذية ومشروبات',
    'وجبات جاهزة للأكل',
    'Ready-Made Combination Meals - Ready to Eat (Perishable)',
  ],
  ['10002526', 'مواد بناء', 'أسمنت', 'Cement'],
  ['10002522', 'مواد بناء', 'خلطات خرسانية', 'Concrete Mixes'],
  ['10008163', 'مواد بناء', 'صلب وحديد تسليح مشكل', 'Steel (Formed)'],
  ['10005845', 'أدوية وصحة', 'أدوية بشرية', 'Pharmaceutical Drugs'],
  ['10000467', 'أدوية وصحة', 'فيتامينات ومعادن', 'Vitamins/Minerals'],
  ['10001335', 'ملابس ومنسوجات', 'بنطلونات وشورتات', 'Trousers/Shorts'],
];

/**
 * The kind comes from the table a row stands in, not from the row, so moving a row between the
 * tables changes its kind.
 */
function bricksOf(rows: readonly Row[], kind: 'service' | 'goods'): GpcBrick[] {
  // Fields are taken by position, with the group second and Arabic before English. All four are
  // strings, so a swapped pair compiles. The cement row becomes brick 10002526 with name_en Cement
  // and kind goods.
  return rows.map(([brick, family, name_ar, name_en]) => ({ brick, name_ar, name_en, family, kind }));
}

/** Common product classification bricks, usable before the full classification is read. */
export const GPC_BRICKS: readonly GpcBrick[] = [
  ...bricksOf(SERVICES, 'service'),
  ...bricksOf(GOODS, 'goods'),
];
