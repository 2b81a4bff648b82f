import { docField } from '../../portal/calls/answers';
import { fieldsOf, numberOf } from '../../shared/records';
import { parseTime } from '../../shared/server-time';
import { codeKey, type PortalCode } from '../portal-code';
import type { CodeRequest } from './records';

/** What the portal's word for a request's state comes to. */
export function normalizeCodeRequestStatus(status: unknown): CodeRequest['status'] {
  const word = String(status ?? '')
    .trim()
    .toLowerCase();
  if (['approved', 'active', 'valid'].includes(word)) return 'Approved';
  if (word.includes('reject') || word === 'declined' || word === 'refused') return 'Rejected';
  return 'Submitted';
}

/**
 * One row for each code, in the order in which the codes were first met: what the portal says now holds
 * over what was stored. A code that the taxpayer already uses is approved, whatever its request says.
 */
export function mergePortalCodeRequests(
  stored: readonly unknown[],
  live: readonly unknown[],
  codes: readonly PortalCode[],
  now = Date.now(),
): CodeRequest[] {
  const inUse = new Set(codes.filter(({ active }) => active !== false).map(({ code }) => codeKey(code)));
  const rows = new Map<string, CodeRequest>();
  const keep = (row: CodeRequest) => row.itemCode.trim() && rows.set(codeKey(row.itemCode), row);

  for (const entry of stored) keep(storedRequest(entry));
  for (const entry of live) {
    const said = requestOf(entry);
    const held = rows.get(codeKey(said.itemCode));
    const status = inUse.has(codeKey(said.itemCode)) ? 'Approved' : said.status;
    keep({
      itemCode: said.itemCode,
      codeNameAr: said.codeNameAr || (held?.codeNameAr ?? ''),
      codeName: said.codeName || (held?.codeName ?? ''),
      parentCode: said.parentCode || (held?.parentCode ?? ''),
      status,
      rejectReason: said.rejectReason,
      submittedAt: createdAt(entry) || held?.submittedAt || now,
      decidedAt: status === 'Submitted' ? 0 : held?.decidedAt || now,
      local: false,
    });
  }
  return [...rows].map(([key, row]) =>
    row.status === 'Submitted' && inUse.has(key)
      ? { ...row, status: 'Approved', decidedAt: row.decidedAt || now, local: false }
      : row,
  );
}

function storedRequest(entry: unknown): CodeRequest {
  const { submittedAt, decidedAt, local } = fieldsOf(entry);
  return {
    ...requestOf(entry),
    submittedAt: numberOf(submittedAt) ?? createdAt(entry),
    decidedAt: numberOf(decidedAt) ?? 0,
    local: local === true,
  };
}

/** What the portal's list and stored rows both say, each by its own names. */
function requestOf(entry: unknown) {
  const fields = fieldsOf(entry);
  const first = (...names: string[]) => docField(fields, names);
  return {
    itemCode: first('itemCode', 'code').trim(),
    codeNameAr: first('codeNameSecondaryLang', 'codeNameAr', 'name_ar'),
    codeName: first('codeNamePrimaryLang', 'codeName', 'name_en'),
    parentCode: first('parentItemCode', 'parentCode'),
    status: normalizeCodeRequestStatus(fields.status),
    rejectReason: first('rejectReason', 'rejectionReason'),
  };
}

/** 0 when the entry has no time of its own. */
function createdAt(entry: unknown): number {
  return parseTime(fieldsOf(entry).requestCreationDateTimeUtc) || 0;
}
