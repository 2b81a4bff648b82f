import { type Fields, fieldsOf, isFields, listOf } from '../../shared/records';
import { ciGet, textIn } from './lookup';

export type Status = 'valid' | 'submitted' | 'invalid' | 'rejected' | 'cancelled';

/**
 * Tried in this order: "invalid" and "غير صالح" contain the words for "valid". The digits are the
 * portal's own codes.
 */
const RULES: readonly [Status, readonly string[], readonly string[]][] = [
  ['cancelled', ['5', 'void'], ['cancel', 'ملغ', 'إلغاء', 'الغاء']],
  ['rejected', ['4'], ['reject', 'مرفوض', 'رفض']],
  ['invalid', ['3'], ['invalid', 'غير صحيح', 'غير صالح', 'غير سار', 'باطل', 'فشل', 'failed', 'error']],
  ['submitted', ['1', 'submitted', 'pending', 'in_progress', 'processing', 'مقدم', 'مقدمة'], ['قيد', 'معلق']],
  [
    'valid',
    [
      ...['2', 'valid', 'approved', 'accepted', 'active'],
      ...['صحيح', 'صحيحة', 'صالح', 'صالحة', 'معتمد', 'معتمدة', 'ساري', 'سارية'],
    ],
    [],
  ],
];

/** One status text or code; nothing counts as valid, an unknown word as invalid. */
export function normStatus(value: unknown): Status {
  const named = isFields(value) ? ciGet(value, ['name', 'status', 'value', 'code', 'id']) : value;
  const text = textIn(named).toLowerCase();
  if (text === '') return 'valid';
  const rule = RULES.find(
    ([, whole, parts]) => whole.includes(text) || parts.some((part) => text.includes(part)),
  );
  return rule?.[0] ?? 'invalid';
}

const STATUS_FIELDS = [
  'status',
  'documentStatusEN',
  'documentStatusEn',
  'documentStatus',
  'documentStatusAR',
  'documentStatusAr',
  'statusPrimaryLang',
  'statusSecondaryLang',
  'documentStatusName',
  'state',
];
const FROM_WORST: readonly Status[] = ['cancelled', 'rejected', 'invalid', 'submitted', 'valid'];

/** The worst status that the answer tells anywhere, and whether it tells one at all. */
export function extractExplicitStatus(places: readonly Fields[]): { status: Status; hasExplicit: boolean } {
  const told = places
    .flatMap((place) => STATUS_FIELDS.map((field) => ciGet(place, [field])))
    .filter((value) => isFields(value) || textIn(value) !== '')
    .map(normStatus);
  const worst = FROM_WORST.find((status) => told.includes(status)) ?? 'valid';
  const failed = hasFailedValidation(places);
  const status = failed && (worst === 'valid' || worst === 'submitted') ? 'invalid' : worst;
  return { status, hasExplicit: told.length > 0 || failed };
}

function hasFailedValidation(places: readonly Fields[]): boolean {
  const results = fieldsOf(places.map((place) => place.validationResults).find(Boolean));
  const word = (value: unknown) => textIn(value).toLowerCase();
  return (
    ['invalid', 'rejected', 'failed'].includes(word(results.status)) ||
    listOf(results.validationSteps).some((step) => word(fieldsOf(step).status) === 'invalid')
  );
}
