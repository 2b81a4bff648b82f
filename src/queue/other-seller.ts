import { numbersOf } from '../company/tax-numbers';
import { docField } from '../portal/calls/answers';
import { guardPortal } from '../portal/calls/guard-portal';
import { PORTAL_PATHS, portalPath } from '../portal/calls/paths';
import { portalFetch } from '../portal/calls/portal-call';
import { fieldsOf } from '../shared/records';
import { digitsOf } from '../shared/typed-figure';
import { getRun } from '../submissions/run-record';
import { loadSubmitted } from '../submissions/submitted';
import type { InvoiceQueue, QueuedInvoice } from './invoice-queue';
import { namedSeller } from './item';

interface Login {
  tabId: number;
  taxRin: string;
}

/**
 * The tax number under which the account's invoices go out, where that isn't the login's: empty where it is only known
 * to be another, null where nothing speaks against the login. Only a submission, or the owner's yes, stores the number.
 * Throws the run's stop where the portal would have to tell, and doesn't.
 */
export async function otherSeller(login: Login, queue: InvoiceQueue): Promise<string | null> {
  const last = await lastNumber(login, queue);
  if (last !== null) return last === login.taxRin ? null : last;
  return (await numbersOf(queue.company)).others.includes(login.taxRin) ? '' : null;
}

/** Under which the account's last invoices went out: null for none, empty where it is only known to be another. */
async function lastNumber(login: Login, queue: InvoiceQueue): Promise<string | null> {
  const { present, all, others } = await numbersOf(queue.company);
  if (present) return present;
  // What follows is for accounts that an older version, or another device, has entered invoices for.
  const entered = (await getRun()).issuer?.rin || (await lastEntered(queue));
  if (entered && !others.includes(entered)) return entered;
  return all.find((one) => one !== login.taxRin) ?? all[0] ?? (await enteredElsewhere(login, queue));
}

/** An invoice that names its seller tells nothing of the others. */
async function unnamed(queue: InvoiceQueue): Promise<QueuedInvoice[]> {
  return (await queue.items()).filter((item) => !namedSeller(item));
}

async function lastEntered(queue: InvoiceQueue): Promise<string | undefined> {
  const ids = new Set((await unnamed(queue)).map(({ id }) => id));
  const own = (await loadSubmitted()).filter(({ record }) => record.rin && ids.has(record.item_id ?? ''));
  return own.toSorted((a, b) => a.record.at - b.record.at).at(-1)?.record.rin;
}

/** Of an invoice that another device entered, the portal tells the seller, and that only to him and the buyer. */
async function enteredElsewhere({ tabId, taxRin }: Login, queue: InvoiceQueue): Promise<string | null> {
  const uuid = (await unnamed(queue)).findLast(({ eta_uuid }) => eta_uuid)?.eta_uuid;
  if (!uuid) return null;
  const answer = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.documentDetails, { uuid }));
  if (answer.status === 403 || answer.status === 404) return '';
  const document = fieldsOf(guardPortal(answer).body);
  return digitsOf(docField(document, ['issuerId', 'issuerRin']) || fieldsOf(document.issuer).id) || taxRin;
}
