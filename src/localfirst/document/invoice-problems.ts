import { nationalIdIn, PERSON_ID_THRESHOLD } from '../../documents/buyer';
import { isItemCode } from '../../documents/catalog/item-codes';
import { documentProblems } from '../../documents/checks/document-problems';
import { type Problem, type ProblemCode, problemsFound } from '../../documents/problem-codes';
import { VAT_RATES } from '../../documents/vat-rate';
import { isCodePending, itemCodeOf, lacksCode, linesOf } from '../../item-codes/line-codes';
import {
  ITEM_CODE_INVALID,
  ITEM_CODE_MISSING,
  ITEM_CODE_PENDING_APPROVAL,
  ITEM_CODE_UNMAPPED,
} from '../../queue/status';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';

/** What keeps a complete document from being approved, in the codes that the queue explains. */
export function invoiceProblems(document: Fields): ProblemCode[] {
  const told = documentProblems(document).filter((code) => !TOLD_HERE.includes(code));
  const missing = problemsFound({
    NON_POSITIVE_AMOUNT: !(Number(document.totalAmount) > 0),
    DATE_INVALID: !document.dateTimeIssued,
    VAT_RATE_INVALID: !linesOf(document).every(hasVatRate),
    NEGATIVE_LINE_NOT_SUPPORTED_YET: linesOf(document).some(isDeduction),
  });
  return [...new Set([...codeProblems(linesOf(document)), ...buyerProblems(document), ...missing, ...told])];
}

const TOLD_HERE: readonly ProblemCode[] = [ITEM_CODE_MISSING, 'RECEIVER_ID_REQUIRED'];

/** What `codeProblems` can find. */
export const CODE_PROBLEMS: readonly Problem[] = [
  ITEM_CODE_UNMAPPED,
  ITEM_CODE_PENDING_APPROVAL,
  ITEM_CODE_INVALID,
];

export function codeProblems(lines: readonly Fields[]): ProblemCode[] {
  const missing = lines.filter(lacksCode);
  const isUnknown = lines.some((line) => !lacksCode(line) && !isItemCode(itemCodeOf(line)));
  const isPending = missing.every(isCodePending);
  return problemsFound({
    [ITEM_CODE_PENDING_APPROVAL]: missing.length > 0 && isPending,
    [ITEM_CODE_UNMAPPED]: !isPending,
    [ITEM_CODE_INVALID]: isUnknown,
  });
}

/** The tax authority takes none: what it deducts has to be a discount of the other lines. */
function isDeduction({ netTotal }: Fields): boolean {
  return Number(netTotal) < 0;
}

/** A rate such as 13.64 % comes of rounded amounts, or of two taxes in one. */
function hasVatRate({ taxableItems }: Fields): boolean {
  const vat = listOf(taxableItems)
    .map(fieldsOf)
    .filter(({ taxType }) => taxType === 'T1');
  return vat.every(({ rate }) => VAT_RATES.some((known) => known === Number(rate)));
}

function buyerProblems({ receiver, totalAmount }: Fields): ProblemCode[] {
  const { type, id, address } = fieldsOf(receiver);
  const hasId = asText(id).trim() !== '';
  if (type === 'B') return digitsOf(id).length === 9 ? [] : ['BUYER_TAX_ID_INVALID'];
  if (type === 'F')
    return problemsFound({
      RECEIVER_ID_REQUIRED: !hasId,
      BUYER_COUNTRY_MISSING: !fieldsOf(address).country,
    });
  if (type !== 'P') return ['RECEIVER_TYPE_INVALID'];
  if (nationalIdIn(id)) return [];
  if (Number(totalAmount) >= PERSON_ID_THRESHOLD) return ['BUYER_ID_REQUIRED_OVER_THRESHOLD'];
  return hasId ? ['BUYER_NATIONAL_ID_INVALID'] : [];
}
