/*
 * Builds the taxpayer's identity out of several raw answers, taking for most fields the first
 * source that has text.
 */
import { type Fields, fieldsOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { trimmed } from '../../tax-engine/reading';
import { ERP_SERVICE, SEARCH_HELP_SERVICE } from '../portals';

/** Whom the portal's login belongs to. */
export interface SapTaxpayer {
  accountId: string;
  /** Its digits; empty when the portal didn't tell. */
  tin: string;
  fullName: string;
  /**
   * Empty when neither region field is filled; normalizeSapSnapshot then takes the calibration's.
   */
  taxOffice: string;
  /** Null when the portal doesn't say. */
  subscActive: boolean | null;
  erpServiceUrl: string;
  zgwServiceUrl: string;
}

export function taxpayerFrom(raw: Fields): SapTaxpayer {
  const [account, profile, tinInfo] = [raw.account, raw.profile, raw.tinInfo].map(fieldsOf) as [
    Fields,
    Fields,
    Fields,
  ];
  // Blank values count as missing, so the order of the arguments is the order of preference; ''
  // when none has text.
  const first = (...values: unknown[]) => values.map(trimmed).find((text) => text !== '') ?? '';
  const { SubscInd } = tinInfo;
  // Only a SubscInd that reads '0' gives false, and only false raises the subscription alert; null
  // doesn't.
  return {
    accountId: first(raw.accountId, account.AccountID, profile.Taxpayer, tinInfo.BpNo),
    tin: first(tinInfo.Tin, profile.Tin, raw.tin).replace(/\D/g, ''),
    fullName: first(account.FullName, account.Name1, raw.fullName),
    taxOffice: first(profile.RegionDesc, profile.RegiogroupDesc),
    subscActive: SubscInd === undefined || SubscInd === null ? null : asText(SubscInd) !== '0',
    erpServiceUrl: first(raw.erpServiceUrl, ERP_SERVICE),
    zgwServiceUrl: first(raw.zgwServiceUrl, SEARCH_HELP_SERVICE),
  };
}
