import { BOOKS } from '../../accounting/records';
import { changeRecords, companyRecord } from '../../shared/storage';
import { reconcileSapIntoFilings, type SapFilingsReconciliation } from '../position/filings';
import { type FormSummaries, readSummaries } from '../position/form-summaries';
import { applyCalibrationToPrefs } from '../position/preferences';
import { type SapSnapshot, withSummaries } from '../position/snapshot';
import { sanitizeKeyRin } from '../records';

interface Stored {
  snapshot: SapSnapshot;
  earlier: SapSnapshot | undefined;
  reconciliation: SapFilingsReconciliation;
  /** The settings that the portal's data changed. */
  changedFields: string[];
}

export function positionRecord(taxId: string) {
  return companyRecord(BOOKS.sapSnapshot, sanitizeKeyRin(taxId));
}

/**
 * Stores a company's position with what follows from it for its books, in one write: the returns that it
 * shows filed, and the settings. Figures that were read of its returns before are kept.
 */
export async function storePosition(
  taxId: string,
  positionAfter: (earlier: SapSnapshot | undefined) => SapSnapshot,
  force: boolean,
): Promise<Stored> {
  const position = positionRecord(taxId).key;
  const filings = companyRecord(BOOKS.filings, taxId).key;
  const prefs = companyRecord(BOOKS.prefs, taxId).key;
  const employees = await companyRecord(BOOKS.employees, taxId).read();
  let outcome: Stored | undefined;
  await changeRecords([position, filings, prefs], (stored) => {
    const earlier = stored[position];
    const read = positionAfter(earlier);
    const known = readSummaries(earlier?.formSummaries ?? {});
    const snapshot = withSummaries(read, ofThisCompany(read, { ...read.formSummaries, ...known }));
    const reconciliation = reconcileSapIntoFilings(snapshot, stored[filings]);
    const calibrated = applyCalibrationToPrefs(stored[prefs], snapshot.calibration, {
      force,
      paysWages: (employees?.length ?? 0) > 0,
    });
    outcome = { snapshot, earlier, reconciliation, changedFields: calibrated.changedFields };
    return Object.assign(
      { [position]: snapshot },
      { [filings]: reconciliation.filings },
      { [prefs]: calibrated.prefs },
    );
  });
  return outcome!;
}

/** The reader was handed what is known of the company that the owner has open, which may be another one. */
function ofThisCompany({ bundles }: SapSnapshot, summaries: FormSummaries): FormSummaries {
  const own = new Set(bundles.map(({ bundleId }) => bundleId));
  return Object.fromEntries(Object.entries(summaries).filter(([bundleId]) => own.has(bundleId)));
}
