import { belongsTo, type Company } from '../company/company';
import { changeRecords, localArea, storageSet, storedRecord } from '../shared/storage';
import { KEY_MODE, type QueueMode } from './records';

const KEY_MODES = 'quorvalen_mode_companies';

declare module '../shared/storage' {
  interface StoredRecords {
    /** Whose the present mode is, and by their ids what the others had chosen. */
    [KEY_MODES]: { company_id: string; others: Readonly<Record<string, QueueMode>> };
  }
}

export async function getMode(): Promise<QueueMode> {
  return modeOf(await storedRecord(KEY_MODE));
}

export async function setMode(chosen: unknown): Promise<QueueMode> {
  const mode = modeOf(chosen);
  await storageSet(localArea(), { [KEY_MODE]: mode });
  return mode;
}

/** Nothing is approved for a company by itself because another one wanted that. */
export async function useModeOf(company: Company): Promise<void> {
  if ((await storedRecord(KEY_MODES))?.company_id === company.id) return;
  await changeRecords([KEY_MODE, KEY_MODES], ({ [KEY_MODE]: present, [KEY_MODES]: known }) => {
    const { [company.id]: own, ...others } = known?.others ?? {};
    // Also while only the e-mail of the account was known.
    const isSame = !known || belongsTo(known, company);
    const mode = own ?? (isSame ? modeOf(present) : 'review');
    const former = isSame ? {} : { [known.company_id]: modeOf(present) };
    return {
      // A new device must not look as if its owner had chosen.
      ...(mode !== modeOf(present) && { [KEY_MODE]: mode }),
      [KEY_MODES]: { company_id: company.id, others: { ...others, ...former } },
    };
  });
}

/** Whatever is no clear choice of the automatic mode leaves the approval with the owner. */
function modeOf(value: unknown): QueueMode {
  return value === 'auto' ? 'auto' : 'review';
}
