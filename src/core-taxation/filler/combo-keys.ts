import { type Fields, listOf } from '../../shared/records';
import { asText } from '../../shared/text';
import { type ComboKeys, type Mode, SAP_MAPPINGS } from './mappings';
import { pickDefined } from './rows';

/** The codes of a row: its own, else those of the kind of document that it is. */
export function resolveComboPreset(mode: Mode, row: Fields): ComboKeys {
  const preset = presetOf(mode, row);
  const own = (...names: string[]) => asText(pickDefined(row, ...names));
  // An empty code, or 0, is none here.
  const chosen = (fallback: string, ...names: string[]) => own(...names).replace(/^0$/, '') || fallback;
  const commTyp = own('CommTyp', 'commTyp', 'COMM_TYPE_S');
  // 3 stands for purchased goods only.
  const isOfOtherSide = mode === 'sales' && commTyp === '3';
  return {
    docTyp: own('DocTyp', 'docTyp', 'DOC_TYP_S') || preset.docTyp,
    taxType: chosen(preset.taxType, 'TaxType', 'taxType', 'TAX_TYP'),
    schCommTyp: chosen(preset.schCommTyp, 'SchCommTyp', 'schCommTyp', 'TYP_SCH'),
    statTyp: chosen(preset.statTyp, 'StatTyp', 'statTyp', 'STAT_TYPE_S'),
    commTyp: isOfOtherSide ? preset.commTyp : commTyp || preset.commTyp,
  };
}

function presetOf(mode: Mode, row: Fields): ComboKeys {
  const { sales, purchases } = SAP_MAPPINGS.combos;
  const docTyp = asText(pickDefined(row, 'DocTyp', 'docTyp'));
  const commTyp = asText(pickDefined(row, 'CommTyp', 'commTyp'));
  const isCredit = isCreditNote(row) || docTyp === '3';
  const isExport = row.isExport === true || commTyp === '2' || listOf(row.taxSubTypes).includes('V001');
  const rate = pickDefined(row, 'taxRate', 'rate');
  const isExempt = commTyp === '7' || (rate !== undefined && Number(rate) === 0 && !isExport && !isCredit);

  if (mode === 'sales' && isExport) return sales.presets.export0;
  const { creditNote, exempt0, domestic14 } = (mode === 'sales' ? sales : purchases).presets;
  return isCredit ? creditNote : isExempt ? exempt0 : domestic14;
}

export function isCreditNote(row: Fields): boolean {
  return (
    row.isCreditNote === true || asText(pickDefined(row, 'typeName', 'documentType')).toLowerCase() === 'c'
  );
}
