/*
 * Makes the waiting invoices of the portal. Everything but the time of issue follows from a
 * document's index, so amounts and buyers are the same on each run. The canonical JSON of each
 * document is what gets signed, and its digest is taken from those same bytes.
 */
import { createHash } from 'node:crypto';
import { etaCanonicalJson } from '../../../src/documents/canonical';

/** A document of the stand-in portal as its page lists it. */
export interface PortalDocument {
  id: string;
  issuedAt: string;
  buyer: { name: string; taxId: string };
  lines: readonly { description: string; quantity: number; unitPrice: number }[];
  net: number;
  tax: number;
  total: number;
  /** The text that a signature covers, and its SHA-256 digest, both in base64. */
  data: string;
  hash: string;
  status: 'waiting' | 'signed';
  signature: string;
}

const SELLER = { name: 'شركة الدلتا للتجارة والتوريدات', taxId: '123456789' };
const BUYERS = [
  { name: 'شركة النيل للمقاولات العامة', taxId: '204815733' },
  { name: 'مستشفى الصفا التخصصي', taxId: '311907462' },
  { name: 'مصنع الشروق للصناعات الغذائية', taxId: '457120986' },
  { name: 'مكتبة الأزهر الحديثة', taxId: '529638014' },
  { name: 'فندق واحة سيوة', taxId: '618274305' },
];
const GOODS = [
  { description: 'ورق طباعة A4 ‏80 جم (كرتونة)', unitPrice: 745.5 },
  { description: 'حبر طابعة ليزر أسود', unitPrice: 1320 },
  { description: 'كرسي مكتب دوّار', unitPrice: 2875.25 },
  { description: 'خزانة ملفات معدنية 4 أدراج', unitPrice: 4190 },
  { description: 'شاشة عرض 24 بوصة', unitPrice: 5640 },
];
const TAX_RATE = 0.14;
const MINUTE = 60_000;

export function waitingDocuments(count: number): PortalDocument[] {
  const now = Date.now();
  return Array.from({ length: count }, (_, index) => {
    const id = `INV-${2417 + index}`;
    // Each document is 47 minutes older than the one before, so the list runs from newest to
    // oldest.
    const issuedAt = new Date(now - index * 47 * MINUTE).toISOString();
    const buyer = BUYERS[index % BUYERS.length]!;
    // Even indexes get one line, odd ones two. Index 5 takes goods 2 and 3, with quantities 2 + 5
    // % 7 = 7 and 2 + 8 % 7 = 3. The slice ends at 4 at most, within the five goods.
    const lines = GOODS.slice(index % 3, (index % 3) + 1 + (index % 2)).map((good, place) => ({
      ...good,
      quantity: 2 + ((index + place * 3) % 7),
    }));
    // Tax is worked out from the rounded net, and the total from both rounded figures, so the
    // shown amounts add up. Index 0 has 2 × 745.5: net 1491, tax 208.74, total 1699.74.
    const net = rounded(lines.reduce((sum, line) => sum + line.quantity * line.unitPrice, 0));
    const tax = rounded(net * TAX_RATE);
    const total = rounded(net + tax);
    const document = { internalID: id, issuedAt, issuer: SELLER, receiver: buyer, lines, net, tax, total };
    // The hash covers these raw bytes, not their base64 text. The seller is part of them, though
    // the returned document has no field for it.
    const data = Buffer.from(etaCanonicalJson(document));
    return {
      ...{ id, issuedAt, buyer, lines, net, tax, total },
      data: data.toString('base64'),
      hash: createHash('sha256').update(data).digest('base64'),
      status: 'waiting',
      signature: '',
    };
  });
}

const rounded = (amount: number): number => Math.round(amount * 100) / 100;
