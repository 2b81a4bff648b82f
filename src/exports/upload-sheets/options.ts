import { trimmed } from '../../tax-engine/reading';
import type { SapDateFormat } from './dates';
import type { AddressOverrides } from './party-memory';
import { LONGEST_ADDRESS, sanitizeSapText } from './texts';

/** The owner's corrections of one row. A text replaces what the documents say, even when it is empty. */
export interface SapRowOverride {
  /** Leaves the row out of its sheet. */
  excluded?: boolean;
  docTyp?: string;
  taxTyp?: string;
  typSch?: string;
  statType?: string;
  commType?: string;
  invNum?: string;
  custRegNo?: string;
  custName?: string;
  nationalId?: string;
  custFileNo?: string;
  phone?: string;
  address?: string;
  prodName?: string;
  prodCode?: string;
  pmu?: string;
}

export interface SapSheetOptions {
  dateFormat?: SapDateFormat;
  /** Whether the portal's names of the columns stand in a second, hidden row. */
  includeTechHeader?: boolean;
  /** YYYY-MM or YYYY-Qn. */
  periodKey?: string;
  monthKey?: string;
  /** By the row's `rowId`. */
  rowOverrides?: Readonly<Record<string, SapRowOverride>>;
  addrOverrides?: AddressOverrides;
  /** The uuids of written documents of which their owner has yet to say whether the portal has them. */
  doubted?: ReadonlySet<string>;
  defaultB2cAddress?: string;
  defaultExportAddress?: string;
  /** Valid documents of any period, to learn numbers and addresses from; those of the books as they stand. */
  allDocs?: readonly object[];
  /** Restores the zeros that a tax id lost in front. */
  padShortRin?: boolean;
  /** Makes a company's invoice one to a consumer when its registration number is not known. */
  autoHealSalesDocTyp?: boolean;
  /** Fills every empty address, or only those of buyers without a registration number. */
  autoFillMissingAddress?: boolean;
  autoFillB2cAddress?: boolean;
  /** Leaves out purchases whose VAT the return can't deduct. */
  autoExcludeInvalidPurchases?: boolean;
  now?: Date;
}

export type SheetSettings = Required<Omit<SapSheetOptions, 'monthKey' | 'allDocs' | 'now'>>;

export function settingsOf(options: SapSheetOptions): SheetSettings {
  const address = (given: string | undefined, fallback: string) =>
    sanitizeSapText(given, LONGEST_ADDRESS) || fallback;
  return {
    dateFormat: options.dateFormat || 'DD.MM.YYYY',
    includeTechHeader: options.includeTechHeader !== false,
    periodKey: trimmed(options.periodKey) || trimmed(options.monthKey),
    rowOverrides: options.rowOverrides ?? {},
    addrOverrides: options.addrOverrides ?? {},
    doubted: options.doubted ?? new Set(),
    defaultB2cAddress: address(options.defaultB2cAddress, 'القاهرة - مصر'),
    defaultExportAddress: address(options.defaultExportAddress, 'خارج مصر'),
    padShortRin: options.padShortRin !== false,
    autoHealSalesDocTyp: options.autoHealSalesDocTyp !== false,
    autoFillMissingAddress: options.autoFillMissingAddress === true,
    autoFillB2cAddress: Boolean(options.autoFillB2cAddress),
    autoExcludeInvalidPurchases: options.autoExcludeInvalidPurchases === true,
  };
}
