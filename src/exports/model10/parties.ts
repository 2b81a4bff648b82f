import { type Fields, fieldsOf, isFields } from '../../shared/records';
import { trimmed } from '../../tax-engine/reading';
import type { ExporterDocument } from '../document/exporter-document';
import { codeOf, firstText } from '../document/reading';

export interface Parties {
  direction: 'sales' | 'purchases';
  issuerId: string;
  issuerName: string;
  issuerAddr: string;
  receiverId: string;
  receiverName: string;
  receiverAddr: string;
  receiverType: string;
}

/** A tax id without the blanks and hyphens that people group its digits with; any other text as it stands. */
export function normalizeTaxId(value: unknown): string {
  const text = trimmed(value);
  return /^[\s-]*\d[\d\s-]*$/.test(text) ? text.replace(/[\s-]/g, '') : text;
}

/** Who sold and who bought, and on which side the company with the given tax id stands. */
export function readParties(doc: ExporterDocument, body: Fields, ownRin: string): Parties {
  const [issuer, receiver] = [fieldsOf(body.issuer), fieldsOf(body.receiver)];
  const hint = firstText(doc.direction, doc._direction).toLowerCase();
  const saysPurchase = hint === 'purchase' || hint === 'received';
  const saysSale = hint === 'sale' || hint === 'sent';
  const otherId = firstText(doc.counterpartyRin, doc.counterpartyNationalId);
  const hinted = (ifPurchase: unknown, ifSale: unknown) =>
    saysPurchase ? ifPurchase : saysSale ? ifSale : '';
  const sides = {
    issuerId: firstText(doc.issuerId, issuer.id, hinted(otherId, ownRin)),
    receiverId: firstText(doc.receiverId, receiver.id, hinted(ownRin, otherId)),
  };
  return {
    direction: isPurchase(sides, ownRin, saysPurchase) ? 'purchases' : 'sales',
    issuerId: sides.issuerId.trim(),
    issuerName: firstText(doc.issuerName, issuer.name, hinted(doc.counterpartyName, '')),
    issuerAddr: firstText(doc.issuerAddr, doc.address, joinAddress(issuer.address)),
    receiverId: sides.receiverId.trim(),
    receiverName: firstText(doc.receiverName, receiver.name, hinted('', doc.counterpartyName)),
    receiverAddr: firstText(doc.receiverAddr, joinAddress(receiver.address)),
    receiverType: codeOf(firstText(doc.receiverType, receiver.type)),
  };
}

/** The tax ids decide; what the document says of its direction only counts where they tell nothing. */
function isPurchase(
  { issuerId, receiverId }: Pick<Parties, 'issuerId' | 'receiverId'>,
  ownRin: string,
  saysPurchase: boolean,
): boolean {
  if (!ownRin) return saysPurchase;
  const issuer = normalizeTaxId(issuerId);
  return issuer ? issuer !== ownRin : normalizeTaxId(receiverId) === ownRin || saysPurchase;
}

function joinAddress(address: unknown): string {
  if (!isFields(address)) return '';
  // One that was written in one line stands in each of them.
  const places = new Set([address.street, address.regionCity, address.governate].map(trimmed));
  return [...places].filter(Boolean).join(', ');
}
