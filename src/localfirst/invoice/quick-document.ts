import { addressIn, wholeAddress } from '../../documents/buyer';
import { documentFromSpec } from '../../documents/document-from-spec';
import { discountOf, positive, withinSales } from '../../documents/edited-line';
import type { LineSpec } from '../../documents/line';
import { tableTaxOf } from '../../documents/line-taxes';
import type { Numeric } from '../../documents/money';
import type { Party, TaxDocument } from '../../documents/tax-document';
import { withheldLine } from '../../documents/withholding';
import { LONGEST_ADDRESS } from '../../exports/upload-sheets/texts';
import type { ItemMap } from '../../item-codes/item-map';
import { codedLine } from '../../item-codes/line-codes';
import { type Fields, fieldsOf, listOf } from '../../shared/records';
import { timeOfIssue } from '../../shared/right-time';
import { asText, cut } from '../../shared/text';
import { digitsOf } from '../../shared/typed-figure';
import { isoTime } from '../document/complete-document';

/** The portal refuses a document of the future, and clocks differ. */
const CLOCK_MARGIN_MS = 5000;

export function quickDocument(
  invoice: Fields,
  internalId: string,
  activity: string,
  map: ItemMap,
): TaxDocument {
  const header = quickHeader(invoice, internalId, activity);
  const isForeign = header.receiver.type === 'F';
  const lines = listOf(invoice.lines).map((given) => {
    const line = fieldsOf(given);
    return withheldLine(quickLine(codedLine(line, map), isForeign), Number(line.whtRate ?? invoice.wht_rate));
  });
  return documentFromSpec({ ...header, lines });
}

/** All but the seller's number is left to the run, which knows the company that is logged in on the portal. */
export function quickHeader(invoice: Fields, internalId: string, activity: string) {
  const documentType = asText(invoice.doc_type).toLowerCase();
  const id = digitsOf(invoice.seller);
  return {
    ...(id && { issuer: { type: 'B', id } }),
    receiver: receiverOf(invoice),
    documentType: ['c', 'd'].includes(documentType) ? documentType : 'i',
    dateTimeIssued: isoTime(new Date(timeOfIssue() - CLOCK_MARGIN_MS).toISOString()),
    taxpayerActivityCode: activity,
    internalId,
    references: listOf(invoice.references).map(asText).filter(Boolean),
  };
}

function receiverOf({ buyer_type, buyer_id, buyer_name, buyer_address, buyer_country }: Fields): Party {
  const type = ['P', 'F'].includes(asText(buyer_type)) ? asText(buyer_type) : 'B';
  const isForeign = type === 'F';
  const name = asText(buyer_name).trim() || (type === 'P' ? 'مستهلك نهائي' : '');
  const address = cut(asText(buyer_address).trim(), LONGEST_ADDRESS);
  return {
    type,
    // A foreign buyer's passport or tax number may hold letters.
    id: isForeign ? asText(buyer_id).trim() : digitsOf(buyer_id),
    name,
    address: wholeAddress(addressIn(address, isForeign ? asText(buyer_country) : 'EG'), type),
  };
}

function quickLine(line: Fields, isForeign: boolean): LineSpec {
  const quantity = positive(line.quantity) ?? '1';
  const spec: LineSpec = {
    description: asText(line.description).trim() || 'توريد بضائع / خدمات',
    itemCode: asText(line.itemCode).trim(),
    unitType: asText(line.unitType) || 'EA',
    quantity,
    unitPriceEgp: line.unitPrice as Numeric,
    ...discountOf(line.discount),
    taxes: [
      {
        taxType: asText(line.taxType) || 'T1',
        subType: asText(line.subType) || (isForeign ? 'V001' : 'V009'),
        rate: (line.taxRate ?? (isForeign ? 0 : 14)) as Numeric,
      },
      ...[tableTaxOf(line.tableRate)].filter((tax) => tax !== undefined),
    ],
  };
  return { ...spec, discAmount: withinSales(spec) };
}
