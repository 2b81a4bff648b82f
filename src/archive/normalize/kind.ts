import type { DocumentKind } from '../../tax-engine/ledger-document';
import { firstIn, textIn } from './lookup';
import type { PortalAnswer } from './portal-answer';

const TYPE_FIELDS = [
  'documentType',
  'typeName',
  'documentTypeNameEn',
  'documentTypeNamePrimaryLang',
  'documentTypeNameAr',
  'documentTypeNameSecondaryLang',
  'type',
];

/** What sort of document it is; one that names no type is an invoice. */
export function classifyDocKindInfo({ summary, embedded, root, answer }: PortalAnswer): {
  kind: DocumentKind;
  isExportType: boolean;
  hasExplicitKind: boolean;
} {
  const told = firstIn(
    [embedded, 'documentType', 'typeName'],
    [summary, ...TYPE_FIELDS],
    [root, ...TYPE_FIELDS],
    [answer, ...TYPE_FIELDS],
  );
  const type = textIn(told).toLowerCase();
  const is = (codes: readonly string[], words: readonly string[]) =>
    codes.includes(type) || words.some((word) => type.includes(word));
  return {
    kind: is(['c', 'ec'], ['credit', 'دائن', 'خصم'])
      ? 'credit'
      : is(['d', 'ed'], ['debit', 'مدين', 'إضافة', 'اضافة'])
        ? 'debit'
        : 'invoice',
    isExportType: is(['ei', 'ec', 'ed'], ['export', 'تصدير']),
    hasExplicitKind: type !== '',
  };
}
