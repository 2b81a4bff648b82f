import { coreTaxation } from '../../core-taxation/view/hub';
import type { TabId } from '../tabs';
import { annual } from './annual/annual';
import { books } from './books/books';
import { companies } from './companies/companies';
import { expenses } from './expenses/expenses';
import { ledger } from './ledger/ledger';
import { overview } from './overview/overview';
import { payroll } from './payroll/payroll';
import { settings } from './settings/settings';
import { vat10 } from './vat10/vat10';
import { wht41 } from './wht41/wht41';
import type { CreateTab } from './work';

/** The tabs that there are. The rail offers these alone. */
export const TABS: Partial<Record<TabId, CreateTab>> = {
  overview,
  ledger,
  vat10,
  wht41,
  expenses,
  payroll,
  books,
  annual,
  sap: coreTaxation,
  settings,
  cpa: companies,
};
