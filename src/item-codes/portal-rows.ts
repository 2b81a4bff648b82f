/*
 * Joins the requests and the registered codes of the portal into one list for display, with a
 * label and tone for each row. A code that also has a request appears once, as the request's row,
 * whatever that request's status is.
 */
import type { Tone } from '../shared/tone';
import { codeKey } from './portal-code';
import type { PortalCodesState } from './requests/records';

export type PortalRowKind = 'approved' | 'pending' | 'rejected';

/** One code on the portal, or one request for it. */
export interface PortalRow {
  code: string;
  name: string;
  /**
   * An inactive code has the kind "approved" as well; its text and tone tell the difference.
   */
  kind: PortalRowKind;
  text: string;
  tone: Tone;
}

/** The requests, then the codes that nobody asked for from here. */
export function portalRows({ codes, requests }: Pick<PortalCodesState, 'codes' | 'requests'>): PortalRow[] {
  const asked = new Set(requests.map(({ itemCode }) => codeKey(itemCode)));
  // Statuses other than "Approved" and "Rejected" show as pending. A reason for refusal is added
  // in brackets, and the brackets are left out when there is none.
  return [
    ...requests.map(({ itemCode, codeNameAr, codeName, status, rejectReason }) => ({
      code: itemCode,
      name: codeNameAr || codeName,
      ...(status === 'Approved'
        ? APPROVED
        : status === 'Rejected'
          ? {
              kind: 'rejected' as const,
              text: `مرفوض ✕${rejectReason ? ` (${rejectReason})` : ''}`,
              tone: 'bad' as const,
            }
          : PENDING),
    })),
    ...codes
      .filter(({ code }) => !asked.has(codeKey(code)))
      .map(({ code, name_ar, name_en, active }) => ({
        code,
        name: name_ar || name_en,
        ...(active === false ? { ...APPROVED, text: 'غير نشط', tone: 'muted' as const } : APPROVED),
      })),
  ];
}

/**
 * Also used for codes whose active is null: the portal did not say, and only an explicit false
 * makes a row inactive.
 */
const APPROVED = { kind: 'approved', text: 'معتمد ✓', tone: 'ok' } as const;
const PENDING = { kind: 'pending', text: 'بانتظار موافقة الضرائب ⏳', tone: 'wait' } as const;
