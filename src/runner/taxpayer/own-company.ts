import { nameNumber, nameOfNumber, numbersOf } from '../../company/tax-numbers';
import { PORTAL_PATHS, portalPath } from '../../portal/calls/paths';
import { portalFetch } from '../../portal/calls/portal-call';
import type { InvoiceQueue } from '../../queue/invoice-queue';
import { otherSeller } from '../../queue/other-seller';
import { fieldsOf } from '../../shared/records';
import { getRun } from '../../submissions/run-record';
import { runText } from '../../submissions/run-text';
import { RunStop, stopRun } from '../../submissions/stop';
import { readQueue } from '../cycle/queue-work';
import type { PortalLogin } from '../portal/copies';
import { isEmpty } from '../work';
import { arabicName } from './address';

/**
 * An account's invoices name no seller: they go out as the company that is logged in. So that has to be the one
 * of the last run, unless the owner says otherwise. Throws the run's stop, which asks him. True where it is another,
 * and its own books have sent something: nothing else goes then.
 */
export async function isGuest(login: PortalLogin, queue: InvoiceQueue): Promise<boolean> {
  if (!login.taxRin) throw stopRun('blocked', 'PORTAL_PROFILE_MISSING');
  const question = await companyQuestion(login, queue);
  if (!question) return false;
  if (isEmpty(await readQueue(queue, { taxRin: login.taxRin, isGuest: true }))) throw question;
  return true;
}

/** Null where the account's invoices may go out under the login. */
export async function companyQuestion(login: PortalLogin, queue: InvoiceQueue): Promise<RunStop | null> {
  const own = await otherSeller(login, queue);
  if (own === null) return null;
  const isOthers = !own && (await numbersOf(queue.company)).others.includes(login.taxRin);
  const text = runText(isOthers ? 'OTHER_ACCOUNT' : 'OTHER_COMPANY', {
    open: await described(login, login.taxRin),
    own: own ? await described(login, own) : 'شركة تانية',
  });
  return new RunStop('wait_login', 'OTHER_COMPANY', text);
}

/** A company's name, as far as a run or the portal tells it, and its number. */
async function described({ tabId }: PortalLogin, rin: string): Promise<string> {
  let name = await nameOfNumber(rin);
  if (!name) {
    const { issuer } = await getRun();
    name = (issuer?.rin === rin && issuer.name) || (await nameOnPortal(tabId, rin));
    if (name) await nameNumber(rin, name);
  }
  return name ? `${name} (${rin})` : rin;
}

async function nameOnPortal(tabId: number, rin: string): Promise<string> {
  const { body } = await portalFetch(tabId, 'GET', portalPath(PORTAL_PATHS.taxpayerLight, { rin }));
  const { namePrimaryLang, nameSecondaryLang } = fieldsOf(body);
  return arabicName(namePrimaryLang, nameSecondaryLang);
}
