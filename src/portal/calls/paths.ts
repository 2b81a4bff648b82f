/** Every path of the portal's interface that the system calls: the one place to follow a change of them. */
export const PORTAL_PATHS = {
  signable: '/api/v1/pipeline/validations/documents/pipeline/processors/getsignabledata',
  submit: '/api/v1/documentsubmissions/ui',
  recent: '/api/v1/documents/recent',
  drafts: '/api/v1/documents/drafts',
  documentState: '/api/v1.0/documents/state/{uuid}/state',
  documentRaw: '/api/v1/documents/{uuid}/raw',
  documentDetails: '/api/v1/documents/{uuid}/details',
  documentSearch: '/api/v1/documents/search',
  receiptBulk: '/api/v1/receiptbulksubmissions',
  receiptProcessDetails: '/api/v1/receipts/process/{guid}/details',
  receiptSearch: '/api/v1/receipts/search',
  receiptRecent: '/api/v1/receipts/recent',
  receiptDetails: '/api/v1/receipts/{uuid}/details',
  receiptRaw: '/api/v1/receipts/{uuid}/raw',
  taxpayerLight: '/Api/v1/taxpayers/{rin}/light',
  codeTypes: '/api/v1/codetypes/hierarchy',
  myCodes: '/api/v1/codetypes/codes/my',
  myRequests: '/api/v1/codetypes/requests/my',
  codeCreate: '/api/v1.0/codetypes/requests/codes',
  codeUsage: '/api/v1.0/codetypes/requests/codeusages',
  codeDetails: '/api/v1.0/codetypes/codes/details',
  /** The portal's published codes of one type ("EGS" or "GS1"). */
  publishedCodes: '/api/v1.0/codetypes/{type}/codes',
  publishedCode: '/api/v1.0/codetypes/{type}/codes/{code}',
  weightUnits: '/api/v1/WeightUnitType',
  taxTypes: '/api/v1/taxes',
} as const;

/**
 * A path with its values: each goes into the "{name}" of the path, or into the query where the path has
 * none; one that is undefined is left out.
 */
export function portalPath(path: string, values: Record<string, string | number | undefined> = {}): string {
  let filled = path;
  const query: string[] = [];
  for (const [name, value] of Object.entries(values)) {
    if (value === undefined) continue;
    const encoded = encodeURIComponent(value);
    if (filled.includes(`{${name}}`)) filled = filled.replace(`{${name}}`, () => encoded);
    else query.push(`${name}=${encoded}`);
  }
  return query.length ? `${filled}?${query.join('&')}` : filled;
}

/** Some paths stand under one number of the interface's first version, some under the other. */
export function otherVersion(path: string): string {
  return path.startsWith('/api/v1.0/')
    ? path.replace('/api/v1.0/', '/api/v1/')
    : path.replace('/api/v1/', '/api/v1.0/');
}
