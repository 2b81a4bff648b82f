/*
 * Turns the documents of a period into two upload sheets, one for sales and one for purchases.
 * `readPeriod` sorts the documents into rows and settles the context that both sides share,
 * `processRows` turns each side into sheet rows with notes, and `sheetOf` adds headers, totals and
 * the verdict whether the sheet is ready. Files are made only on first read: the archive draws on
 * the files of both sheets, so reading it makes them too.
 */
import { storedZip } from '../../shared/zip';
import { r2 } from '../../tax-engine/cents';
import { timeOr } from '../../tax-engine/periods';
import type { ExporterDocument } from '../document/exporter-document';
import type { Model10Parse } from '../model10/parse-invoices';
import { onDemand } from '../on-demand';
import { type SheetFiles, withFiles } from '../workbook/sheet-files';
import { CREDIT_NOTE } from './codes';
import {
  AMOUNT_COLUMNS,
  SAP_PURCHASES_HEADERS_AR,
  SAP_PURCHASES_HEADERS_KEYS,
  SAP_SALES_HEADERS_AR,
  SAP_SALES_HEADERS_KEYS,
  sapRowToArray,
} from './columns';
import { readPeriod } from './context';
import type { SapDateFormat } from './dates';
import type { SapSheetOptions } from './options';
import { type ProcessedRows, processRows } from './process-rows';
import type { ExcludedPurchase, SapUploadRow, SheetNotes } from './row';

/**
 * `rows` and `matrix` hold the same documents in the same order, but `matrix` starts with one or
 * two header rows, so their indexes differ by that number.
 */
export interface SapSheet extends SheetFiles {
  rows: SapUploadRow[];
  /** `ready` when nothing in the sheet makes the portal refuse it. */
  validation: SheetNotes & { ready: boolean };
  /** Credit notes subtracted. */
  totals: { count: number; net: number; vat: number; total: number };
  /** The cells, headers among them. */
  matrix: (string | number)[][];
}

export interface SapUploadPackage {
  periodKey: string;
  dateFormat: SapDateFormat;
  sales: SapSheet;
  purchases: SapSheet;
  excludedPurchases: ExcludedPurchase[];
  parsed: Model10Parse;
  /** An archive of both sheets, each as workbook and as CSV. */
  readonly bundleZip: Uint8Array<ArrayBuffer>;
}

/** The sales and the purchases of a period as the core-taxation portal takes them for its VAT return. */
export function buildSapUploadSheets(
  docs: readonly ExporterDocument[],
  ownRin: unknown,
  options: SapSheetOptions = {},
): SapUploadPackage {
  const { parsed, ...context } = readPeriod(docs, ownRin, options);
  const { settings } = context;
  const sold = processRows(parsed.salesRows, context);
  const bought = processRows(parsed.purchaseRows, context);
  // The reminder depends on the day of the clock, not on the period or on any purchase, so an
  // empty sheet gets it too.
  if (timeOr(options.now).getDate() <= 4) bought.notes.info.push(LATE_SUPPLIERS);

  const headers = (titles: string[], keys: string[]) =>
    settings.includeTechHeader ? [titles, keys] : [titles];
  const sales = sheetOf('مستندات المبيعات', headers(SAP_SALES_HEADERS_AR, SAP_SALES_HEADERS_KEYS), sold);
  const purchases = sheetOf(
    'Purchase Final',
    headers(SAP_PURCHASES_HEADERS_AR, SAP_PURCHASES_HEADERS_KEYS),
    bought,
  );
  // Without a period key the file names end in `period`.
  const bundleZip = onDemand(() => bundle(sales, purchases, settings.periodKey || 'period'));
  return {
    periodKey: settings.periodKey,
    dateFormat: settings.dateFormat,
    sales,
    purchases,
    excludedPurchases: bought.excluded,
    parsed,
    // A getter keeps the archive unmade until someone asks for it. Spreading the package into
    // another object would read it and so build every file.
    get bundleZip() {
      return bundleZip();
    },
  };
}

const LATE_SUPPLIERS = {
  code: 'EARLY_MONTH_DELAY_CHECK',
  msg: 'تنبيه بداية الشهر: قد يرفع بعض الموردين فواتير بتاريخ آخر الشهر السابق خلال أيام 1–4؛ يُنصح بسحب سريع قبل التقديم النهائي.',
};

/**
 * The keys, when present, are the second row of the sheet; it is hidden, and `hiddenRows` counts
 * from 1. Warnings do not affect `ready`, only errors do.
 */
function sheetOf(name: string, headers: string[][], { rows, notes }: ProcessedRows): SapSheet {
  const matrix = [...headers, ...rows.map(sapRowToArray)];
  return withFiles(
    {
      name,
      rows: matrix,
      headerRows: headers.length,
      hiddenRows: headers.length > 1 ? [2] : [],
      numericCols: AMOUNT_COLUMNS,
    },
    { rows, matrix, validation: { ...notes, ready: notes.errors.length === 0 }, totals: totalsOf(rows) },
  );
}

/**
 * Credit notes carry positive amounts and are recognised by their document type. An invoice of
 * 1000 with 140 of tax and a credit note of 200 with 28 give a count of 2, a net of 800 and a tax
 * of 112. Rounding at each step keeps binary fractions from piling up.
 */
function totalsOf(rows: readonly SapUploadRow[]): SapSheet['totals'] {
  const totals = { count: rows.length, net: 0, vat: 0, total: 0 };
  for (const row of rows) {
    const sign = row.docTyp === CREDIT_NOTE ? -1 : 1;
    totals.net = r2(totals.net + sign * row.netAmount);
    totals.vat = r2(totals.vat + sign * row.taxVal);
    totals.total = r2(totals.total + sign * row.total);
  }
  return totals;
}

/**
 * Gives names such as `SAP_Sales_2026-03.xlsx`. Only the CSV needs encoding, since the workbook is
 * already bytes.
 */
function bundle(sales: SapSheet, purchases: SapSheet, period: string): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder();
  const files = { [`SAP_Sales_${period}`]: sales, [`SAP_Purchases_${period}`]: purchases };
  return storedZip(
    Object.entries(files).flatMap(([name, sheet]) => [
      { name: `${name}.xlsx`, data: sheet.xlsx },
      { name: `${name}.csv`, data: encoder.encode(sheet.csv) },
    ]),
  );
}
