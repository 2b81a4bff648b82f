import { type AccountingPrefs, prefsOf } from '../../accounting/preferences';
import { rhythmIn, type VatRhythms, withRhythm } from '../../tax-engine/vat/vat-rhythm';
import type { SapCalibration } from './calibration';

type Lockable = 'entityType' | 'profitMethod' | 'grossProfitRatePct' | 'hasEmployees' | 'vatFrequency';

/** Than every change. */
const LATER = '9999-12';

interface Calibrated {
  /** As they are stored: what nobody set stays open. */
  prefs: Partial<AccountingPrefs>;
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
  stored: Partial<AccountingPrefs> | undefined,
  calibration: SapCalibration,
  { force = false, paysWages = false }: Options = {},
): Calibrated {
  if (!calibration.calibrated) return { prefs: stored ?? {}, changedFields: [] };
  const { profitMethod, grossProfitRatePct, hasEmployees, whtActive } = calibration;
  const before = prefsOf(stored);
  const hasReturn = calibration.annualHistory.length > 0;
  const hasRate = hasReturn && profitMethod === 'gross_margin_307' && grossProfitRatePct > 0;
  const learnt: Partial<AccountingPrefs> = {
    ...(calibration.entitySource !== 'default' && { entityType: calibration.entityType }),
    ...(hasReturn && { profitMethod }),
    ...(hasRate && { grossProfitRatePct }),
    ...(hasEmployees !== null && { hasEmployees: hasEmployees || paysWages }),
    ...(calibration.vatFrequency && { vatFrequency: calibration.vatFrequency }),
  };
  const open = (Object.keys(learnt) as Lockable[]).filter(
    (field) => force || !stored?.userLockedFields?.[field],
  );
  const rhythms = open.includes('vatFrequency') ? rhythmsWith(calibration, before) : before;
  const { vatFrequency, earlierVatFrequencies } = rhythms;
  const isNewRhythm = rhythms !== before;
  return {
    prefs: {
      ...stored,
      ...Object.fromEntries(open.map((field) => [field, learnt[field]])),
      ...(open.includes('vatFrequency') && { vatFrequency }),
      ...(isNewRhythm && { earlierVatFrequencies }),
      ...(calibration.activityName && { sapActivityName: calibration.activityName }),
      ...(calibration.taxOffice && { sapTaxOffice: calibration.taxOffice }),
      ...(whtActive !== null && { sapWhtActive: whtActive }),
      sapCalibratedAt: Date.now(),
    },
    changedFields: open.filter((field) =>
      field === 'vatFrequency' ? isNewRhythm : learnt[field] !== before[field],
    ),
  };
}

/** The newest return tells the rhythm of its own months: another one may be set for those to come. */
function rhythmsWith(
  { vatFrequency, vatFrequencySince = '', vatFrequencyUntil = '' }: SapCalibration,
  known: VatRhythms,
): VatRhythms {
  const isKnown = !vatFrequency || rhythmIn(vatFrequencyUntil || LATER, known) === vatFrequency;
  return isKnown ? known : withRhythm(known, vatFrequency, vatFrequencySince);
}
