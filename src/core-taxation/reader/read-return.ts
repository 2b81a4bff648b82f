import { fieldsOf } from '../../shared/records';
import { failureText } from '../../shared/text';
import { trimmed } from '../../tax-engine/reading';
import type { SapBundle } from '../position/bundles';
import type { SapFormSummary } from '../position/form-summaries';
import { formDataAddress, formTypesAddress } from './addresses';
import type { PoliteClient } from './client';
import { formDataOf, parseReturn } from './returns/parse-return';

/** The forms found so far, by kind of return and period, and by kind alone. */
export type TypeCache = Record<string, string>;

interface Options {
  /** Gives a mark in place of nothing, so that the return isn't asked for again. */
  markUnavailable?: boolean;
}

/** The figures of one filed return: first which form holds them, then that form. */
export async function fetchParsedSummaryForBundle(
  client: PoliteClient,
  service: string,
  bundle: SapBundle,
  cache: TypeCache = {},
  { markUnavailable = false }: Options = {},
): Promise<SapFormSummary | null> {
  const { bundleId, formTypeId, periodId, periodKey, periodLabelAr, category } = bundle;
  if (!bundleId || !formTypeId || !periodId) return null;
  let lastStatus = 200;
  const read = async (label: string, address: string) => {
    const answer = await client.getJson(label, address, { optional: true }).catch((failure: unknown) => {
      if (endsReading(failure)) throw failure;
      return { status: 0, rows: [], data: null };
    });
    lastStatus = answer.status;
    return answer;
  };

  const formId = await discoverPrimaryFormId(read, service, formTypeId, periodId, cache);
  const label = `GetFormData:${formTypeId}:${periodKey}`;
  const answer = formId && (await read(label, formDataAddress(service, bundleId, formId)));
  const summary = answer && parseReturn(formDataOf(answer.data), { ...bundle, formId });
  if (summary || !markUnavailable) return summary || null;
  return {
    kind: category || 'generic',
    bundleId,
    formTypeId,
    periodKey,
    periodLabelAr,
    noSummaryAvailable: true,
    fetchedAt: Date.now(),
    ...(mayAnswerLater(lastStatus) && { retry: true }),
  };
}

/** A pause or a lost login stops everything; any other failure costs only what was asked for. */
function endsReading(failure: unknown): boolean {
  return /SAP_SYNC_CANCELLED|SAP_SESSION_EXPIRED/.test(failureText(failure));
}

/** Whether the portal failed for the moment, and didn't say that it has nothing. */
export function mayAnswerLater(status: number): boolean {
  return status === 0 || status === 429 || (status >= 500 && status !== 501);
}

async function discoverPrimaryFormId(
  read: (label: string, address: string) => Promise<{ rows: readonly unknown[] }>,
  service: string,
  formTypeId: string,
  periodId: string,
  cache: TypeCache,
): Promise<string> {
  const type = formTypeId.toUpperCase();
  const keys = [`${type}|${periodId}`, `TYPE:${type}`];
  const known = keys.map((key) => cache[key]).find(Boolean);
  if (known) return known;
  const { rows } = await read(
    `FormBundleTypes:${formTypeId}`,
    formTypesAddress(service, formTypeId, periodId),
  );
  const formId = pickPrimaryFormId(formTypeId, rows);
  if (formId) for (const key of keys) cache[key] = formId;
  return formId;
}

/** The form named as the return is, else the first that has a description, else the first. */
export function pickPrimaryFormId(formTypeId: string, rows: readonly unknown[]): string {
  const forms = rows.map((row) => {
    const { FormID, FormDescription } = fieldsOf(row);
    return { id: trimmed(FormID), description: trimmed(FormDescription) };
  });
  const chosen =
    forms.find(({ id }) => id.toUpperCase() === formTypeId.toUpperCase()) ??
    forms.find(({ description }) => description !== '') ??
    forms[0];
  return chosen?.id ?? '';
}
