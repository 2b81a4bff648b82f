import { STANDARD_TAX, taxAfter } from '../../documents/usual-tax';
import {
  COMPANY_INVOICE,
  CONSUMER,
  CUSTOMS_PERMIT,
  FOREIGN_COMPANY,
  FOREIGN_PERSON,
  GOVERNMENT,
} from '../../exports/upload-sheets/codes';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import { rightTime } from '../../shared/right-time';
import { cut } from '../../shared/text';
import { digitsOf, typedFigure, westernDigits } from '../../shared/typed-figure';
import { CURRENCIES_EG } from '../../tax-engine/currencies';
import type { Direction, DocumentKind, ManualDocumentDraft } from '../../tax-engine/ledger-document';
import { isUsuallyDeductible } from '../../tax-engine/manual-document';
import { utcDate } from '../../tax-engine/periods';
import { type AccountingPrefs, DEFAULT_CONSUMER_ADDRESS } from '../preferences';

/** A document as the owner has it in hand; figures are kept as he typed them. */
export interface ManualForm {
  /** Of the stored document that is edited; empty for a new one. */
  id: string;
  direction: Direction;
  kind: DocumentKind;
  sapDocTyp: string;
  internalId: string;
  dateIssued: string;
  dueDate: string;
  currency: string;
  fxRate: string;
  priceMode: 'exclusive' | 'inclusive';
  counterpartyName: string;
  counterpartyRin: string;
  counterpartyNationalId: string;
  counterpartyFileNo: string;
  counterpartyPhone: string;
  address: string;
  /** Of a buyer abroad, in two letters: for signing, the books don't keep it. */
  country: string;
  paymentStatus: string;
  paidAmount: string;
  paymentMethod: string;
  /** Undefined until the owner says it: so long it follows the supplier's number. */
  vatDeductible?: boolean;
  notes: string;
  lines: readonly ManualFormLine[];
  /** The portal's id of the copied invoice, which a signed note has to name. */
  copiedUuid: string;
  /** Whether it is for the sale of that invoice, where only the owner can tell; empty before he has. */
  sameSale?: string | undefined;
  /** It is for those receipts of its month that the portal gives no more. */
  isRest?: boolean;
  /** What an edited document has and the form doesn't show. */
  unseen?: Pick<ManualDocumentDraft, 'referenceNo' | 'sapTaxTyp' | 'sapTypSch' | 'sapStatTyp' | 'sapCommTyp'>;
}

export interface ManualFormLine {
  desc: string;
  /** Code and unit come with a copied line alone. */
  code: string;
  unit: string;
  qty: string;
  unitPrice: string;
  disc: string;
  /** Tax type, subtype and rate. */
  tax: string;
  whtRate: string;
}

const USUAL_LINE: Record<Direction, string> = { sale: 'مبيعات', purchase: 'مشتريات' };

export function newLine(direction: Direction): ManualFormLine {
  return {
    ...{ desc: USUAL_LINE[direction], code: '', unit: 'وحدة' },
    ...{ qty: '1', unitPrice: '0', disc: '0', tax: STANDARD_TAX, whtRate: '0' },
  };
}

export function consumerAddress({ defaultB2cAddress }: AccountingPrefs): string {
  return cut(defaultB2cAddress || DEFAULT_CONSUMER_ADDRESS, LONGEST_ADDRESS);
}

/** A supplier has an address of his own. */
export function usualAddress(direction: Direction, prefs: AccountingPrefs): string {
  return direction === 'sale' ? consumerAddress(prefs) : '';
}

export function emptyForm(direction: Direction, number: string, prefs: AccountingPrefs): ManualForm {
  const today = utcDate(new Date(rightTime()));
  return {
    ...{ id: '', direction, kind: 'invoice', sapDocTyp: '', internalId: number, copiedUuid: '' },
    ...{ dateIssued: today, dueDate: today, currency: 'EGP', fxRate: '1', priceMode: 'exclusive' },
    ...{ counterpartyName: '', counterpartyRin: '', counterpartyNationalId: '' },
    ...{ counterpartyFileNo: '', counterpartyPhone: '' },
    address: usualAddress(direction, prefs),
    country: '',
    ...{ paymentStatus: 'unpaid', paidAmount: '0', paymentMethod: 'bank', notes: '' },
    lines: [newLine(direction)],
  };
}

/** Goods released by the customs are bought, so a sale is none of them. What nobody edited goes with the direction. */
export function withDirection(form: ManualForm, direction: Direction, prefs: AccountingPrefs): ManualForm {
  const isRelease = form.kind === 'customs' && direction === 'sale';
  const isOpenAddress = form.address === usualAddress(form.direction, prefs);
  return {
    ...(isRelease ? withKind(form, 'invoice', prefs) : form),
    direction,
    sameSale: undefined,
    ...(isOpenAddress && { address: usualAddress(direction, prefs) }),
    lines: form.lines.map((line) =>
      line.desc === USUAL_LINE[form.direction] ? { ...line, desc: USUAL_LINE[direction] } : line,
    ),
    vatDeductible: undefined,
  };
}

export function isDeductible({ direction, kind, counterpartyRin, vatDeductible }: ManualForm): boolean {
  return direction === 'purchase' && (vatDeductible ?? isUsuallyDeductible(kind, counterpartyRin));
}

export function withKind(form: ManualForm, kind: DocumentKind, prefs: AccountingPrefs): ManualForm {
  if (kind === 'customs')
    return { ...withDirection(form, 'purchase', prefs), kind, sapDocTyp: CUSTOMS_PERMIT };
  const isReleaseNoMore = form.kind === 'customs' && form.sapDocTyp === CUSTOMS_PERMIT;
  return { ...form, kind, sameSale: undefined, ...(isReleaseNoMore && { sapDocTyp: '' }) };
}

/** The rate is the one that the owner used last. */
export function withCurrency(form: ManualForm, currency: string, { fxRates }: AccountingPrefs): ManualForm {
  const usual = CURRENCIES_EG.find(({ code }) => code === currency)?.defaultRate;
  const rate = currency === 'EGP' ? 1 : fxRates[currency] || usual || 1;
  return { ...form, currency, fxRate: String(rate) };
}

/** The tax number, and what stands for it with a person or a party abroad. */
export type PartyNumbers = Pick<ManualForm, 'counterpartyRin' | 'counterpartyNationalId'>;

export interface KnownParty extends PartyNumbers {
  name: string;
  address: string;
  /** Has got an invoice without a tax number, and not in the books alone. */
  isConsumer: boolean;
  isAbroad: boolean;
  /** Of a party abroad, in two letters, if anybody told it. */
  country: string;
}

/**
 * A known name brings its numbers and address with it, where the owner wrote none himself. Those of another known
 * party came the same way, and go with it, whoever takes its place.
 */
export function withParty(
  form: ManualForm,
  parties: readonly KnownParty[],
  prefs: AccountingPrefs,
): ManualForm {
  const name = form.counterpartyName.trim().toLowerCase();
  const party = parties.find((known) => known.name.toLowerCase() === name);
  // In a stored document it may be the same one, spelt anew.
  if (!party && form.id) return form;
  const others = parties.filter((known) => known !== party);
  const held = numberIn(form);
  const isOfOther = held !== '' && others.some((known) => numberIn(known) === held);
  const isOpen = !held || (isOfOther && held !== (party && numberIn(party)));
  const address = form.address.trim();
  const isOpenAddress =
    !address ||
    address === consumerAddress(prefs) ||
    (held && isOpen) ||
    others.some((known) => known.address === address);
  const { counterpartyRin = '', counterpartyNationalId = '' } = party ?? {};
  return {
    ...form,
    ...(isOpen && { counterpartyRin, counterpartyNationalId }),
    ...(held && isOpen && { country: '', counterpartyFileNo: '', counterpartyPhone: '' }),
    ...(party && isOpen && { country: party.country, ...soldTo(form, party.isAbroad) }),
    ...(isOpenAddress && { address: party?.address || usualAddress(form.direction, prefs) }),
  };
}

/** What is sold abroad is an export, and what is sold here is none. */
function soldTo(form: ManualForm, isExported: boolean): Partial<ManualForm> {
  if (form.direction !== 'sale' || isAbroad(form) === isExported) return {};
  return { sapDocTyp: isExported ? FOREIGN_COMPANY : '', lines: taxedAs(form.lines, isExported) };
}

function taxedAs(lines: readonly ManualFormLine[], isExported: boolean): readonly ManualFormLine[] {
  return lines.map((line) => ({ ...line, tax: taxAfter(line.tax, isExported) }));
}

const ABROAD: readonly string[] = [FOREIGN_PERSON, FOREIGN_COMPANY];
const HERE: readonly string[] = [COMPANY_INVOICE, CONSUMER, GOVERNMENT];

/** The type for the upload sheets may tell where the buyer lives; the usual tax follows. */
export function withDocumentType(form: ManualForm, sapDocTyp: string): ManualForm {
  const tellsPlace = [...ABROAD, ...HERE].includes(sapDocTyp) || ABROAD.includes(form.sapDocTyp);
  const isFollowed = form.direction === 'sale' && tellsPlace;
  return {
    ...form,
    sapDocTyp,
    ...(isFollowed && { lines: taxedAs(form.lines, ABROAD.includes(sapDocTyp)) }),
  };
}

function numberIn({ counterpartyRin, counterpartyNationalId }: PartyNumbers): string {
  return digitsOf(counterpartyRin) || westernDigits(counterpartyNationalId).trim().toLowerCase();
}

export function taxOf(tax: string) {
  const [taxType = '', subType = '', rate = ''] = tax.split(':');
  return { taxType: taxType || 'T1', subType, rate: Number(rate) || 0 };
}

/** Whether the other party is. */
export function isAbroad({ sapDocTyp, lines }: ManualForm): boolean {
  return ABROAD.includes(sapDocTyp) || lines.some(({ tax }) => taxOf(tax).subType === 'V001');
}

/** For `normalizeManualDocument`, which makes the ledger's document of it. */
export function draftOf({
  unseen,
  copiedUuid: _,
  sameSale: _sameSale,
  country: _country,
  lines,
  ...form
}: ManualForm): ManualDocumentDraft {
  return {
    ...unseen,
    ...form,
    dueDate: form.dueDate || utcDate(),
    fxRate: typedFigure(form.fxRate),
    paidAmount: typedFigure(form.paidAmount),
    lines: lines.map(({ desc, code, unit, qty, unitPrice, disc, tax, whtRate }) => ({
      desc: desc.trim() || 'صنف',
      code,
      unit: unit || 'وحدة',
      qty: typedFigure(qty),
      unitPrice: typedFigure(unitPrice),
      disc: typedFigure(disc),
      ...taxOf(tax),
      whtRate: Number(whtRate),
    })),
  };
}
