/*
 * Describes the VAT return's screen as data: where its form, tables and buttons are, which codes
 * its lists take and under which names its fields go. Three small functions build the repetitive
 * parts for both sides once, as the module loads; nothing here touches the screen. A value is
 * found by side first and then by name. The names in the default ids are also those that the
 * labels lead to and that a row entry types under, so renaming one means renaming it in all three.
 * The sales model's names stand apart: it has phone and total where those have mobile and
 * grandTotal.
 */
import { CORE_TAX_PORTAL } from '../../shared/settings';

/** Which of the return's two tables. */
export const MODES = ['sales', 'purchases'] as const;
/**
 * Derived from the list, so the two can't drift apart. Tables declared as a Record over Mode, such
 * as REQUIRED, stop compiling when a mode is added without its entry.
 */
export type Mode = (typeof MODES)[number];

/**
 * ComboKeys takes its property names from this list, so a name added here must also be supplied by
 * comboIds and preset before the code compiles.
 */
export const COMBOS = ['docTyp', 'taxType', 'schCommTyp', 'statTyp', 'commTyp'] as const;
/** The codes that a row is filed under. */
export type ComboKeys = Record<(typeof COMBOS)[number], string>;

/**
 * Uses the shape of ComboKeys for control ids instead of codes, so that an id and the code to
 * choose in it are found under the same name.
 */
function comboIds(side: string): ComboKeys {
  // The side goes in as the id spells it, with a capital, and not as a Mode: "Sales" and "DocTyp"
  // give IdComboBoxSalesDocTyp.
  const id = (name: string) => `IdComboBox${side}${name}`;
  return {
    docTyp: id('DocTyp'),
    taxType: id('TaxType'),
    schCommTyp: id('SchCommTyp'),
    statTyp: id('StatTyp'),
    commTyp: id('CommTyp'),
  };
}

/**
 * Fills in the two codes that the presets share. All arguments are strings, so the compiler won't
 * notice two that are swapped. Each code has to be among the keys of its own side, since the sides
 * number differently: statTyp 3 exists for sales but not for purchases.
 */
function preset(docTyp: string, statTyp: string, commTyp: string): ComboKeys {
  return { docTyp, taxType: '1', schCommTyp: '0', statTyp, commTyp };
}

/** The fields in which a row is typed, with the portal's usual control ids: numbered in this order. */
function fieldIds(party: 'customerName' | 'supplierName', first: number, date: string, addButton: string) {
  // The order in these three lists is what gives each field its number. A name inserted or moved
  // shifts the ids of those after it.
  const before = ['invoiceNumber', party, 'regNo', 'fileNo', 'address', 'nationalId', 'mobile'];
  const after = ['productName', 'productCode', 'unit', 'unitPrice', 'taxCat', 'quantity'];
  const sums = ['totalAmount', 'discount', 'netAmount', 'taxAmount', 'grandTotal'];
  // The place counts on through all three lists. For sales, which start at 108, the seven names
  // before the product take 108 to 114, productName gets __input115 and grandTotal, the
  // eighteenth, __input125. Purchases start at 71 and end at 88.
  const numbered = [...before, ...after, ...sums].map((key, place) => [key, `__input${first + place}`]);
  // The date and the button have ids of another kind, so they are passed in whole and take no
  // number.
  return { ...Object.fromEntries(numbered), dateIssued: date, addButton } as Record<string, string>;
}

/** The screen of the VAT return (Form 10) in the core-taxation application. */
export const SAP_MAPPINGS = {
  formUrl: `${CORE_TAX_PORTAL.origin}/ZETA_MCFAPP#/Form/VTF1`,
  tables: {
    sales: '_ZVTF1_SALES_table',
    purchases: '_ZVTF1_PURCHASES_table',
    summary: ['T_FORM10_SALES', 'T_FORM10_INPUT', 'T_FORM10_TSUM1'],
  },
  models: { sales: 'ZVTF1_SALESModel', purchases: 'ZVTF1_PURCHASESModel' },
  footerButtons: {
    validate: '__xmlview2--idFormValidate',
    saveDraft: '__xmlview2--idFormSave',
    print: '__xmlview2--idFormPrint',
    errorCount: '__xmlview2--idFormErrorCount',
  },
  forbiddenActions: ['F5', 'مركز الرسائل', 'Message Center', 'تقديم', 'Submit', '__xmlview2--idFormSubmit'],
  combos: {
    sales: {
      ids: comboIds('Sales'),
      keys: {
        docTyp: {
          1: 'فاتورة',
          2: 'إشعار إضافة',
          3: 'إشعار خصم',
          5: 'مستهلك نهائي محلي',
          6: 'جهة-حكومة',
          7: 'مستهلك نهائي اجنبي (شخص طبيعي)',
          8: 'مستهلك نهائي اجنبي (شخص اعتباري)',
        },
        taxType: { 1: 'سلع عامة' },
        schCommTyp: { 0: 'لا يوجد', 1: 'جدول أولا', 2: 'جدول ثانيا' },
        statTyp: { 3: 'سلعة', 4: 'خدمة', 5: 'تسويات' },
        commTyp: {
          1: 'محلي',
          2: 'صادرات',
          5: 'آلات ومعدات',
          7: 'إعفاءات',
          16: 'مقاولات',
          19: 'الخدمات المهنية والاستشارية',
          33: 'خدمات اتصالات',
        },
      },
      presets: {
        domestic14: preset('5', '3', '1'),
        export0: preset('7', '4', '2'),
        exempt0: preset('5', '3', '7'),
        creditNote: preset('3', '5', '1'),
      },
    },
    purchases: {
      ids: comboIds('Purchases'),
      keys: {
        docTyp: { 1: 'فاتورة', 2: 'إشعار إضافة', 3: 'إشعار خصم', 4: 'إذن إفراج' },
        taxType: { 1: 'سلع عامة' },
        schCommTyp: { 0: 'لا يوجد' },
        statTyp: { 1: 'محلي', 2: 'مستورد', 5: 'تسويات' },
        commTyp: { 3: 'سلع', 4: 'خدمات', 5: 'آلات ومعدات', 7: 'إعفاءات' },
      },
      presets: {
        domestic14: preset('1', '1', '3'),
        exempt0: preset('1', '1', '7'),
        creditNote: preset('3', '5', '3'),
        services: preset('1', '1', '4'),
        machinery: preset('1', '1', '5'),
      },
    },
  },
  defaultFieldIds: {
    sales: fieldIds('customerName', 108, '__picker2', '__button27'),
    purchases: fieldIds('supplierName', 71, '__picker0', '__button20'),
  },
  salesModelFields: {
    docTyp: 'DOC_TYP_S',
    taxTyp: 'TAX_TYP',
    schTyp: 'TYP_SCH',
    invoiceNumber: 'INVNUM',
    customerName: 'CUST_NAME',
    regNo: 'CUST_REG_NO',
    fileNo: 'CUST_FILE_NO',
    address: 'ADDRESS',
    nationalId: 'ID',
    phone: 'PHONE',
    dateIssued: 'DOC_TIN_NUM',
    productName: 'PROD_NAME',
    productCode: 'PROD_CODE',
    statTyp: 'STAT_TYPE_S',
    commTyp: 'COMM_TYPE_S',
    unit: 'PMU',
    unitPrice: 'UNITP',
    taxCat: 'TAX_CAT',
    quantity: 'QOP',
    totalAmount: 'TAMMOUNT',
    discount: 'DISC',
    netAmount: 'NET_AMM',
    taxAmount: 'TAX_VAL',
    total: 'TOTAL',
    partner: 'PARTNER',
  },
  /** The field that each of the screen's labels stands for. */
  labelToFieldKey: {
    'رقم الفاتورة': 'invoiceNumber',
    'اسم العميل': 'customerName',
    'اسم المورد': 'supplierName',
    'رقم التسجيل الضريبي للعميل': 'regNo',
    'رقم التسجيل الضريبي للمورد': 'regNo',
    'رقم التسجيل الضريبي': 'regNo',
    'رقم الملف الضريبي للعميل': 'fileNo',
    'رقم الملف الضريبي للمورد': 'fileNo',
    'رقم الملف الضريبي': 'fileNo',
    العنوان: 'address',
    'الرقم القومي': 'nationalId',
    'رقم الموبيل': 'mobile',
    'رقم الموبايل': 'mobile',
    'تاريخ الفاتورة': 'dateIssued',
    'إسم المنتج': 'productName',
    'اسم المنتج': 'productName',
    'كود المنتج': 'productCode',
    'وحدة قياس المنتج': 'unit',
    'وحدة القياس': 'unit',
    'سعر الوحدة': 'unitPrice',
    'فئة الضريبة': 'taxCat',
    'كمية المنتج': 'quantity',
    الكمية: 'quantity',
    'المبلغ الإجمالي': 'totalAmount',
    'المبلغ الاجمالي': 'totalAmount',
    'قيمة الخصم': 'discount',
    الخصم: 'discount',
    'المبلغ الصافي': 'netAmount',
    'قيمة الضريبة': 'taxAmount',
    إجمالي: 'grandTotal',
    اجمالي: 'grandTotal',
    الإجمالي: 'grandTotal',
  } as Record<string, string>,
} as const;
