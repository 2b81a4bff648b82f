import { nameNumber, nameOfNumber, numbersOf } from '../../company/tax-numbers';
import { docField } from '../../portal/calls/answers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { fieldsOf } from '../../shared/records';
import { digitsOf } from '../../shared/typed-figure';
import { getRun } from '../../submissions/run-record';
import { runText } from '../../submissions/run-text';
import { RunStop, stopRun } from '../../submissions/stop';
import { loadSubmitted } from '../../submissions/submitted';
import type { PortalLogin } from '../portal/copies';
import { guardPortal } from '../portal/guard-portal';
import { arabicName } from './address';

/**
 * An account's invoices name no seller: they go out as the company that is logged in. So that has to be the one
 * of the last run, unless the owner says otherwise. Throws the run's stop, which asks him.
 */
export async function ensureOwnCompany(login: PortalLogin, queue: InvoiceQueue): Promise<void> {
  if (!login.taxRin) throw stopRun('blocked', 'PORTAL_PROFILE_MISSING');
  const question = await companyQuestion(login, queue);
  if (question) throw question;
}

/** Null where the account's invoices may go out under the login. */
export async function companyQuestion(login: PortalLogin, queue: InvoiceQueue): Promise<RunStop | null> {
  const { taxRin } = login;
  const last = await lastNumber(login, queue);
  if (last === taxRin) return null;
  const isOthers = last === null && (await numbersOf(queue.company)).others.includes(taxRin);
  if (last === null && !isOthers) return null;
  const text = runText(isOthers ? 'OTHER_ACCOUNT' : 'OTHER_COMPANY', {
    open: await described(login, taxRin),
    own: last ? await described(login, last) : 'شركة تانية',
  });
  return new RunStop('wait_login', 'OTHER_COMPANY', text);
}

/** Under which the account's last invoices went out: null for none, empty where it is only known to be another. */
async function lastNumber(login: PortalLogin, queue: InvoiceQueue): Promise<string | null> {
  const { present, all, others } = await numbersOf(queue.company);
  if (present) return present;
  // What follows is for accounts that an older version, or another device, has entered invoices for.
  const { issuer } = await getRun();
  const entered = issuer?.rin || (await lastEntered(queue));
  if (entered && !others.includes(entered)) {
    if (issuer?.name && issuer.rin === entered) await nameNumber(entered, issuer.name);
    return entered;
  }
  return all.find((one) => one !== login.taxRin) ?? all[0] ?? (await enteredElsewhere(login, queue));
}

async function lastEntered(queue: InvoiceQueue): Promise<string | undefined> {
  const ids = new Set((await queue.items()).map(({ id }) => id));
  const own = (await loadSubmitted()).filter(({ record }) => record.rin && ids.has(record.item_id ?? ''));
  return own.toSorted((a, b) => a.record.at - b.record.at).at(-1)?.record.rin;
}

/** Of an invoice that another device entered, the portal tells the seller, and that only to him and the buyer. */
async function enteredElsewhere({ tabId, taxRin }: PortalLogin, queue: InvoiceQueue): Promise<string | null> {
  const uuid = (await queue.items()).findLast(({ eta_uuid }) => eta_uuid)?.eta_uuid;
  if (!uuid) return null;
  const answer = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.documentDetails, { uuid }));
  if (answer.status === 403 || answer.status === 404) return '';
  const document = fieldsOf(guardPortal(answer).body);
  return digitsOf(docField(document, ['issuerId', 'issuerRin']) || fieldsOf(document.issuer).id) || taxRin;
}

/** A company's name, as far as the portal tells it, and its number. */
async function described({ tabId }: PortalLogin, rin: string): Promise<string> {
  let name = await nameOfNumber(rin);
  if (!name) {
    const { body } = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.taxpayerLight, { rin }));
    const { namePrimaryLang, nameSecondaryLang } = fieldsOf(body);
    name = arabicName(namePrimaryLang, nameSecondaryLang);
    if (name) await nameNumber(rin, name);
  }
  return name ? `${name} (${rin})` : rin;
}
