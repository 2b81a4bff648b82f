import { buildCsvFromRows } from '../../shared/csv';
import { onDemand } from '../on-demand';
import { buildCustomWorkbook, type SheetSpec } from './custom-workbook';

/** One sheet for a portal as CSV and as workbook. Each is made when it is first read: most views download neither. */
export interface SheetFiles {
  readonly csv: string;
  readonly xlsx: Uint8Array<ArrayBuffer>;
}

/** The sheet's files, and beside them the given members. */
export function withFiles<Members extends object>(
  sheet: SheetSpec & Required<Pick<SheetSpec, 'rows'>>,
  members: Members,
): Members & SheetFiles {
  const csv = onDemand(() => buildCsvFromRows(sheet.rows));
  const xlsx = onDemand(() => buildCustomWorkbook([{ ...sheet, isForUpload: true }]));
  return {
    ...members,
    get csv() {
      return csv();
    },
    get xlsx() {
      return xlsx();
    },
  };
}
