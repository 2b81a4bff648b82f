/*
 * One ordered table drives the upload sheets: the Arabic titles, the portal's keys and the cells
 * of a row are all mapped from it, for sales and for purchases. A column added, moved or dropped
 * there therefore changes in all of them together, and headers and cells can't drift apart. The
 * list is split at the unit price: cells before it are written as text, those from it on pass
 * through `r2`.
 */
import { r2 } from '../../tax-engine/cents';

/** What the portal reads from one row, in the order of the sheet's columns. */
export interface SapCells {
  docTyp: string;
  taxTyp: string;
  typSch: string;
  invNum: string;
  custName: string;
  custRegNo: string;
  custFileNo: string;
  address: string;
  nationalId: string;
  phone: string;
  docDate: string;
  prodName: string;
  prodCode: string;
  statType: string;
  commType: string;
  pmu: string;
  unitPrice: number;
  taxCat: number;
  qty: number;
  totalAmount: number;
  discount: number;
  netAmount: number;
  taxVal: number;
  total: number;
}

/** A column's title, the portal's own name for it, and where the purchases sheet has others. */
const COLUMNS: readonly {
  field: keyof SapCells;
  title: string;
  key: string;
  /**
   * Title and key fall back separately: `docTyp` has only another key for purchases, `custName`
   * only another title.
   */
  purchases?: { title?: string; key?: string };
}[] = [
  { field: 'docTyp', title: 'نوع المستند *', key: 'DOC_TYP_S', purchases: { key: 'DOC_TYP_P' } },
  { field: 'taxTyp', title: 'نوع الضريبة *', key: 'TAX_TYP' },
  { field: 'typSch', title: 'نوع سلع الجدول *', key: 'TYP_SCH' },
  { field: 'invNum', title: 'رقم الفاتورة *', key: 'INVNUM' },
  { field: 'custName', title: 'اسم العميل *', key: 'CUST_NAME', purchases: { title: 'اسم المورد *' } },
  {
    field: 'custRegNo',
    title: 'رقم التسجيل الضريبي للعميل *',
    key: 'CUST_REG_NO',
    purchases: { title: 'رقم التسجيل الضريبي للمورد' },
  },
  {
    field: 'custFileNo',
    title: 'رقم الملف الضريبي للعميل',
    key: 'CUST_FILE_NO',
    purchases: { title: 'رقم الملف الضريبي للمورد' },
  },
  { field: 'address', title: 'العنوان *', key: 'ADDRESS' },
  { field: 'nationalId', title: 'الرقم القومي / رقم جواز السفر', key: 'ID' },
  { field: 'phone', title: 'رقم الموبيل', key: 'PHONE' },
  { field: 'docDate', title: 'تاريخ الفاتورة *', key: 'DOC_TIN_NUM' },
  { field: 'prodName', title: 'إسم المنتج *', key: 'PROD_NAME' },
  { field: 'prodCode', title: 'كود المنتج', key: 'PROD_CODE' },
  { field: 'statType', title: 'نوع البيان *', key: 'STAT_TYPE_S', purchases: { key: 'STAT_TYPE_P' } },
  { field: 'commType', title: 'نوع السلعة *', key: 'COMM_TYPE_S', purchases: { key: 'COMM_TYPE_P' } },
  { field: 'pmu', title: 'وحدة قياس المنتج', key: 'PMU' },
  { field: 'unitPrice', title: 'سعر الوحدة *', key: 'UNITP' },
  { field: 'taxCat', title: 'فئة الضريبة *', key: 'TAX_CAT' },
  { field: 'qty', title: 'كمية المنتج *', key: 'QOP' },
  { field: 'totalAmount', title: 'المبلغ الإجمالي *', key: 'TAMMOUNT' },
  { field: 'discount', title: 'قيمة الخصم', key: 'DISC' },
  { field: 'netAmount', title: 'المبلغ الصافي *', key: 'NET_AMM' },
  { field: 'taxVal', title: 'قيمة الضريبة *', key: 'TAX_VAL' },
  { field: 'total', title: 'الإجمالي *', key: 'TOTAL' },
];

/**
 * Gives 16 with the present list, as sixteen text fields stand before the unit price. Position
 * alone decides how a cell is written, so a new text field must go before `unitPrice` and a new
 * number after it.
 */
const FIRST_AMOUNT = COLUMNS.findIndex(({ field }) => field === 'unitPrice');
/**
 * Positions count from zero, here 16 to 23, and take in the tax category and the quantity besides
 * the money.
 */
export const AMOUNT_COLUMNS = COLUMNS.map((_, column) => column).slice(FIRST_AMOUNT);

export const SAP_SALES_HEADERS_AR = COLUMNS.map(({ title }) => title);
export const SAP_SALES_HEADERS_KEYS = COLUMNS.map(({ key }) => key);
export const SAP_PURCHASES_HEADERS_AR = COLUMNS.map(({ title, purchases }) => purchases?.title ?? title);
export const SAP_PURCHASES_HEADERS_KEYS = COLUMNS.map(({ key, purchases }) => purchases?.key ?? key);

/**
 * Ids and numbers go out as strings, so a registration number such as 012345678 keeps its zero in
 * front.
 */
export function sapRowToArray(row: SapCells): (string | number)[] {
  return COLUMNS.map(({ field }, column) => (column < FIRST_AMOUNT ? String(row[field]) : r2(row[field])));
}
