/** What the ledger is narrowed to. It stays when the period or the company changes; other tabs set it, too. */
export const filters = { direction: 'all', source: 'all', kind: 'all', status: 'all', q: '' };

/** For whoever leads to documents that he has counted or looks for: nothing else may narrow the ledger then. */
export function showAllOf(status: keyof typeof STATUSES, q = ''): void {
  Object.assign(filters, { direction: 'all', source: 'all', kind: 'all', status, q });
}

export const SOURCES = { all: 'كل المصادر', portal: 'البوابة', manual: 'يدوي واستيراد' };

export const KINDS = {
  all: 'كل الأنواع',
  invoice: 'فاتورة',
  credit: 'إشعار دائن',
  debit: 'إشعار مدين',
  customs: 'إذن إفراج جمركي',
  receipt: 'إيصال',
};

export const STATUSES = {
  all: 'كل الحالات',
  valid: 'صالح',
  excluded: 'المستبعدة (غير صالح/ملغي/مرفوض)',
  cancelled_rejected: 'ملغي أو مرفوض',
  pending_request: 'طلب إلغاء / رفض معلق',
  after_filing: 'وصلت أو اتلغت بعد تقديم إقرارها',
  refused_in_queue: 'مرفوضة في طابور الفواتير',
  cancelled: 'ملغي فقط',
  rejected: 'مرفوض فقط',
  invalid: 'غير صالح فقط',
  in_question: 'غير صالح أو قيد المراجعة',
  submitted: 'قيد المراجعة',
};
