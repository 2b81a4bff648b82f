/** What is known of a return before its form is read. */
export interface ReturnMeta {
  bundleId?: string;
  formTypeId?: string;
  formName?: string;
  formId?: string;
  category?: string;
  periodId?: string;
  periodKey?: string;
  periodLabelAr?: string;
  receiptDate?: string;
}
