import type { Company } from '../../company/company';
import { changeRecord, storedRecord } from '../../shared/storage';
import { KEY_CONNECT_RECEIVED } from './records';

/** How many invoices reached the queue today, by whichever road. */
export async function receivedToday(company: Company): Promise<number> {
  const stored = await storedRecord(KEY_CONNECT_RECEIVED);
  return stored?.day === today() && stored.company_id === company.id ? stored.count : 0;
}

export async function countReceived(company: Company, added: number): Promise<void> {
  if (added === 0) return;
  await changeRecord(KEY_CONNECT_RECEIVED, (stored) => {
    const isSame = stored?.day === today() && stored.company_id === company.id;
    return { day: today(), company_id: company.id, count: (isSame ? stored.count : 0) + added };
  });
}

/** The day that the owner's clock shows. */
function today(): string {
  return new Date().toLocaleDateString('sv');
}
