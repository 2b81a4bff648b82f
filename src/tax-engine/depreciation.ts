import { groupBy } from '../shared/group-by';
import { numeric, r2 } from './cents';
import { enumerateMonths } from './periods';
import { dateOf, recordsOf, trimmed } from './reading';

export interface AssetClass {
  key: string;
  label: string;
  /** A fraction of the cost each year (straight), or of the value that remains (declining). */
  rate: number;
  method: 'straight' | 'declining';
  allowAccelerated: boolean;
}

/** An asset of the books; `category` is the key of its class. */
export interface FixedAsset {
  id: string;
  name: string;
  category: string;
  cost: number;
  purchaseDate: string;
  /** Take the extra 30 % of the first year, where the class allows it. */
  accelerated30?: boolean;
  disposalDate?: string;
  /** The purchase that brought it, which then counts as the asset alone. */
  invoiceUuid?: string;
  /** Purchases that did not, though they look like it: nobody is asked about them again. */
  otherInvoices?: readonly string[];
}

export interface DepreciationRow {
  id: string;
  name: string;
  category: string;
  categoryLabel: string;
  method: AssetClass['method'];
  ratePct: number;
  purchaseDate: string;
  cost: number;
  accelerated30: boolean;
  acceleratedAmount: number;
  yearDepreciation: number;
  accumulatedDepreciation: number;
  endingBookValue: number;
}

export interface DepreciationSchedule {
  year: string;
  rows: DepreciationRow[];
  totalCost: number;
  totalAccelerated: number;
  totalYearDepreciation: number;
  totalAccumulated: number;
  totalEndingBookValue: number;
}

const OTHER_ASSETS: AssetClass = {
  key: 'vehicles_furniture',
  label: 'أثاث وسيارات وباقي أصول النشاط (25% متناقص)',
  rate: 0.25,
  method: 'declining',
  allowAccelerated: false,
};

/** The classes of the income tax law with their yearly rates. */
export const ASSET_CLASSES_EG: Readonly<Record<string, AssetClass>> = {
  buildings: {
    key: 'buildings',
    label: 'مباني ومنشآت وتجهيزات (5% ثابت)',
    rate: 0.05,
    method: 'straight',
    allowAccelerated: false,
  },
  intangibles: {
    key: 'intangibles',
    label: 'أصول معنوية وشهرة وتراخيص (10% ثابت)',
    rate: 0.1,
    method: 'straight',
    allowAccelerated: false,
  },
  computers: {
    key: 'computers',
    label: 'حاسبات آلية ونظم معلومات وبرامج (50% متناقص)',
    rate: 0.5,
    method: 'declining',
    allowAccelerated: false,
  },
  machinery: {
    key: 'machinery',
    label: 'آلات ومعدات إنتاجية (25% متناقص + معجّل 30%)',
    rate: 0.25,
    method: 'declining',
    allowAccelerated: true,
  },
  vehicles_furniture: OTHER_ASSETS,
};

/** The tax depreciation of one year. An asset takes whole years, however late in one it was bought or sold. */
export function computeDepreciationSchedule(
  assets: readonly FixedAsset[],
  taxYear?: number | string,
): DepreciationSchedule {
  const year = numeric(taxYear) || new Date().getFullYear();
  const rows = recordsOf(assets).flatMap((asset) => rowOf(asset, year) ?? []);
  const sum = (figure: (row: DepreciationRow) => number) =>
    rows.reduce((total, row) => r2(total + figure(row)), 0);
  return {
    year: String(year),
    rows,
    totalCost: sum((row) => row.cost),
    totalAccelerated: sum((row) => row.acceleratedAmount),
    totalYearDepreciation: sum((row) => row.yearDepreciation),
    totalAccumulated: sum((row) => row.accumulatedDepreciation),
    totalEndingBookValue: sum((row) => row.endingBookValue),
  };
}

/** What the months of a range bear of the depreciation of their years. */
export function depreciationOver(assets: readonly FixedAsset[], fromYm: string, toYm: string): number {
  const years = groupBy(enumerateMonths(fromYm, toYm), ({ key }) => key.slice(0, 4));
  return [...years].reduce((total, [year, { length }]) => {
    const { totalYearDepreciation } = computeDepreciationSchedule(assets, year);
    return r2(total + (totalYearDepreciation / 12) * length);
  }, 0);
}

function rowOf(asset: FixedAsset, year: number): DepreciationRow | null {
  const purchaseDate = dateOf(asset.purchaseDate) || `${year}-01-01`;
  const firstYear = Number(purchaseDate.slice(0, 4));
  const [disposalYear] = /^\d{4}/.exec(trimmed(asset.disposalDate)) ?? [];
  if (firstYear > year || (disposalYear && Number(disposalYear) < year)) return null;

  const category = trimmed(asset.category);
  const assetClass = Object.hasOwn(ASSET_CLASSES_EG, category) ? ASSET_CLASSES_EG[category]! : OTHER_ASSETS;
  const cost = Math.max(r2(asset.cost), 0);
  const accelerated30 = Boolean(asset.accelerated30) && assetClass.allowAccelerated;
  return {
    id: trimmed(asset.id),
    name: trimmed(asset.name) || 'أصل ثابت',
    category: assetClass.key,
    categoryLabel: assetClass.label,
    method: assetClass.method,
    ratePct: r2(assetClass.rate * 100),
    purchaseDate,
    cost,
    accelerated30,
    ...depreciate(cost, assetClass, accelerated30, year - firstYear),
  };
}

/** Where an asset stands at the end of its `lastYear`, the first being 0. */
function depreciate(cost: number, { rate, method }: AssetClass, accelerated30: boolean, lastYear: number) {
  let endingBookValue = cost;
  let accumulatedDepreciation = 0;
  let acceleratedAmount = 0;
  let yearDepreciation = 0;
  for (let year = 0; year <= lastYear; year++) {
    acceleratedAmount = accelerated30 && year === 0 ? r2(cost * 0.3) : 0;
    const basis = Math.max(r2(endingBookValue - acceleratedAmount), 0);
    const regular = method === 'straight' ? Math.min(basis, r2(cost * rate)) : r2(basis * rate);
    yearDepreciation = r2(Math.min(endingBookValue, acceleratedAmount + regular));
    endingBookValue = Math.max(r2(endingBookValue - yearDepreciation), 0);
    accumulatedDepreciation = r2(accumulatedDepreciation + yearDepreciation);
  }
  return { acceleratedAmount, yearDepreciation, accumulatedDepreciation, endingBookValue };
}
