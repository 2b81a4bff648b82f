import type { PortalCode } from '../portal-code';

/** A code that the taxpayer asked the authority for, as this device keeps it. */
export interface CodeRequest {
  itemCode: string;
  codeNameAr: string;
  codeName: string;
  parentCode: string;
  status: 'Submitted' | 'Approved' | 'Rejected';
  rejectReason: string;
  submittedAt: number;
  /** When this device first saw the decision; 0 while there is none. */
  decidedAt: number;
  /** Sent from here, and not yet seen in the portal's own list. */
  local: boolean;
}

/** What the tax portal holds of the company's item codes, as last read. */
export interface PortalCodesState {
  taxRin: string;
  activities: readonly string[];
  codes: readonly PortalCode[];
  requests: readonly CodeRequest[];
  at: number;
}

/** The authority's decision on one request, until the owner has seen it. */
export interface CodeEvent {
  /** One event for each code and decision. */
  id: string;
  itemCode: string;
  name_ar: string;
  status: 'Approved' | 'Rejected';
  reason: string;
  at: number;
}

export const KEY_CODE_REQUESTS = 'quorvalen_portal_code_requests';
/** Newest first. */
export const KEY_CODE_EVENTS = 'quorvalen_code_events';

declare module '../../shared/storage' {
  interface StoredRecords {
    [KEY_CODE_REQUESTS]: PortalCodesState;
    [KEY_CODE_EVENTS]: readonly CodeEvent[];
  }
}

/** How many codes, and how many requests, are kept. */
export const MAX_KEPT = 250;

/** The first ones; those that still wait for their decision before the others. */
export function keptRequests(requests: readonly CodeRequest[]): CodeRequest[] {
  let room = MAX_KEPT - requests.filter(({ status }) => status === 'Submitted').length;
  return requests.filter(({ status }) => status === 'Submitted' || room-- > 0).slice(0, MAX_KEPT);
}

const NO_CODES: PortalCodesState = { taxRin: '', activities: [], codes: [], requests: [], at: 0 };

/** What is stored of the company that is logged in; one browser may serve several. */
export function stateOf(stored: PortalCodesState | undefined, taxRin = ''): PortalCodesState {
  const isOther = taxRin !== '' && !!stored?.taxRin && stored.taxRin !== taxRin;
  return isOther ? NO_CODES : { ...NO_CODES, ...stored };
}
