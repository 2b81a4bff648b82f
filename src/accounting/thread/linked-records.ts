import { fieldsOf } from '../../shared/records';
import { partyIn } from '../../tax-engine/books/party-statements';
import type { ExpenseRecord } from '../../tax-engine/expenses/expense-definition';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { mergedLedger } from '../../tax-engine/merge-ledger';
import type { CompanyBooks } from '../records';

/**
 * The records with the portal's documents in place of the written ones for which they stand: an asset or expense names
 * its invoice, and a payment its party, which the owner may have written without the tax number.
 */
export function linkedToPortal(
  records: CompanyBooks,
  { docs, twins }: ReturnType<typeof mergedLedger>,
): CompanyBooks {
  const replaced = twins.filter(({ isOne }) => isOne);
  if (!replaced.length) return records;
  const portalOf = new Map(replaced.map(({ own, portal }) => [own.uuid, portal.uuid]));
  const linked = (uuid: string) => portalOf.get(uuid) ?? uuid;
  const withLink = <T extends { invoiceUuid?: string }>(entry: T): T =>
    entry.invoiceUuid ? { ...entry, invoiceUuid: linked(entry.invoiceUuid) } : entry;
  const withLinks = (overrides: NonNullable<ExpenseRecord['overrides']>) =>
    Object.fromEntries(Object.entries(overrides).map(([month, mark]) => [month, withLink(fieldsOf(mark))]));

  const left = new Set(docs.map(keyOfParty));
  const parties = new Map(
    replaced
      .filter(({ own }) => !left.has(keyOfParty(own)))
      .map(({ own, portal }) => [keyOfParty(own), partyIn(portal).partyKey]),
  );
  return {
    ...records,
    assets: records.assets.map((asset) => ({
      ...withLink(asset),
      ...(asset.otherInvoices && { otherInvoices: asset.otherInvoices.map(linked) }),
    })),
    expenses: records.expenses.map((expense) =>
      expense.overrides ? { ...expense, overrides: withLinks(expense.overrides) } : expense,
    ),
    payments: records.payments.map((payment) => ({
      ...payment,
      partyKey: parties.get(`${payment.side}:${payment.partyKey}`) ?? payment.partyKey,
    })),
  };
}

function keyOfParty(doc: LedgerDocument): string {
  const { side, partyKey } = partyIn(doc);
  return `${side}:${partyKey}`;
}
