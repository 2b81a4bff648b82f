/*
 * Fetches one document from the portal on request: a letter's PDF, a return's PDF, or a return's
 * fields and figures. The entry point checks the id and the login, picks the service address and
 * hands over to one function for each kind. Expected failures come back as `ok: false` with a
 * code, while unforeseen errors are thrown on. The detail path chains its requests, as each needs
 * what the one before it found.
 */
import { toBase64 } from '../../shared/bytes';
import { fieldsOf, listOf, textOf } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import { ERP_SERVICE, SEARCH_HELP_SERVICE } from '../portals';
import { classifySapForm } from '../position/form-class';
import type { SapParsedSummary } from '../position/form-summaries';
import { parseSapPeriod } from '../position/periods';
import { parseSapDate } from '../position/values';
import { entityAddress, formDataAddress, formTypesAddress, mediaAddress } from './addresses';
import { loginOfPage, type PortalPage, serviceAt } from './page-runtime';
import { mayAnswerLater, pickPrimaryFormId } from './read-return';
import { dataOf, getDataFromPortal, getFromPortal, SessionExpired } from './request';
import { type CleanFormRow, sanitizeSapFieldsForDisplay } from './returns/display-fields';
import { formDataOf, parseReturn } from './returns/parse-return';

/** A return by its bundle's id, or a letter by its own. */
export interface DocumentRequest {
  bundleId: string;
  kind: 'form_detail' | 'form_pdf' | 'correspondence_pdf';
  /** What is known of the return already. */
  formTypeId?: string;
  /**
   * Together with `formTypeId` this spares the request for the bundle; one without the other
   * doesn't.
   */
  periodId?: string;
  formName?: string;
  statusText?: string;
  receiptDate?: string;
  /** Whose it is: under another login the portal has nothing of it. */
  accountId?: string;
  /**
   * Both addresses go through `serviceAt`, and the standard service is used when that yields
   * nothing.
   */
  erpServiceUrl?: string;
  zgwServiceUrl?: string;
}

export interface PortalPdf {
  ok: true;
  kind: 'pdf_base64';
  fileName: string;
  mimeType: 'application/pdf';
  base64: string;
  /**
   * Set for letters only.
   */
  description?: string;
}

export interface FormDetail {
  ok: true;
  kind: 'form_detail';
  bundleId: string;
  formTypeId: string;
  formId: string;
  formName: string;
  periodId: string;
  periodKey: string;
  statusText: string;
  receiptDate: string;
  /**
   * Null when no form data came or the return's kind has no reader.
   */
  parsedSummary: SapParsedSummary | null;
  cleanFields: CleanFormRow[];
  /**
   * The form's data as received, including the personal fields that `cleanFields` leaves out.
   */
  formData: string;
}

/**
 * Check `ok` first; `kind` then tells the two successful shapes apart.
 */
export type PortalDocument = PortalPdf | FormDetail | { ok: false; error: string };

interface Options extends DocumentRequest {
  fetchFn?: typeof fetch;
}

/** One return or letter, when the owner asks for it. */
export async function fetchSingleFormDetail(options: Options): Promise<PortalDocument> {
  // Bound to the global object, because a detached browser `fetch` can refuse to run.
  const { fetchFn = globalThis.fetch.bind(globalThis), kind } = options;
  const bundleId = trimmed(options.bundleId);
  if (!bundleId) return { ok: false, error: 'MISSING_BUNDLE_ID' };
  // Compared only when both ids are known; a login the page doesn't tell is no mismatch.
  const login = loginOfPage(globalThis as PortalPage).accountId;
  if (options.accountId && login && login !== options.accountId)
    return { ok: false, error: 'SAP_COMPANY_MISMATCH' };
  const erp = serviceAt(options.erpServiceUrl) || ERP_SERVICE;
  try {
    // The `await` in these returns matters: without it a rejection would escape the catch below.
    if (kind === 'correspondence_pdf') return await letterPdf(fetchFn, erp, bundleId);
    if (kind === 'form_pdf')
      return await formPdf(fetchFn, serviceAt(options.zgwServiceUrl) || SEARCH_HELP_SERVICE, bundleId);
    return await formDetail(fetchFn, erp, { ...options, bundleId });
  } catch (failure) {
    // The messages of these two errors serve as the codes the caller gets.
    if (failure instanceof SessionExpired || failure instanceof NoAnswer)
      return { ok: false, error: failure.message };
    throw failure;
  }
}

/**
 * Thrown from inside the chain of requests to end it at once; status 503 becomes "SAP_HTTP_503".
 */
class NoAnswer extends Error {
  constructor(status: number) {
    super(`SAP_HTTP_${status}`);
  }
}

async function letterPdf(fetchFn: typeof fetch, erp: string, id: string): Promise<PortalDocument> {
  const answer = await getDataFromPortal(fetchFn, entityAddress(erp, 'Correspondences', id));
  if (!answer.ok) return { ok: false, error: `SAP_HTTP_${answer.status}` };
  const { MediaResource, Description } = fieldsOf(dataOf(answer.body));
  const base64 = textOf(MediaResource);
  // A letter can be found and still carry no content, which is reported apart from a failed
  // request.
  if (!base64) return { ok: false, error: 'NO_PDF_CONTENT' };
  return { ...pdf(`SAP_Letter_${fileId(id).slice(0, 24)}.pdf`, base64), description: textOf(Description) };
}

async function formPdf(fetchFn: typeof fetch, helps: string, id: string): Promise<PortalDocument> {
  const answer = await getFromPortal(fetchFn, mediaAddress(helps, 'FormPDFSet', id));
  // An answer can succeed without being a PDF, so its type is checked too. The generic binary type
  // is accepted as well.
  const isPdf = /pdf|octet-stream/i.test(answer.headers.get('Content-Type') ?? '');
  if (!answer.ok || !isPdf) return { ok: false, error: 'PDF_NOT_AVAILABLE_FOR_FORM' };
  return pdf(`SAP_Form_${fileId(id)}.pdf`, toBase64(new Uint8Array(await answer.arrayBuffer())));
}

function pdf(fileName: string, base64: string): PortalPdf {
  return { ok: true, kind: 'pdf_base64', fileName, mimeType: 'application/pdf', base64 };
}

function fileId(id: string): string {
  // Leaves letters, digits, "_" and "-", so that the id fits into a file name: "A/12:3" becomes
  // "A123".
  return id.replace(/[^\w-]/g, '');
}

const BUNDLE_FIELDS =
  'FormBundleID,FormBundleTypeID,FormBundleTypeDescription,PeriodID,StatusText,ReceiptDate';

/**
 * Goes from the bundle to its type and period, from these to the list of forms, from that to the
 * main form's id, and last to the form's data. The summary and the fields for showing are both
 * made from that same text.
 */
async function formDetail(
  fetchFn: typeof fetch,
  erp: string,
  { bundleId, ...given }: DocumentRequest,
): Promise<PortalDocument> {
  // A status that may pass later ends the whole reading. Other failures give empty data; the
  // bundle's request turns that into an error, the later ones go on without figures.
  const read = async (address: string) => {
    const { ok, status, body } = await getDataFromPortal(fetchFn, address);
    // Else the return would seem to have no figures.
    if (mayAnswerLater(status)) throw new NoAnswer(status);
    return { ok, status, data: ok ? fieldsOf(dataOf(body)) : {} };
  };
  const isKnown = trimmed(given.formTypeId) !== '' && trimmed(given.periodId) !== '';
  const bundle = isKnown ? null : await read(entityAddress(erp, 'FormBundles', bundleId, BUNDLE_FIELDS));
  if (bundle && !bundle.ok) return { ok: false, error: `SAP_HTTP_${bundle.status}` };
  // Stays empty when the bundle wasn't asked for, so each value below then comes from the request.
  // Otherwise the portal's value wins over the given one.
  const found = bundle?.data ?? {};
  const formTypeId = trimmed(found.FormBundleTypeID) || trimmed(given.formTypeId);
  const formName = trimmed(found.FormBundleTypeDescription) || trimmed(given.formName);
  const periodId = trimmed(found.PeriodID) || trimmed(given.periodId);
  const receiptDate = parseSapDate(found.ReceiptDate) ?? trimmed(given.receiptDate);

  // The list of forms is addressed by type and period, so without both there is nothing to ask
  // for.
  const forms =
    formTypeId && periodId ? (await read(formTypesAddress(erp, formTypeId, periodId))).data.results : [];
  const formId = pickPrimaryFormId(formTypeId, listOf(forms));
  // Without a form id no data is requested, and the empty text makes `parseReturn` give null.
  const formData = formId ? formDataOf((await read(formDataAddress(erp, bundleId, formId))).data) : '';

  const period = parseSapPeriod(periodId);
  // The type and name settle the category, which decides the reader `parseReturn` uses.
  const form = classifySapForm({ FormBundleTypeID: formTypeId, FormBundleTypeDescription: formName }, period);
  const known = { bundleId, formTypeId, formId, formName, periodId, receiptDate };
  const periodKey = period.canonicalKey;
  return {
    ok: true,
    kind: 'form_detail',
    ...known,
    periodKey,
    statusText: trimmed(found.StatusText) || trimmed(given.statusText),
    parsedSummary: parseReturn(formData, {
      ...known,
      periodKey,
      periodLabelAr: period.labelAr,
      category: form.category,
      isTaxReturn: form.isTaxReturn,
    }),
    cleanFields: sanitizeSapFieldsForDisplay(formData),
    formData,
  };
}
