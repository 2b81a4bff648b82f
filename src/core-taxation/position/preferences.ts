import { type AccountingPrefs, prefsOf } from '../../accounting/preferences';
import type { SapCalibration } from './calibration';

type Lockable = 'entityType' | 'profitMethod' | 'grossProfitRatePct' | 'hasEmployees' | 'vatFrequency';

interface Calibrated {
  prefs: AccountingPrefs;
  changedFields: Lockable[];
}

interface Options {
  /** Also changes what the owner chose by hand. */
  force?: boolean;
  /** Whether employees are stored. The portal may not know them, but without payroll their wages leave every return. */
  paysWages?: boolean;
}

/** Brings the company's settings in line with its returns, except for what the owner chose by hand. */
export function applyCalibrationToPrefs(
  current: Partial<AccountingPrefs> | undefined,
  calibration: SapCalibration,
  { force = false, paysWages = false }: Options = {},
): Calibrated {
  const prefs = prefsOf(current);
  if (!calibration.calibrated) return { prefs, changedFields: [] };
  const { profitMethod, grossProfitRatePct, vatFrequency, hasEmployees, whtActive } = calibration;
  const hasReturn = calibration.annualHistory.length > 0;
  const hasRate = hasReturn && profitMethod === 'gross_margin_307' && grossProfitRatePct > 0;
  const learnt: Partial<AccountingPrefs> = {
    ...(calibration.entitySource !== 'default' && { entityType: calibration.entityType }),
    ...(hasReturn && { profitMethod }),
    ...(hasRate && { grossProfitRatePct }),
    ...(hasEmployees !== null && { hasEmployees: hasEmployees || paysWages }),
    ...(vatFrequency && { vatFrequency }),
  };
  const changedFields = (Object.keys(learnt) as Lockable[]).filter(
    (field) => (force || !prefs.userLockedFields?.[field]) && learnt[field] !== prefs[field],
  );
  return {
    prefs: {
      ...prefs,
      ...Object.fromEntries(changedFields.map((field) => [field, learnt[field]])),
      ...(calibration.activityName && { sapActivityName: calibration.activityName }),
      ...(calibration.taxOffice && { sapTaxOffice: calibration.taxOffice }),
      ...(whtActive !== null && { sapWhtActive: whtActive }),
      sapCalibratedAt: Date.now(),
    },
    changedFields,
  };
}
