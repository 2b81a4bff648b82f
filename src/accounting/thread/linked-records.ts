import { fieldsOf } from '../../shared/records';
import { partyIn } from '../../tax-engine/books/party-statements';
import { numeric } from '../../tax-engine/cents';
import type { ExpenseRecord } from '../../tax-engine/expenses/expense-definition';
import type { LedgerDocument } from '../../tax-engine/ledger-document';
import type { mergedLedger } from '../../tax-engine/merge-ledger';
import type { CompanyBooks } from '../records';

/**
 * The records with the portal's documents in place of the written ones for which they stand: an asset or expense names
 * its invoice, a correction of a return's row its document, and a payment its party, which the owner may have written
 * without the tax number.
 */
export function linkedToPortal(
  records: CompanyBooks,
  { docs, twins }: ReturnType<typeof mergedLedger>,
): CompanyBooks {
  const replaced = twins.filter(({ isOne }) => isOne);
  if (!replaced.length) return records;
  const portalOf = new Map(replaced.map(({ own, portal }) => [own.uuid, portal]));
  const linked = (uuid: string) => portalOf.get(uuid)?.uuid ?? uuid;
  const withLink = <T extends { invoiceUuid?: string }>(entry: T): T =>
    entry.invoiceUuid ? { ...entry, invoiceUuid: linked(entry.invoiceUuid) } : entry;
  const withLinks = (overrides: NonNullable<ExpenseRecord['overrides']>) =>
    Object.fromEntries(Object.entries(overrides).map(([month, mark]) => [month, withLink(fieldsOf(mark))]));

  /**
   * `inv:ID`, `P|ID|3` or the id alone. What was corrected since stands. A row that its owner left out, while the
   * portal's stood beside it, was there twice, so that one stays.
   */
  const withIds = <T>(corrections: Record<string, T>): Record<string, T> => ({
    ...Object.fromEntries(
      Object.entries(fieldsOf(corrections)).flatMap(([key, correction]) => {
        const [start = '', kind = '', uuid = ''] = /^(inv:|[PS]\|)?([^|]+)/.exec(key) ?? [];
        const portal = portalOf.get(uuid);
        const isBeside = kind !== 'inv:' || numeric(portal?.whtAmount) > 0;
        const isDouble = fieldsOf(correction).excluded === true && isBeside;
        return portal && !isDouble ? [[kind + portal.uuid + key.slice(start.length), correction as T]] : [];
      }),
    ),
    ...corrections,
  });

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
    whtOverrides: withIds(records.whtOverrides),
    sapOverrides: withIds(records.sapOverrides),
    addrOverrides: withIds(records.addrOverrides),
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
