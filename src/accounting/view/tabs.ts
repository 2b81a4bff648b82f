import { coreTaxation } from '../../core-taxation/view/hub';
import type { TabId } from '../tabs';
import { companies } from './companies/companies';
import { ledger } from './ledger/ledger';
import { settings } from './settings/settings';
import type { CreateTab } from './work';

/** The tabs that there are. The rail offers these alone. */
export const TABS: Partial<Record<TabId, CreateTab>> = {
  ledger,
  sap: coreTaxation,
  settings,
  cpa: companies,
};
