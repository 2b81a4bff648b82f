import { entryByEntry, type Join, latest } from '../shared/backup-part';
import { type CompanyRecords, changeRecords, companyRecord } from '../shared/storage';
import { NO_NUMBER } from './companies';
import * as books from './joined-books';
import { joinedEmployees } from './joined-employees';
import { BOOKS, type BooksField } from './records';

type Prefix = (typeof BOOKS)[BooksField];

/** What each record of a company's books comes to where two of them meet. */
export const JOINED_BOOKS: { [K in Prefix]: Join<CompanyRecords[K]> } = {
  quorvalen_manual_docs_: books.joinedDocuments,
  quorvalen_expenses_: books.joinedExpenses,
  quorvalen_assets_: books.joinedAssets,
  quorvalen_wht41_ov_: entryByEntry,
  quorvalen_wht41_: books.joinedWithholdings,
  quorvalen_payments_: books.joinedPayments,
  quorvalen_employees_: joinedEmployees,
  quorvalen_sap_ov_: entryByEntry,
  quorvalen_sap_sync_: latest('syncedAt'),
  quorvalen_sap_alert_state_: entryByEntry,
  quorvalen_addr_overrides_: entryByEntry,
  quorvalen_filings_: books.joinedFilings,
  quorvalen_acc_prefs_: books.joinedSettings,
};

/** Puts the books that were begun before their company's number was known into that company's own. */
export async function joinUnnumbered(taxNumber: string): Promise<void> {
  const pairs = Object.values(BOOKS).map((prefix) => ({
    join: JOINED_BOOKS[prefix] as Join<unknown>,
    begun: companyRecord(prefix, NO_NUMBER).key,
    own: companyRecord(prefix, taxNumber).key,
  }));
  await changeRecords(
    pairs.flatMap(({ begun, own }) => [begun, own]),
    async (records) => {
      const stored = records as Record<string, unknown>;
      const changed: Record<string, unknown> = {};
      for (const { join, begun, own } of pairs) {
        const given = stored[begun];
        if (given === undefined) continue;
        changed[own] = await join(stored[own], given);
        changed[begun] = Array.isArray(given) ? [] : {};
      }
      return changed as typeof records;
    },
  );
}
